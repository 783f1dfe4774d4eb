/** Headwords in the order of their lower-case letters, each with the place of its entry. */
export interface WordIndex {
  length: number
  wordAt: (position: number) => string
  offsets: number[]
  /** Empty for an index of synonyms, whose offsets are positions in the main index. */
  sizes: number[]
}

/** The positions of all headwords that equal a query but for their case. */
export function findWord({ length, wordAt }: WordIndex, query: string): number[] {
  const wanted = query.toLowerCase()
  let low = 0
  let high = length
  while (low < high) {
    const middle = (low + high) >> 1
    if (wordAt(middle).toLowerCase() < wanted) low = middle + 1
    else high = middle
  }
  const found: number[] = []
  while (low < length && wordAt(low).toLowerCase() === wanted) found.push(low++)
  return found
}

/** For readers whose files must be loaded before they are asked. */
export function loaded<T>(part: T | undefined, name: string): T {
  if (part === undefined) throw new Error(`The dictionary's ${name} is not loaded`)
  return part
}
