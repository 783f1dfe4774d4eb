import { wait } from '../paginator/animation'
import { type Excerpt, type MatcherOptions, searchMatcher } from '../search'
import { textWalker } from '../text-walker'
import { addAnnotation, SEARCH_PREFIX } from './annotations'
import type { Annotation } from './events'
import { getCFI } from './navigation'
import type { Reading } from './reading'

export interface ViewSearchOptions extends MatcherOptions {
  query: string
  /** Searches only this section. */
  index?: number | null
}

export interface SearchHit {
  cfi: string
  excerpt: Excerpt
}

export type SearchItem =
  | SearchHit
  | { progress: number }
  /** The hits of one section, under its contents entry. */
  | { label: string; subitems: SearchHit[] }
  | 'done'

/** Finds a text in one section or in the whole book and outlines every hit. */
export async function* search(
  reading: Reading,
  options: ViewSearchOptions,
): AsyncGenerator<SearchItem> {
  clearSearch(reading)
  const { book, progress, searchResults } = reading
  /** A newer search, or closing the book, has begun another table. */
  const isOver = () => reading.searchResults !== searchResults
  const { query, index, ...matching } = options
  const matcher = searchMatcher(textWalker, {
    defaultLocale: reading.language.canonical,
    ...matching,
  })
  const hitsIn = async (section: number): Promise<SearchHit[]> => {
    const doc = await book.sections[section]!.createDocument!()
    return Array.from(matcher(doc, query), ({ range, excerpt }) => ({
      cfi: getCFI(reading, section, range),
      excerpt,
    }))
  }

  if (index != null) {
    const hits = await hitsIn(index)
    if (isOver()) return
    outline(reading, index, hits)
    yield* hits
  } else {
    for (const [section, { createDocument }] of book.sections.entries()) {
      if (!createDocument) continue
      // The page answers touches in between, and the app shows how far the search has come.
      await wait(0)
      const hits = await hitsIn(section).catch((error): SearchHit[] => {
        console.warn(`Section ${section} cannot be searched:`, error)
        return []
      })
      if (isOver()) return
      yield { progress: (section + 1) / book.sections.length }
      if (!hits.length) continue
      outline(reading, section, hits)
      yield { label: progress?.toc.getProgress(section)?.label ?? '', subitems: hits }
    }
  }
  yield 'done'
}

export function clearSearch(reading: Reading): void {
  const annotations = Array.from(reading.searchResults.values()).flat()
  reading.searchResults = new Map()
  for (const annotation of annotations) draw(reading, annotation, true)
}

/** Hits of sections that are not on screen are drawn when their layer is made. */
function outline(reading: Reading, index: number, hits: SearchHit[]): void {
  const annotations = hits.map(({ cfi }) => ({ value: SEARCH_PREFIX + cfi }))
  reading.searchResults.set(index, annotations)
  for (const annotation of annotations) draw(reading, annotation)
}

function draw(reading: Reading, annotation: Annotation, remove = false): void {
  addAnnotation(reading, annotation, remove).catch((error) => console.warn(error))
}
