/*
 * Ties a book's page to its stored plan and tracks how the latest attempt to make one went. The
 * plan arrives through a live query, while a run reports back no more than a status. A user's
 * choice of days, a retry and a plan that no longer fits the book all go through the same submit.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { type Book, type BookReadingPlan, getBook, getEpubProgress } from '../../../db/database'
import { useLiveStoreQuery } from '../../../platform/useLiveStoreQuery'
import {
  applyReadingPlan,
  getReadingPlan,
  getReadingPlanTask,
  READING_PLAN_ALGO_VERSION,
} from '../../../reader/readingPlan'
import { isValidTargetDays } from '../../../reader/readingPlanDays'
import { errorMessage } from '../../../utils/errorMessage'

export type ReadingPlanStatus = 'idle' | 'computing' | 'failed' | 'empty'

export const DEFAULT_PLAN_DAYS = 30

/** A book's live plan and the making of it, which goes on when the page is left. */
export function useReadingPlan(book: Book) {
  const plan = useLiveStoreQuery(() => getReadingPlan(book.id), [book.id], undefined)
  const [status, setStatus] = useState<ReadingPlanStatus>('idle')
  const pendingTarget = useRef<number>(undefined)

  useEffect(() => {
    // A run that began before this mount is picked up again, so the page shows 'computing' while
    // it lasts.
    const task = getReadingPlanTask(book.id)
    setStatus(task ? 'computing' : 'idle')
    task?.then(() => 'idle' as const, loadErrorKind).then(setStatus)
  }, [book.id])

  async function submit(targetDays: number): Promise<void> {
    if (!isValidTargetDays(targetDays)) return setStatus('idle')
    // Kept for retry, which would otherwise fall back to the plan's own days or to 30.
    pendingTarget.current = targetDays
    setStatus('computing')
    setStatus(await makePlan(book.id, targetDays))
  }

  // A failed remake leaves the mismatch as it is, so each is tried once.
  const mismatch = plan && describeMismatch(plan, book)
  // Reads the latest plan without making it a dependency. The effect hangs on the mismatch string
  // alone, which compares by value, so an equal one starts no second run.
  const remake = useEffectEvent(() => plan && submit(plan.targetDays))
  useEffect(() => {
    if (mismatch) remake()
  }, [mismatch])

  return {
    plan,
    status,
    submit,
    retry: () => submit(pendingTarget.current ?? plan?.targetDays ?? DEFAULT_PLAN_DAYS),
  }
}

async function makePlan(bookId: number, targetDays: number): Promise<ReadingPlanStatus> {
  try {
    // Both are read afresh, as the book may have changed or gone since the page rendered.
    const [book, progress] = await Promise.all([getBook(bookId), getEpubProgress(bookId)])
    if (!book) return 'failed'
    const result = await applyReadingPlan(book, targetDays, progress)
    if (result.ok) return 'idle'
    return result.reason === 'empty' ? 'empty' : 'failed'
  } catch (error) {
    console.error('[useReadingPlan] apply failed:', error)
    return loadErrorKind(error)
  }
}

/** Undefined when the plan was made from this very file by the current rules. */
function describeMismatch(plan: BookReadingPlan, book: Book): string | undefined {
  // With version 2 and added time 5, a size that went from 900 to 950 gives `2:900:5>2:950:5`.
  const madeFrom = [plan.algoVersion, plan.sourceSize, plan.sourceAddedAt].join(':')
  const current = [READING_PLAN_ALGO_VERSION, book.size, book.addedAt].join(':')
  return madeFrom === current ? undefined : `${madeFrom}>${current}`
}

function loadErrorKind(error: unknown): ReadingPlanStatus {
  return errorMessage(error) === 'empty' ? 'empty' : 'failed'
}
