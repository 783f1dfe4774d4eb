import { makeExcerpt } from './search/excerpt'
import type { Excerpt, TextMatch } from './search/match'
import { plainMatches } from './search/plainMatches'
import { segmentMatches } from './search/segmentMatches'
import type { TextWalker } from './text-walker'

export type { Excerpt, TextMatch } from './search/match'

export interface SearchOptions {
  locales?: string
  granularity?: 'grapheme' | 'word'
  /** Strength of the comparison: "base" ignores case and diacritics, "variant" neither. */
  sensitivity?: 'base' | 'accent' | 'case' | 'variant'
}

export interface SearchResult<Place> {
  range: Place
  excerpt: Excerpt
}

/** Finds a query, which must not be empty, in a list of texts that follow one another. */
export function* search(
  texts: string[],
  query: string,
  { locales = 'en', granularity = 'grapheme', sensitivity = 'base' }: SearchOptions = {},
): Generator<SearchResult<TextMatch>> {
  const countsDiacritics = sensitivity === 'variant' || sensitivity === 'accent'
  const plain = !Intl.Segmenter || (granularity === 'grapheme' && countsDiacritics)
  const matches = plain
    ? plainMatches(texts, query, locales, sensitivity === 'variant')
    : segmentMatches(texts, query, locales, granularity, sensitivity)
  for (const range of matches) yield { range, excerpt: makeExcerpt(texts, range) }
}

export interface MatcherOptions {
  /** For documents that name no language themselves. */
  defaultLocale?: string
  matchCase?: boolean
  matchDiacritics?: boolean
  matchWholeWords?: boolean
}

export type DocumentMatcher = (doc: Document, query: string) => Generator<SearchResult<Range>>

/** A search over documents that returns each match as a range of the document. */
export function searchMatcher(walk: TextWalker, options: MatcherOptions = {}): DocumentMatcher {
  const { defaultLocale, matchCase, matchDiacritics, matchWholeWords } = options
  return (doc, query) =>
    walk(doc, function* (texts, makeRange) {
      const matches = search(texts, query, {
        locales: languageOf(doc.body) || languageOf(doc.documentElement) || defaultLocale || 'en',
        granularity: matchWholeWords ? 'word' : 'grapheme',
        sensitivity: matchDiacritics
          ? matchCase
            ? 'variant'
            : 'accent'
          : matchCase
            ? 'case'
            : 'base',
      })
      for (const { range, excerpt } of matches) {
        const { startIndex, startOffset, endIndex, endOffset } = range
        yield { range: makeRange(startIndex, startOffset, endIndex, endOffset), excerpt }
      }
    })
}

function languageOf(element: Element | null): string | null | undefined {
  return element?.getAttribute('lang')
}
