/*
 * Subscribes to reading plan completions while mounted and shows each one for 2.8 seconds before
 * the toast starts to leave. The completion stays in state after that, so the text is still there
 * while the toast fades.
 */
import { useEffect, useState } from 'react'
import { useLeaving } from '../../ui/overlays/useLeaving'
import { formatCount } from '../../utils/text/formatCount'
import {
  markReadingPlanNotified,
  type ReadingPlanCompletion,
  subscribeReadingPlanCompletion,
} from '../readingPlan'
import './segmentCompleteToast.css'

const SEGMENT_TOAST_MS = 2800
const FADE_MS = 220

/** Tells the reader that a day of the book's reading plan has just been completed. */
export function SegmentCompleteToast() {
  const [day, setDay] = useState<ReadingPlanCompletion>()
  const [open, setOpen] = useState(false)
  const { drawn, leaving } = useLeaving(open, FADE_MS)

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const unsubscribe = subscribeReadingPlanCompletion((completion) => {
      setDay(completion)
      setOpen(true)
      markReadingPlanNotified(completion.bookId, completion.completedDays)
      // A second completion restarts the full time: with one at 0 ms and another at 2000 ms, the
      // toast closes at 4800 ms and not at 2800 ms.
      clearTimeout(timer)
      timer = setTimeout(() => setOpen(false), SEGMENT_TOAST_MS)
    })
    return () => {
      unsubscribe()
      clearTimeout(timer)
    }
  }, [])

  if (!day || !drawn) return null
  const isLastDay = day.completedDays >= day.actualDays
  return (
    <div className="segment-toast" role="status" data-leaving={leaving ? '' : undefined}>
      <p>
        <b>第 {day.completedDays} 天完成</b>
        <small>{isLastDay ? '全书已读完' : `约 ${formatCount(day.dayWords)} 词`}</small>
      </p>
      <small>已记录</small>
    </div>
  )
}
