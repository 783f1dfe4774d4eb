const WORD_LINE = block('nuvik-summary-word')
const META_LINE = block('nuvik-summary-meta')
const EMPTY_SUMMARY = /^<div\s+class="nuvik-summary"[^>]*>\s*<\/div>$/i

/** The header of older cards is a block inside a block. */
const WORD_DISPLAY = /<div\s+class="nuvik-word-display"[^>]*>[\s\S]*?<\/div>\s*<\/div>/i

const DEFINITIONS = [
  /<div\s+class="nuvik-summary-def"[^>]*>[\s\S]*?<\/div>\s*/gi,
  /<div\s+class="definitions-grid">[\s\S]*?<\/div>\s*/gi,
  /<div\s+class="definition-content">[\s\S]*?<\/div>\s*/gi,
]

const PLAY_BUTTON = '<span class="vesk-play-btn"[^>]*></span>'
const LANGUAGE_BADGE = new RegExp(
  '<span class="nuvik-summary-badge">\\s*<span class="nuvik-summary-badge-lang">英</span>' +
    `\\s*(${PLAY_BUTTON})?\\s*</span>`,
  'g',
)

/** Takes away the word and what stands beside it, where a screen shows them in its own way. */
export function stripSummaryHeader(html: string): { body: string; stripped: boolean } {
  const withoutWord = html.replace(WORD_LINE, '')
  if (withoutWord !== html) {
    return { body: withoutEmptySummary(withoutWord.replace(META_LINE, '')), stripped: true }
  }
  const withoutDisplay = html.replace(WORD_DISPLAY, '')
  if (withoutDisplay !== html) return { body: withoutDisplay.trim(), stripped: true }
  return { body: html, stripped: false }
}

export function stripSummaryDefinitions(html: string): string {
  return withoutEmptySummary(DEFINITIONS.reduce((rest, entry) => rest.replace(entry, ''), html))
}

/** Older summaries wrap the play button in a badge that names the language. */
export function stripSummaryBadge(html: string): string {
  return html.replace(LANGUAGE_BADGE, '$1')
}

/** The text without its play buttons, except those whose sound is missing. */
export function stripPlayButtons(html: string): string {
  return html.replace(new RegExp(PLAY_BUTTON, 'g'), '').trim()
}

function withoutEmptySummary(html: string): string {
  const rest = html.trim()
  return EMPTY_SUMMARY.test(rest) ? '' : rest
}

function block(className: string): RegExp {
  return new RegExp(`<div\\s+class="${className}"[^>]*>[\\s\\S]*?</div>\\s*`, 'i')
}
