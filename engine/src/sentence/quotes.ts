/** Every quote character that book pages use, for a character class. */
export const QUOTES = `"'“”‘’「」『』«»`

const PARTNERS = new Map(['""', "''", '“”', '‘’', '「」', '『』', '«»'].map(([a, b]) => [a!, b!]))

/** An apostrophe inside a word looks like a closing quote and is none. */
function withoutApostrophes(text: string): string {
  return text.replace(/(\p{L})['’](?=\p{L})/gu, '$1')
}

/** Whether a text opens with a quote that is closed further on. */
export function opensQuotation(text: string): boolean {
  const partner = PARTNERS.get(text.charAt(0))
  return partner !== undefined && withoutApostrophes(text).includes(partner, 1)
}

/** Whether a quote behind a text closes a quotation that the text left open. */
export function closesQuotation(text: string, quote: string): boolean {
  const plain = withoutApostrophes(text)
  const count = (character: string) => plain.split(character).length - 1
  for (const [open, close] of PARTNERS) {
    if (close !== quote) continue
    return open === close ? count(quote) % 2 === 1 : count(open) > count(close)
  }
  return false
}

/** The inside of a text that one pair of quotes wraps as a whole. */
export function unwrapQuotes(text: string): string | undefined {
  for (const open of '"“「『«') {
    const close = PARTNERS.get(open)!
    const inside = text.slice(1, -1)
    if (inside && text.startsWith(open) && text.endsWith(close) && staysOpen(inside, open, close)) {
      return inside
    }
  }
  return undefined
}

/** In “Go,” he said, “now.” the first and the last quote do not belong together. */
function staysOpen(inside: string, open: string, close: string): boolean {
  let depth = 1
  for (const character of inside) {
    if (character === close) depth -= 1
    else if (character === open) depth += 1
    if (depth === 0) return false
  }
  return true
}
