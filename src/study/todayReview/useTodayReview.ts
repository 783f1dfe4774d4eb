import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { getTodayReview, type TodayReview, todayRange } from '../../db/database'
import { dateKey } from '../../utils/time/days'
import { rootIdsOf, scopeKeyOf } from '../scopeKey'

/**
 * While a card is on screen the numbers can wait, so that reading them never delays the next
 * rating.
 */
const STUDYING_DELAY_MS = 1000

/**
 * The cards of the scope that were rated today. They are read anew whenever `revision` changes or the
 * sheet that lists them opens or closes, and when a new day begins.
 */
export function useTodayReview(
  scope: readonly number[],
  revision: unknown,
  open: boolean,
  isStudying: boolean,
) {
  const scopeKey = scopeKeyOf(scope)
  const [rows, setRows] = useState<TodayReview[]>([])
  const [loading, setLoading] = useState(false)
  const [midnightNotice, setMidnightNotice] = useState(false)
  /** The day of the rows on show. */
  const shownDay = useRef<string>(undefined)
  const lastRequest = useRef(0)

  const fetchRows = useEffectEvent(async () => {
    const request = ++lastRequest.current
    const now = Date.now()
    try {
      const read = await getTodayReview(rootIdsOf(scopeKey), now)
      if (request !== lastRequest.current) return
      const day = dateKey(now)
      if (open && shownDay.current !== undefined && shownDay.current !== day) {
        setMidnightNotice(true)
      }
      shownDay.current = day
      setRows(read)
    } catch (error) {
      console.error('今日回顾读取失败', error)
    }
    if (request === lastRequest.current) setLoading(false)
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these may have changed the rows
  useEffect(() => {
    setLoading(true)
    const timer = setTimeout(fetchRows, isStudying && !open ? STUDYING_DELAY_MS : 0)
    return () => clearTimeout(timer)
  }, [scopeKey, revision, open, isStudying])

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>
    const waitForNextDay = () => {
      const now = Date.now()
      timer = setTimeout(
        () => {
          void fetchRows()
          waitForNextDay()
        },
        todayRange(now).end - now + 10,
      )
    }
    waitForNextDay()
    return () => clearTimeout(timer)
  }, [])

  return {
    rows,
    count: rows.length,
    loading,
    midnightNotice,
    dismissMidnightNotice: useCallback(() => setMidnightNotice(false), []),
  }
}
