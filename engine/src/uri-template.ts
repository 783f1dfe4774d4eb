interface Operator {
  first: string
  separator: string
  /** Whether variables are written with their names, and what then follows a name without a value. */
  named?: { empty: string }
  keepsReserved?: boolean
}

const PLAIN: Operator = { first: '', separator: ',' }

const OPERATORS = new Map<string, Operator>([
  ['+', { first: '', separator: ',', keepsReserved: true }],
  ['#', { first: '#', separator: ',', keepsReserved: true }],
  ['.', { first: '.', separator: '.' }],
  ['/', { first: '/', separator: '/' }],
  [';', { first: ';', separator: ';', named: { empty: '' } }],
  ['?', { first: '?', separator: '&', named: { empty: '=' } }],
  ['&', { first: '&', separator: '&', named: { empty: '=' } }],
])

const EXPRESSION = /\{([+#./;?&]?)([^}]+)\}/g

/** Fills the expressions of a URI template (RFC 6570, text values only) and encodes what it puts in. */
export function replace(template: string, values: ReadonlyMap<string, string>): string {
  return template.replace(EXPRESSION, (_, sign: string, list: string) => {
    const operator = OPERATORS.get(sign) ?? PLAIN
    const pieces = variablesOf(list).flatMap(({ name, length }) => {
      const value = values.get(name)
      return value === undefined ? [] : [pieceOf(name, shorten(value, length), operator)]
    })
    return pieces.length ? operator.first + pieces.join(operator.separator) : ''
  })
}

/** The names of all variables of a template, in order of first appearance. */
export function getVariables(template: string): Set<string> {
  const lists = [...template.matchAll(EXPRESSION)].map((match) => match[2]!)
  return new Set(lists.flatMap(variablesOf).map(({ name }) => name))
}

/** A variable may end in "*", which means nothing for texts, or in ":" and the length to keep. */
function variablesOf(list: string): { name: string; length: number }[] {
  return list
    .split(',')
    .filter(Boolean)
    .map((item) => {
      const [, name = item, length] = /^(.*?)(?:\*|:([1-9]\d{0,3}))$/s.exec(item) ?? []
      return { name, length: length ? Number(length) : Number.POSITIVE_INFINITY }
    })
}

function pieceOf(name: string, value: string, { named, keepsReserved }: Operator): string {
  const encoded = keepsReserved ? encodeURI(value) : encodeURIComponent(value)
  if (!named) return encoded
  return name + (value ? `=${encoded}` : named.empty)
}

/** Keeps whole characters only. */
function shorten(value: string, length: number): string {
  if (value.length <= length) return value
  let kept = ''
  for (const character of value) {
    if (kept.length + character.length > length) break
    kept += character
  }
  return kept
}
