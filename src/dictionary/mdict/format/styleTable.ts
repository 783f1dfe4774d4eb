/** By number, the markup that stands around a piece of text. */
type StyleTable = ReadonlyMap<string, { before: string; after: string }>

/** Definitions begin a style with its number between backquotes; it reaches to the next one. */
const STYLE_CODE = /`(\d+)`/

/** Reads the header's `StyleSheet`: three lines a style, of which the markup may be empty. */
export function readStyleTable(text = ''): StyleTable {
  const lines = text.trimStart().split(/\r\n?|\n/)
  const styles = new Map<string, { before: string; after: string }>()
  for (let at = 0; at < lines.length; at += 3) {
    const [number = '', before = '', after = ''] = lines.slice(at, at + 3)
    styles.set(number.trim(), { before, after })
  }
  return styles
}

/** Puts the markup in place of the codes; a code that the table lacks leaves nothing. */
export function applyStyles(html: string, styles: StyleTable): string {
  const [start = '', ...pieces] = html.split(STYLE_CODE)
  let styled = start
  for (let at = 0; at < pieces.length; at += 2) {
    const { before, after } = styles.get(pieces[at]!) ?? { before: '', after: '' }
    styled += before + pieces[at + 1]! + after
  }
  return styled
}
