/*
 * Shows the change log either as all days, loaded page by page, or as one day read on its own.
 * Both views group batches with groupByDay and draw them with VocabChangeDaySection, so cards look
 * and behave the same in each. The paged list is owned by the caller, while the day view does its
 * own read. PendingRead stands in for either until there are batches to show.
 */
import { useCallback } from 'react'
import { dayRange, getChangeBatchesInRange, type VocabChangeSource } from '../../db/database'
import { Button, IconButton } from '../../ui/controls/Button'
import { Spinner } from '../../ui/controls/Progress'
import { StateMessage } from '../../ui/controls/StateMessage'
import { useNearView } from '../../ui/useNearView'
import { formatDayLabel } from '../../utils/time/dateText'
import { useDelayedFlag } from '../../utils/useDelayedFlag'
import { VOCAB_LOG_FILTERS } from './batchDisplay'
import { groupByDay, type SumsByDay, sumsOfDay } from './daySections'
import type { ChangeLogList } from './useChangeLogList'
import { useLogRead } from './useLogRead'
import { type BatchCards, DayPill, VocabChangeDaySection } from './VocabChangeDaySection'

/**
 * A read that ends sooner shows no spinner, which avoids a flash.
 */
const SPINNER_DELAY_MS = 200
const NEXT_PAGE_MARGIN_PX = 200

interface ChangeLogViewProps {
  sums: SumsByDay
  filter?: VocabChangeSource
  cards: BatchCards
}

/** All days, page by page. */
export function ChangeLogListView({
  list,
  sums,
  filter,
  cards,
}: ChangeLogViewProps & { list: ChangeLogList }) {
  const { batches, hasMore, status, loadMore } = list
  // False while a page is loading and after a failure, so nearing the end neither starts a second
  // read nor repeats a failed one by itself. After a failure the button calls loadMore.
  const wantsMore = hasMore && status === 'loaded'
  const endRef = useNearView<HTMLDivElement>(NEXT_PAGE_MARGIN_PX, wantsMore ? loadMore : undefined)
  // Covers the first page only. When a later page fails, the days already listed stay and the
  // retry button appears below them.
  if (!batches) return <PendingRead failed={status === 'failed'} onRetry={loadMore} />
  if (batches.length === 0) {
    return <StateMessage icon="history" title="暂无词汇足迹" text="学习、阅读或测试后自动记录" />
  }
  return (
    <div>
      {groupByDay(batches).map((section) => (
        <VocabChangeDaySection
          key={section.dateKey}
          section={section}
          cards={cards}
          header={
            <DayPill
              label={section.label}
              sums={sumsOfDay(sums, section.dateKey, filter, section.items)}
            />
          }
        />
      ))}
      <div ref={endRef} className="vlog-end">
        {status === 'loading' && <Spinner />}
        {status === 'failed' && <RetryButton onRetry={loadMore} />}
      </div>
    </div>
  )
}

interface ChangeLogDayViewProps extends ChangeLogViewProps {
  day: string
  onClose: () => void
}

/** One day alone. */
export function ChangeLogDayView({ day, sums, filter, cards, onClose }: ChangeLogDayViewProps) {
  const { start, end } = dayRange(day)
  // useCallback keeps the read function the same from render to render until the day's range
  // changes. A new function each time would look like a new read to a hook that depends on it.
  const {
    value: batches,
    failed,
    retry,
  } = useLogRead(useCallback(() => getChangeBatchesInRange(start, end), [start, end]))
  // The source is filtered after the read, not in it, so that the view can tell an empty day from
  // a day that merely has nothing of this kind. The two get different messages below.
  const listed = batches?.filter(({ source }) => !filter || source === filter) ?? []
  // All batches lie within one day, so there is at most one section, and none when the filtered
  // list is empty.
  const [section] = groupByDay(listed)
  // Stays undefined until the read is done, and the pill then shows the date alone. A day without
  // batches can still have a change in its sums, which the empty message explains.
  const daySums = batches && sumsOfDay(sums, day, filter, listed)
  const filterLabel = VOCAB_LOG_FILTERS.find(({ source }) => source === filter)?.label
  return (
    <div>
      <div className="vlog-day-bar">
        <DayPill label={formatDayLabel(start)} sums={daySums} />
        <IconButton soft icon="close" size={16} label="返回全部" onClick={onClose} />
      </div>
      {!batches && <PendingRead failed={failed} onRetry={retry} />}
      {batches?.length === 0 && (
        <StateMessage
          icon="history"
          title="这一天没有足迹"
          text={daySums?.change ? '忘记新学的词、删除卡片等，只计入总量' : undefined}
        />
      )}
      {batches && batches.length > 0 && !section && (
        <StateMessage
          icon="history"
          title={`没有${filterLabel}足迹`}
          text="这一天没有该分类的记录"
        />
      )}
      {section && <VocabChangeDaySection section={section} cards={cards} />}
    </div>
  )
}

/** A spinner while a read takes long, or a retry button after it has failed. */
export function PendingRead({ failed, onRetry }: { failed: boolean; onRetry: () => void }) {
  // A failure turns the flag's input off, so the spinner gives way to the button.
  const isSlow = useDelayedFlag(!failed, SPINNER_DELAY_MS)
  return (
    <div className="state">
      {failed && <RetryButton onRetry={onRetry} />}
      {isSlow && (
        <>
          <Spinner />
          <p aria-hidden="true">加载中…</p>
        </>
      )}
    </div>
  )
}

function RetryButton({ onRetry }: { onRetry: () => void }) {
  return (
    <Button small variant="plain" onClick={onRetry}>
      加载失败，点击重试
    </Button>
  )
}
