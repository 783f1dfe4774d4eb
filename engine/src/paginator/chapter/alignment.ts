import { type ChapterLayout, lineLengthOf } from './chapterLayout'
import { elementRulesOf } from './styleRules'

/** In em: with fewer letters in a line, the gaps between its words get too wide. */
const SHORT_LINE = 28
/** Lines of Chinese, Japanese and Korean end after any letter. */
const BREAKS_ANYWHERE = /[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]/
const SAMPLE_LENGTH = 2000

const needingHyphens = new WeakMap<Document, boolean>()
const hyphenated = new Map<string, boolean>()

/** Lets the justified blocks of a book follow `fitAlignment`, as the reader's own styles do. */
export function followAlignment(doc: Document): void {
  const inline = [...doc.querySelectorAll<HTMLElement>('[style*="justify"]')]
  for (const { style } of [...elementRulesOf(doc), ...inline]) {
    if (style.textAlign !== 'justify') continue
    const priority = style.getPropertyPriority('text-align')
    style.setProperty('text-align', 'var(--nuvik-justify, justify)', priority)
  }
}

/** Short lines are justified only where the browser can hyphenate them; gaps would tear them otherwise. */
export function fitAlignment(doc: Document, layout: ChapterLayout): void {
  const { documentElement: root } = doc
  const isShort =
    lineLengthOf(doc, layout) < SHORT_LINE * Number.parseFloat(getComputedStyle(root).fontSize)
  const alignment = isShort && needsHyphens(doc) && !canHyphenate(root.lang) ? 'start' : 'justify'
  if (root.style.getPropertyValue('--nuvik-justify') === alignment) return
  root.style.setProperty('--nuvik-justify', alignment)
}

function needsHyphens(doc: Document): boolean {
  let isNeeding = needingHyphens.get(doc)
  if (isNeeding === undefined) {
    isNeeding = !BREAKS_ANYWHERE.test((doc.body?.textContent ?? '').slice(0, SAMPLE_LENGTH))
    needingHyphens.set(doc, isNeeding)
  }
  return isNeeding
}

/** Browsers have the rules of some languages only, and do not tell of which. */
function canHyphenate(language: string): boolean {
  const known = hyphenated.get(language)
  if (known !== undefined) return known
  const probe = document.createElement('div')
  probe.lang = language
  probe.textContent = 'international'
  probe.style.cssText =
    'position: fixed; visibility: hidden; width: 1px; line-height: 1px; -webkit-hyphens: auto; hyphens: auto'
  document.body.append(probe)
  const isBroken = probe.offsetHeight > 1
  probe.remove()
  hyphenated.set(language, isBroken)
  return isBroken
}
