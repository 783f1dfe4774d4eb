/** A mark and what followed it; parameters inside brackets are named by ";" and their name. */
export type CfiToken =
  | { kind: '/' | ':' | '~' | '@'; value: number }
  | { kind: '[' | `;${string}`; value: string }
  | { kind: '!' | ',' }

const NUMBER_CHARACTERS = { '/': /\d/, ':': /\d/, '~': /[\d.]/, '@': /[\d.]/ }

type NumberMark = keyof typeof NUMBER_CHARACTERS

/** Cuts the text of an unwrapped CFI into tokens; what it does not recognise is passed over. */
export function tokenizer(text: string): CfiToken[] {
  const tokens: CfiToken[] = []
  let numberMark: NumberMark | undefined
  let bracket: BracketReader | undefined
  let digits = ''
  let escaped = false

  const endNumber = () => {
    if (numberMark) tokens.push({ kind: numberMark, value: Number.parseFloat(digits) })
    numberMark = undefined
    digits = ''
  }

  for (const character of text.trim()) {
    if (character === '^' && !escaped) {
      escaped = true
    } else if (bracket) {
      const token = bracket.read(character, escaped)
      escaped = false
      if (token) tokens.push(token)
      if (bracket.closed) bracket = undefined
    } else if (numberMark && NUMBER_CHARACTERS[numberMark].test(character)) {
      digits += character
      escaped = false
    } else {
      const nextCoordinate = numberMark === '@' && character === ':'
      endNumber()
      if (nextCoordinate) numberMark = '@'
      else if (character in NUMBER_CHARACTERS) numberMark = character as NumberMark
      else if (character === '[') bracket = new BracketReader()
      else if (character === '!' || character === ',') tokens.push({ kind: character })
    }
  }
  endNumber()
  return tokens
}

/** Reads what stands between "[" and "]": values parted by commas, then parameters after ";". */
class BracketReader {
  closed = false
  private kind: '[' | ';' = '['
  private name: string | undefined
  private value = ''

  /** Takes one character and returns the token that it ends, if any. */
  read(character: string, escaped: boolean): CfiToken | undefined {
    const inParameter = this.kind === ';'
    if (!escaped) {
      if (character === ']' || character === ';' || (character === ',' && !inParameter)) {
        return this.finish(character)
      }
      if (character === '=' && inParameter && this.name === undefined) {
        this.name = this.value
        this.value = ''
        return undefined
      }
    }
    this.value += character
    return undefined
  }

  private finish(character: string): CfiToken {
    const token: CfiToken =
      this.kind === '['
        ? { kind: '[', value: this.value }
        : { kind: `;${this.name ?? ''}`, value: this.value }
    this.closed = character === ']'
    if (character === ';') this.kind = ';'
    this.name = undefined
    this.value = ''
    return token
  }
}
