import { isRecord } from '../../utils/json'
import { readCachedJson, writeCachedJson } from '../../utils/network/cachedJson'
import { fetchWithTimeout } from '../../utils/network/request'
import { API_BASE } from '../../utils/network/serverOrigin'
import { serverRequest } from '../../utils/network/serverRequest'
import type { JournalArticle } from './journalArticle'

interface JournalList {
  articles: JournalArticle[]
  next: unknown
  /** The server could not be reached, and this is the list of an earlier visit. */
  offline: boolean
}

/** Until an answer begins: a long article may take longer to arrive. */
const JOURNAL_TIMEOUT_MS = 10_000
const RETRY_DELAY_MS = 400
const LIST_KEY = 'journal_list_v1'
const ARTICLE_KEY_PREFIX = 'journal_detail_v1:'

export async function fetchJournalList(limit = 20): Promise<JournalList> {
  try {
    const answer = await fetchJournalJson(`?limit=${limit}`)
    const articles = Array.isArray(answer.articles) ? answer.articles : []
    const next = answer.next ?? null
    storeCopy(LIST_KEY, { articles, next, savedAt: Date.now() })
    return { articles, next, offline: false }
  } catch (error) {
    const stored = readStoredList()
    if (!stored) throw error
    return stored
  }
}

/** The whole article; without a connection, the copy from when it was last opened. */
export async function fetchJournalArticle(id: JournalArticle['id']): Promise<JournalArticle> {
  const key = ARTICLE_KEY_PREFIX + id
  let article: unknown
  try {
    article = await fetchJournalJson(`/${encodeURIComponent(id)}`)
    storeCopy(key, article)
  } catch (error) {
    article = readCachedJson(key)
    if (!article) throw error
  }
  return article as JournalArticle
}

function fetchJournalJson(suffix: string): Promise<Record<string, unknown>> {
  return serverRequest(`${API_BASE}/v1/journal${suffix}`, {
    headers: { Accept: 'application/json' },
    cache: 'no-store',
    fetch: (url, init) => fetchWithTimeout(url, init, JOURNAL_TIMEOUT_MS),
    retryDelayMs: () => RETRY_DELAY_MS,
    async read(response) {
      const answer: unknown = await response.json()
      if (!isRecord(answer)) throw new Error('外刊暂不可用')
      return answer
    },
  })
}

function readStoredList(): JournalList | undefined {
  const copy = readCachedJson(LIST_KEY)
  if (!isRecord(copy) || !Array.isArray(copy.articles)) return undefined
  return { articles: copy.articles, next: copy.next ?? null, offline: true }
}

/** Full storage would fail the writes of the whole app, so old copies make room. */
function storeCopy(key: string, value: unknown): void {
  try {
    localStorage.setItem(key, JSON.stringify(value))
  } catch (error) {
    if (!(error instanceof DOMException && error.name === 'QuotaExceededError')) return
    const listed = new Set(readStoredList()?.articles.map(({ id }) => ARTICLE_KEY_PREFIX + id))
    for (const stored of Object.keys(localStorage)) {
      if (stored.startsWith(ARTICLE_KEY_PREFIX) && !listed.has(stored))
        localStorage.removeItem(stored)
    }
    writeCachedJson(key, value)
  }
}
