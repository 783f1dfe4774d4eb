import { useCallback, useState } from 'react'
import {
  getChangeBatchCount,
  getChangeBatches,
  type VocabChangeBatch,
  type VocabChangeSource,
} from '../../db/database'
import { useLogRead } from './useLogRead'

export interface ChangeLogList {
  /** Newest first; undefined until the first page is there. */
  batches?: VocabChangeBatch[]
  hasMore: boolean
  /** Of the page that was asked for last. */
  status: 'loading' | 'loaded' | 'failed'
  /** Reads the next page, or the one that failed. */
  loadMore: () => void
}

/** The pages that were read after the first, which `first` identifies. */
interface LaterPages {
  first: object
  batches: VocabChangeBatch[]
  status: ChangeLogList['status']
}

const CHANGE_LOG_PAGE_SIZE = 30

export function useChangeLogList(filter: VocabChangeSource | undefined): ChangeLogList {
  const readPage = useCallback(
    (offset: number) => getChangeBatches(offset, CHANGE_LOG_PAGE_SIZE, filter),
    [filter],
  )
  const {
    value: first,
    failed,
    retry,
  } = useLogRead(
    useCallback(() => Promise.all([readPage(0), getChangeBatchCount(filter)]), [readPage, filter]),
  )
  const [later, setLater] = useState<LaterPages>()
  if (!first) return { hasMore: false, status: failed ? 'failed' : 'loading', loadMore: retry }

  const [firstPage, total] = first
  const { batches, status }: Omit<LaterPages, 'first'> =
    later?.first === first ? later : { batches: firstPage, status: 'loaded' }
  return {
    batches,
    hasMore: batches.length < total,
    status,
    async loadMore() {
      const loading: LaterPages = { first, batches, status: 'loading' }
      setLater(loading)
      const outcome = await readPage(batches.length).then(
        (page): LaterPages => ({ first, batches: [...batches, ...page], status: 'loaded' }),
        (): LaterPages => ({ first, batches, status: 'failed' }),
      )
      setLater((current) => (current === loading ? outcome : current))
    },
  }
}
