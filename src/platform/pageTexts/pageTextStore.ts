import { useEffect, useSyncExternalStore } from 'react'
import { parseJsonRecord } from '../../utils/json'
import { API_BASE } from '../../utils/network/serverOrigin'
import { serverRequest } from '../../utils/network/serverRequest'
import { createEmitter } from '../../utils/store'
import type { PageTextConfig } from './pageText'

const STORAGE_KEY = 'nuvik_page_content_v1'
const PAGE_TEXTS_MIN_INTERVAL_MS = 300_000
const PAGE_TEXTS_FORCED_INTERVAL_MS = 30_000

let current: PageTextConfig | null = null
let lastRefreshAt = 0
let refreshing: Promise<void> | null = null
const changes = createEmitter()

/** The server's texts as last received, also in an earlier run; null before the first. */
export function getPageTextConfig(): PageTextConfig | null {
  current ??= loadStoredPageTexts()
  return current
}

export function subscribePageTexts(listener: () => void): () => void {
  return changes.subscribe(listener)
}

/** The server's texts for a screen, which is drawn again when they change. */
export function usePageTexts(): PageTextConfig | null {
  useEffect(() => {
    refreshPageTexts()
  }, [])
  return useSyncExternalStore(subscribePageTexts, getPageTextConfig)
}

/** Asks the server for its texts, unless that was done a short while ago; never fails. */
export function refreshPageTexts({ force = false } = {}): Promise<void> {
  if (refreshing) return refreshing
  const spacing = force ? PAGE_TEXTS_FORCED_INTERVAL_MS : PAGE_TEXTS_MIN_INTERVAL_MS
  const now = Date.now()
  // Either way: a clock set back must not stop the texts until it has caught up.
  if (lastRefreshAt > 0 && Math.abs(now - lastRefreshAt) < spacing) return Promise.resolve()
  lastRefreshAt = now
  refreshing = fetchPageTexts()
    // Without an answer the screens keep the texts they have.
    .catch(() => {})
    .finally(() => {
      refreshing = null
    })
  return refreshing
}

/** Keeps the texts fresh from the start and on each return to the app, until the remover is called. */
function watchPageTexts(): () => void {
  const refresh = () => {
    if (document.visibilityState === 'visible') refreshPageTexts({ force: true })
  }
  refreshPageTexts({ force: true })
  document.addEventListener('visibilitychange', refresh)
  return () => document.removeEventListener('visibilitychange', refresh)
}

export function PageTextsWatcher(): null {
  useEffect(() => watchPageTexts(), [])
  return null
}

function loadStoredPageTexts(): PageTextConfig | null {
  try {
    return readPageTexts(localStorage.getItem(STORAGE_KEY))
  } catch {
    return null
  }
}

async function fetchPageTexts(): Promise<void> {
  const received = await serverRequest(`${API_BASE}/v1/content/pages`, {
    read: async (response) => readPageTexts(await response.text()),
  })
  if (!received) return
  const text = JSON.stringify(received)
  if (text === JSON.stringify(getPageTextConfig())) return
  current = received
  try {
    localStorage.setItem(STORAGE_KEY, text)
  } catch {
    // A full store only means that the next start begins with older texts.
  }
  changes.emit()
}

function readPageTexts(text: string | null): PageTextConfig | null {
  const config = parseJsonRecord(text)
  return typeof config?.version === 'number' ? (config as unknown as PageTextConfig) : null
}
