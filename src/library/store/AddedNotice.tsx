/*
 * Shows a banner with a button to start reading, for a book that arrives in the route state. The
 * first effect moves the notice into local state and clears it from the route; the second takes
 * the banner away after a while.
 */
import { useEffect, useState } from 'react'
import { navigateTo, useRouteState } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { Banner } from '../../ui/controls/Banner'
import { Button } from '../../ui/controls/Button'

/** Travels here in the route state after a download. */
export interface BookstoreNotice {
  bookId: number
  title: string
}

const NOTICE_MS = 6000

/** Names the book that was just downloaded, once. */
export function AddedNotice({ isCurrent }: { isCurrent: boolean }) {
  const routeState = useRouteState()
  const arrived = isCurrent ? (routeState?.notice as BookstoreNotice | undefined) : undefined
  const [notice, setNotice] = useState<BookstoreNotice>()

  useEffect(() => {
    if (!arrived) return
    setNotice(arrived)
    // Replaces the history entry with one that has no notice, so coming back to it doesn't
    // announce the book again. The local copy keeps the banner up.
    navigateTo(ROUTES.bookstore, { replace: true })
  }, [arrived])

  useEffect(() => {
    if (!notice) return
    // Leaving the screen drops the banner at once instead of keeping it for the next visit.
    const timer = setTimeout(() => setNotice(undefined), isCurrent ? NOTICE_MS : 0)
    return () => clearTimeout(timer)
  }, [notice, isCurrent])

  if (!notice) return null
  const read = () =>
    navigateTo(ROUTES.epubReader(notice.bookId), { state: { from: ROUTES.bookstore } })
  const action = (
    <Button small variant="plain" onClick={read}>
      立即阅读
    </Button>
  )
  return (
    <Banner tone="ok" actions={action}>
      《{notice.title}》已加入书架
    </Banner>
  )
}
