import { useEffect, useRef } from 'react'
import type { ScrollViewHandle } from '../../ui/controls/ScrollView'
import { parseJsonRecord } from '../../utils/json'

const VIEW_STATE_KEY = 'bookstore_view_state_v1'

/**
 * Brings the discover screen back to where a book was opened, even after the page was reloaded.
 * That happens once, when the screen `isComplete`: before, it may be too short to scroll that far.
 */
export function useKeptScroll(isComplete: boolean) {
  const viewRef = useRef<ScrollViewHandle>(null)
  const isRestored = useRef(false)
  useEffect(() => {
    if (!isComplete || isRestored.current) return
    const frame = requestAnimationFrame(() => {
      isRestored.current = true
      const top = readBookstoreViewState()
      // A user who has scrolled meanwhile stays where they are.
      if (top && viewRef.current?.getScrollTop() === 0) viewRef.current.scrollTo(top)
    })
    return () => cancelAnimationFrame(frame)
  }, [isComplete])
  return { viewRef, saveScroll: () => saveBookstoreViewState(viewRef.current?.getScrollTop() ?? 0) }
}

function readBookstoreViewState(): number | undefined {
  try {
    const { scrollTop } = parseJsonRecord(sessionStorage.getItem(VIEW_STATE_KEY)) ?? {}
    return typeof scrollTop === 'number' ? scrollTop : undefined
  } catch {
    return undefined
  }
}

function saveBookstoreViewState(scrollTop: number): void {
  try {
    sessionStorage.setItem(VIEW_STATE_KEY, JSON.stringify({ scrollTop }))
  } catch {
    // A reloaded page then starts at the top.
  }
}
