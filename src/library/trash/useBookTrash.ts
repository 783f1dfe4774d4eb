/*
 * Joins the live list of trashed books and the retention days to the actions on them. Each action
 * runs through `report`, which shows the message it returns as a toast and turns a rejection into
 * a general failure text, so callers need not catch anything.
 */
import { useEffect } from 'react'
import {
  type Book,
  emptyTrash,
  getTrashedBooks,
  getTrashRetentionDays,
  purgeBook,
  runTrashRetention,
  setTrashRetentionDays,
} from '../../db/database'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { useToast } from '../../ui/overlays/useToast'
import { formatCount } from '../../utils/text/formatCount'
import { RESTORE_FAILURE_TEXTS, restoreTrashedBook } from './restoreTrashedBook'

/** The trashed books and what can be done with them; each action tells how it went. */
export function useBookTrash() {
  const items = useLiveStoreQuery(getTrashedBooks, [], undefined)
  const days = useLiveStoreQuery(getTrashRetentionDays, [], undefined)
  const toast = useToast()

  // Runs once per mount, apart from the queries: a failure is logged and the list still shows.
  useEffect(() => {
    runTrashRetention().catch((error) => console.error('Failed to run trash retention:', error))
  }, [])

  async function report(action: () => Promise<string | undefined>): Promise<void> {
    const message = await action().catch((error) => {
      console.error('[bookTrash] Action failed:', error)
      return '操作失败，请重试'
    })
    if (message) toast.show(message, { anchor: 'below-controls' })
  }

  return {
    items: items ?? [],
    days: days ?? 30,
    loading: items === undefined || days === undefined,
    restore: (book: Book) =>
      report(async () => {
        // A cancelled choice has no entry in `RESTORE_FAILURE_TEXTS`, so the message is undefined
        // and no toast appears.
        const outcome = await restoreTrashedBook(book)
        if (outcome === 'restored') return `《${book.title}》已恢复到书架`
        return RESTORE_FAILURE_TEXTS[outcome]
      }),
    purge: (book: Book) =>
      report(async () => {
        await purgeBook(book.id)
        return `已彻底删除《${book.title}》`
      }),
    emptyAll: () =>
      report(async () => {
        const count = await emptyTrash()
        return count > 0 ? `已清空回收站（${formatCount(count)} 本）` : '回收站是空的'
      }),
    // `void` drops the result, so a successful change is silent while a failure still shows its
    // toast.
    setDays: (next: number) => report(async () => void (await setTrashRetentionDays(next))),
  }
}
