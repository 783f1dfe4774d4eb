interface LowerCased {
  text: string
  /** Start and end, in the original text, of the letter that a lower-case position came from. */
  letterAt: (position: number) => readonly [start: number, end: number]
}

/** Lower-cases by the rules of a language; some letters grow or shrink, so positions are mapped back. */
export function lowerCase(original: string, locale: string): LowerCased {
  let lower: (text: string) => string = (text) => text.toLocaleLowerCase(locale)
  let text: string
  try {
    text = lower(original)
  } catch (error) {
    console.warn(error)
    lower = (text) => text.toLocaleLowerCase('en')
    text = lower(original)
  }
  if (text.length === original.length) {
    return { text, letterAt: (position) => [position, position + 1] }
  }
  const letters = originsOf(original, lower)
  return { text, letterAt: (position) => letters[position] ?? [original.length, original.length] }
}

/** Accents go with their letter, because they decide how it is lower-cased. */
function originsOf(original: string, lower: (text: string) => string): [number, number][] {
  const origins: [number, number][] = []
  for (const { 0: letter, index } of original.matchAll(/\P{M}?\p{M}*/gsu)) {
    const length = lower(letter).length
    for (let unit = 0; unit < length; unit += 1) {
      const exact = length === letter.length
      origins.push(exact ? [index + unit, index + unit + 1] : [index, index + letter.length])
    }
  }
  return origins
}
