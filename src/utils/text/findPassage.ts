interface Span {
  start: number
  end: number
}

/** Words with their hyphens, and the "’ve" of "I’ve" apart from its subject. */
const WORD = /(?<=\p{L})['’][\p{L}\p{N}]+|\p{Sc}?[\p{L}\p{N}]+(?:-[\p{L}\p{N}]+)*/gu

/**
 * Where a text has the words of a passage, from the first word's beginning to the last one's end. Marks,
 * spaces and capitals may differ; a word never matches a part of another.
 */
export function findPassage(text: string, passage: string, within?: Span): Span | undefined {
  const wanted = wordsIn(passage)
  const words = wordsIn(text, within)
  const first = words.findIndex((_, i) =>
    wanted.every(({ letters }, j) => letters === words[i + j]?.letters),
  )
  if (wanted.length === 0 || first < 0) return undefined
  return { start: words[first]!.start, end: words[first + wanted.length - 1]!.end }
}

/** A stretch of a text without the marks and spaces at its ends; undefined when nothing else is there. */
export function trimToWords(text: string, stretch: Span): Span | undefined {
  const words = wordsIn(text, stretch)
  return words.length > 0 ? { start: words[0]!.start, end: words.at(-1)!.end } : undefined
}

function wordsIn(text: string, within: Span = { start: 0, end: text.length }) {
  return Array.from(text.matchAll(WORD), ({ 0: word, index }) => ({
    letters: word.replace(/[^\p{L}\p{N}]/gu, '').toLowerCase(),
    start: index,
    end: index + word.length,
  })).filter(({ start, end }) => start >= within.start && end <= within.end)
}
