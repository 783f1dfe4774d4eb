/*
 * Connects the plan of a book to its page: useReadingPlan supplies the plan, its status and the
 * actions, and this component shows them as one entry line and passes them on to the sheet. With a
 * plan, the line shows the current day and the progress through the book; without one, it explains
 * the status. Only the open state of the sheet is kept here.
 */
import { useState } from 'react'
import type { Book, EpubProgress } from '../../../db/database'
import { deriveReadingPlanStats } from '../../../reader/readingPlanDays'
import { BareButton } from '../../../ui/controls/Button'
import { ProgressBar } from '../../../ui/controls/Progress'
import { ReadingPlanSheet } from './ReadingPlanSheet'
import { useReadingPlan } from './useReadingPlan'
import './readingPlan.css'

interface ReadingPlanSectionProps {
  book: Book
  progress: EpubProgress | undefined
}

/** What the entry says while the book has no plan. */
const ENTRY_TEXTS = {
  idle: { hint: '设定目标天数', text: '把整本书按字数分成若干天，按天推进' },
  computing: { hint: '统计中…', text: '正在统计全书字数…' },
  failed: { hint: '重试', text: '统计失败，点此重试' },
  empty: { hint: '', text: '未能统计到正文，暂不支持分段' },
}

/** The plan's entry line on the book page, and the sheet that it opens. */
export function ReadingPlanSection({ book, progress }: ReadingPlanSectionProps) {
  const { plan, status, submit, retry } = useReadingPlan(book)
  const [sheetOpen, setSheetOpen] = useState(false)
  // Undefined without a plan. A plan that yields 0 actual days is treated by the entry below as if
  // there were none, though the sheet still receives it.
  const stats = plan && deriveReadingPlanStats(plan)
  // Missing progress becomes 0, which hides the bar on the entry and in the sheet.
  const percentage = progress?.percentage || 0
  const openSheet = () => setSheetOpen(true)

  // Without a plan, a tap after a failure retries at once and does not open the sheet, and the
  // entry is disabled while computing or when no text was found. With a plan it opens the sheet in
  // any status, and a retry goes through the form there. The sheet stands outside the choice, so
  // it stays open when a first plan arrives and the entry changes form.
  return (
    <>
      {stats?.actualDays ? (
        <button type="button" className="plan-entry" aria-label="分段阅读" onClick={openSheet}>
          <span className="book-line">
            分段阅读
            <span>
              <b>第 {stats.currentDay} 天</b>{' '}
              <span className="muted">/ 共 {stats.actualDays} 天</span>
            </span>
          </span>
          {percentage > 0 && <ProgressBar value={percentage} label="全书进度" />}
        </button>
      ) : (
        <BareButton
          className="plan-entry"
          aria-label="分段阅读"
          disabled={status === 'computing' || status === 'empty'}
          onClick={status === 'failed' ? retry : openSheet}
        >
          <span className="book-line">
            分段阅读<span className="plan-hint">{ENTRY_TEXTS[status].hint}</span>
          </span>
          <span className="t-small muted">{ENTRY_TEXTS[status].text}</span>
        </BareButton>
      )}
      <ReadingPlanSheet
        open={sheetOpen}
        plan={plan}
        percentage={percentage}
        status={status}
        onSave={submit}
        onClose={() => setSheetOpen(false)}
      />
    </>
  )
}
