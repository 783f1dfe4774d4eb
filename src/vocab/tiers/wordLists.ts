import { singleFlight } from '../../utils/async'
import { fetchWithTimeout } from '../../utils/network/request'
import type { ExamTags } from './tierIndex'

/** The general list, which colours the words of a book. Never fails: see `examTagLoader`. */
export const loadExamTags = examTagLoader('/dictionaries/exam-tags.json')

/** The vocabulary test's own list, in which no word is tagged as basic. */
export const loadVocabTestExamTags = examTagLoader('/dictionaries/exam-tags-vocab-test.json')

let realWords: ReadonlySet<string> | undefined

/** Names, abbreviations and rare forms that a pseudoword must not be. A failure is not kept. */
export const loadRealWords = singleFlight(async () => {
  if (!realWords) {
    const words = await fetchJson('/dictionaries/realwords.json')
    realWords = new Set<string>(Array.isArray(words) ? words : [])
  }
  return realWords
})

/** A list that cannot be loaded stays empty, so that tiers don't shift while the page is open. */
function examTagLoader(url: string): () => Promise<ExamTags> {
  let tags: Promise<ExamTags> | undefined
  return () => {
    tags ??= (fetchJson(url) as Promise<ExamTags>).catch((error) => {
      console.error(`Failed to load ${url}:`, error)
      return {}
    })
    return tags
  }
}

async function fetchJson(url: string): Promise<unknown> {
  const response = await fetchWithTimeout(url)
  if (!response.ok) throw new Error(`Failed to load ${url}: ${response.status}`)
  return response.json()
}
