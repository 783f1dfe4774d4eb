import { singleFlight } from '../../utils/async'
import { fetchWithTimeout } from '../../utils/network/request'
import type { ExamTags } from './tierIndex'

let tags: Promise<ExamTags> | undefined
let testTags: ExamTags | undefined

/**
 * The general list, which colours the words of a book. One that cannot be loaded stays empty, so
 * that tiers don't shift while the page is open.
 */
export function loadExamTags(): Promise<ExamTags> {
  const url = '/dictionaries/exam-tags.json'
  tags ??= (fetchJson(url) as Promise<ExamTags>).catch((error) => {
    console.error(`Failed to load ${url}:`, error)
    return {}
  })
  return tags
}

/**
 * The vocabulary test's own list, in which no word is tagged as basic. A failure is passed on and
 * not kept: without the list the test would find far too many words known.
 */
export const loadVocabTestExamTags = singleFlight(async () => {
  testTags ??= (await fetchJson('/dictionaries/exam-tags-vocab-test.json')) as ExamTags
  return testTags
})

let realWords: ReadonlySet<string> | undefined

/** Names, abbreviations and rare forms that a pseudoword must not be. A failure is not kept. */
export const loadRealWords = singleFlight(async () => {
  if (!realWords) {
    const words = await fetchJson('/dictionaries/realwords.json')
    realWords = new Set<string>(Array.isArray(words) ? words : [])
  }
  return realWords
})

async function fetchJson(url: string): Promise<unknown> {
  const response = await fetchWithTimeout(url)
  if (!response.ok) throw new Error(`Failed to load ${url}: ${response.status}`)
  return response.json()
}
