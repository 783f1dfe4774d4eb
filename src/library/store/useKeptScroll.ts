import { useEffect, useRef } from 'react'
import type { ScrollViewHandle } from '../../ui/controls/ScrollView'
import { parseJsonRecord } from '../../utils/json'

const VIEW_STATE_KEY = 'bookstore_view_state_v1'

/** Brings the discover screen back to where a book was opened, even after the page was reloaded. */
export function useKeptScroll(isReady: boolean) {
  const viewRef = useRef<ScrollViewHandle>(null)
  useEffect(() => {
    const top = isReady ? readScrollTop() : undefined
    if (top === undefined) return
    const frame = requestAnimationFrame(() => viewRef.current?.scrollTo(top))
    return () => cancelAnimationFrame(frame)
  }, [isReady])
  return { viewRef, saveScroll: () => writeScrollTop(viewRef.current?.getScrollTop() ?? 0) }
}

function readScrollTop(): number | undefined {
  try {
    const { scrollTop } = parseJsonRecord(sessionStorage.getItem(VIEW_STATE_KEY)) ?? {}
    return typeof scrollTop === 'number' ? scrollTop : undefined
  } catch {
    return undefined
  }
}

function writeScrollTop(scrollTop: number): void {
  try {
    sessionStorage.setItem(VIEW_STATE_KEY, JSON.stringify({ scrollTop }))
  } catch {
    // A reloaded page then starts at the top.
  }
}
