import type { TextMatch } from './match'

interface Entry {
  text: string
  index: number
  start: number
  end: number
}

/** Finds a query as a row of whole letters or words that a collator takes for equal. */
export function* segmentMatches(
  texts: string[],
  query: string,
  locale: string,
  granularity: 'grapheme' | 'word',
  sensitivity: Intl.CollatorOptions['sensitivity'],
): Generator<TextMatch> {
  const { segmenter, collator } = toolsFor(locale, granularity, sensitivity)
  const queryLength = [...segmenter.segment(query)].length
  const window: Entry[] = []
  for (const entry of entriesOf(texts, segmenter)) {
    // Runs of white space count as one space, also where one text ends and the next begins.
    if (entry.text === ' ' && window.at(-1)?.text === ' ') continue
    window.push(entry)
    if (window.length < queryLength) continue
    const first = window[0]!
    if (collator.compare(query, window.map(({ text }) => text).join('')) === 0) {
      yield {
        startIndex: first.index,
        startOffset: first.start,
        endIndex: entry.index,
        endOffset: entry.end,
      }
    }
    window.shift()
  }
}

function* entriesOf(texts: string[], segmenter: Intl.Segmenter): Generator<Entry> {
  for (const [index, text] of texts.entries()) {
    for (const { segment, index: start } of segmenter.segment(text)) {
      // Soft hyphens and joiners are invisible and no part of what people look for.
      if (/^\p{Cf}+$/u.test(segment)) continue
      const shown = /\s/.test(segment) ? ' ' : segment
      yield { text: shown, index, start, end: start + segment.length }
    }
  }
}

function toolsFor(
  locale: string,
  granularity: 'grapheme' | 'word',
  sensitivity: Intl.CollatorOptions['sensitivity'],
) {
  const make = (tag: string) => ({
    segmenter: new Intl.Segmenter(tag, { granularity }),
    collator: new Intl.Collator(tag, { sensitivity }),
  })
  try {
    return make(locale)
  } catch (error) {
    console.warn(error)
    return make('en')
  }
}
