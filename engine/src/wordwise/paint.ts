import { addStyleOnce, setRootAttribute } from '../shared/chapterRoot'
import type { GlossCandidate } from './candidates'

/** Custom properties of a glossed word: size of its gloss, and start of the line's ink. */
export const GLOSS_FS_VAR = '--gloss-fs'
export const GLOSS_DY_VAR = '--gloss-dy'

const STYLE_ID = 'npw-style'

/** Everything but the colour hangs on the gate, so a chapter without glosses looks untouched. */
export const WORDWISE_CSS = `
:root { --gloss: #848d98; }
:root[data-theme="light"] { --gloss: #808d9a; }
:root[data-theme="sepia"] { --gloss: #958265; }
:root[data-wordwise~="1"] [class^="tcl-"][data-g] { position: relative !important; }
:root[data-wordwise~="1"] [class^="tcl-"][data-g]::after {
  content: attr(data-g);
  position: absolute;
  left: 50%;
  /* Lifted by the transform: layout lets no box begin above the top of a column. */
  top: 0;
  transform: translate(-50%, calc(var(${GLOSS_DY_VAR}, 0px) - .06em - 100%));
  /* Without a name that the system knows, the browser looks for a font anew for each character. */
  font-family: "Inter", "Noto Sans SC", "PingFang SC", "Microsoft YaHei", "Noto Sans CJK SC",
    sans-serif;
  font-size: var(${GLOSS_FS_VAR}, .58em);
  line-height: 1;
  white-space: nowrap;
  text-indent: 0;
  pointer-events: none;
  color: var(--gloss);
}`

export function ensureWordwiseCss(doc: Document): void {
  addStyleOnce(doc, STYLE_ID, WORDWISE_CSS)
}

/** Shows or hides all glosses of a chapter at once; they stay written either way. */
export function applyWordwiseGate(doc: Document, on: boolean): void {
  setRootAttribute(doc, 'data-wordwise', on ? '1' : '0')
}

/** Writes the glosses and returns how many of them are new or have changed. */
export function writeGlossAttrs(candidates: GlossCandidate[]): number {
  let written = 0
  for (const { el, gloss, glossPx, dy } of candidates) {
    setProperty(el, GLOSS_FS_VAR, `${glossPx}px`)
    setProperty(el, GLOSS_DY_VAR, `${dy}px`)
    if (el.getAttribute('data-g') === gloss) continue
    el.setAttribute('data-g', gloss)
    written += 1
  }
  return written
}

function setProperty({ style }: HTMLElement, name: string, value: string): void {
  if (style.getPropertyValue(name).trim() !== value) style.setProperty(name, value)
}
