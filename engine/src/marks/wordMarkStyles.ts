/**
 * Staged words have dots below them, and a capsule around them where they were saved. Otherwise the
 * type in a mark stays that of the text around it, whatever the book or the reader say about spans.
 */
export const WLM_CSS = `
:root { --word-dot: rgba(244, 63, 94, .55); --word-capsule: rgba(45, 212, 191, .18); }
[data-theme="light"] { --word-dot: rgba(190, 60, 90, .6); --word-capsule: rgba(16, 165, 148, .18); }
[data-theme="sepia"] { --word-dot: rgba(175, 70, 60, .6); --word-capsule: rgba(13, 148, 136, .22); }
[class^="wlm-"] {
  all: unset !important;
  padding-bottom: 3px !important;
  background: linear-gradient(90deg, transparent 1px, var(--word-dot) 1px 3px, transparent 3px)
    0 100% / 4px 2px space no-repeat !important;
  -webkit-box-decoration-break: clone !important;
  box-decoration-break: clone !important;
}
[class^="wlm-"].wlm-rec {
  /* The margins take back the width of the padding. */
  margin: 0 -2px !important;
  padding: 1px 2px !important;
  border-radius: 8px !important;
  background: var(--word-capsule) !important;
}`
