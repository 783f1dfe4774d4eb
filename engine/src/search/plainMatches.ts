import { lowerCase } from './lowerCase'
import type { TextMatch } from './match'

/** Finds a query letter by letter, also where one match overlaps the one before. */
export function* plainMatches(
  texts: string[],
  query: string,
  locale: string,
  matchCase: boolean,
): Generator<TextMatch> {
  const whole = texts.join('')
  const { text: haystack, letterAt } = matchCase
    ? { text: whole, letterAt: undefined }
    : lowerCase(whole, locale)
  const needle = matchCase ? query : lowerCase(query, locale).text
  const placeOf = textLocator(texts)
  for (let at = haystack.indexOf(needle); at >= 0; at = haystack.indexOf(needle, at + 1)) {
    const last = at + needle.length - 1
    const [startIndex, startOffset] = placeOf(letterAt ? letterAt(at)[0] : at)
    const [endIndex, endOffset] = placeOf(letterAt ? letterAt(last)[1] : last + 1)
    yield { startIndex, startOffset, endIndex, endOffset }
  }
}

/** Finds the text that a position in the joined texts lies in; a border belongs to the later text. */
function textLocator(texts: string[]): (position: number) => [index: number, offset: number] {
  const ends: number[] = []
  let length = 0
  for (const text of texts) {
    length += text.length
    ends.push(length)
  }
  return (position) => {
    let index = firstAbove(ends, position)
    // Behind the very last letter no text follows, so the place is the end of the letter's own text.
    if (index === texts.length) index = firstAbove(ends, position - 1)
    return [index, position - (ends[index]! - texts[index]!.length)]
  }
}

function firstAbove(sorted: number[], value: number): number {
  let low = 0
  let high = sorted.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (sorted[middle]! > value) high = middle
    else low = middle + 1
  }
  return low
}
