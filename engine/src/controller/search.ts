import { sendToHost } from './hostEvents'
import { page } from './page'

interface SearchRequest {
  /** "section" searches only the chapter being read. */
  scope?: 'book' | 'section'
  matchCase?: boolean
  matchDiacritics?: boolean
  matchWholeWords?: boolean
}

/** Finds a text in the book and sends the hits, and how far the search has come, as `onSearch`. */
export async function search(
  text: string,
  { scope, ...matching }: SearchRequest = {},
): Promise<void> {
  const query = text.trim()
  if (!query || !page.view) return
  const index = scope === 'section' ? page.chapter?.index : undefined
  for await (const result of page.view.search({ ...matching, query, index })) {
    if (result === 'done') sendToHost('onSearch', { process: 1 })
    else if ('progress' in result) sendToHost('onSearch', { process: result.progress })
    else sendToHost('onSearch', result)
  }
}

/** Takes the outlines of the hits away and ends a search that still runs. */
export function clearSearch(): void {
  page.view?.clearSearch()
}
