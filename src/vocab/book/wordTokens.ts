/** "don't", "don’t" and "well-known" are one token each; a closing quotation mark ends a token. */
const WORD_TOKEN = /[A-Za-z][A-Za-z'-]*(?:’[A-Za-z][A-Za-z'-]*)*/g

export function wordTokensOf(text: string): string[] {
  return text.match(WORD_TOKEN) ?? []
}

export function countLatinWordTokens(text: string): number {
  let count = 0
  while (WORD_TOKEN.test(text)) count += 1
  return count
}

/** The words that the texts only ever write with a capital, in lower case. */
export function collectProperNouns(texts: Iterable<string>): Set<string> {
  const capitalised = new Set<string>()
  const plain = new Set<string>()
  for (const text of texts) {
    for (const token of wordTokensOf(text)) {
      const keys = /^[A-Z]/.test(token) ? capitalised : plain
      keys.add(properNounKey(token))
    }
  }
  return new Set([...capitalised].filter((key) => key.length > 1 && !plain.has(key)))
}

export function isProperNounToken(token: string, properNouns: ReadonlySet<string>): boolean {
  return properNouns.has(properNounKey(token))
}

function properNounKey(token: string): string {
  return token.replace(/['’]s$/i, '').toLowerCase()
}
