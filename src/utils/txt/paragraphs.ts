/** How the lines between two blank lines become paragraphs. */
export type TxtFoldStyle = 'auto' | 'merge' | 'preserve'

/**
 * Inclusive: 7 full lines of 10 are enough. A short last line counts too, so a two-line block with
 * one full line has a share of 0.5 and is not merged by 'auto'.
 */
const HARD_WRAP_MIN_SHARE = 0.7
const WRAPPED_LINE_CHARS = { min: 55, max: 80 }

export function splitTxtParagraphs(text: string, foldStyle: TxtFoldStyle): string[] {
  return text.split(/\n[ \t]*\n/).flatMap((block) => {
    const lines = block
      .split('\n')
      .map((line) => line.trim())
      .filter(Boolean)
    // Under 'merge', a blank block would otherwise become an empty paragraph.
    if (lines.length === 0) return []
    const merges = foldStyle === 'merge' || (foldStyle === 'auto' && looksHardWrapped(lines))
    return merges ? lines.join(' ').replace(/[ \t]{2,}/g, ' ') : lines
  })
}

function looksHardWrapped(lines: string[]): boolean {
  const { min, max } = WRAPPED_LINE_CHARS
  const full = lines.filter(({ length }) => length >= min && length <= max)
  return full.length / lines.length >= HARD_WRAP_MIN_SHARE
}
