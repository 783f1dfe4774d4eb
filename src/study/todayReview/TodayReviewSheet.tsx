/*
 * Shows the rows it is given in a sheet, one button for each, and opens the details of a card when
 * its row is pressed. The rows, the loading state and the midnight notice belong to the caller;
 * kept here are only whether the sheet is open and which card was picked. Closing takes two steps:
 * the sheet is told to close first, and the caller hears of it through `onClosed`.
 */
import { type CSSProperties, useState } from 'react'
import { type Card, cardWordOf, type TodayReview } from '../../db/database'
import { CardDetailSheet } from '../../decks/card/CardDetailSheet'
import { IconButton } from '../../ui/controls/Button'
import { StateMessage } from '../../ui/controls/StateMessage'
import { VirtualList } from '../../ui/controls/VirtualList'
import { Sheet } from '../../ui/overlays/Sheet'
import { formatCount } from '../../utils/text/formatCount'
import { formatClockTime } from '../../utils/time/dateText'
import { ratingOf } from '../page/ratings'
import './todayReview.css'

/**
 * The virtual list takes this as the height of a row, so the row's styles have to agree with it.
 */
const TODAY_REVIEW_ROW_HEIGHT = 68
/** A longer list draws only the rows in view. */
const TODAY_REVIEW_VIRTUALIZE_THRESHOLD = 80

interface TodayReviewSheetProps {
  rows: TodayReview[]
  /**
   * Matters only while `rows` is empty; a list that is read again stays on screen meanwhile.
   */
  loading: boolean
  /** The rows have changed to a new day under the reader's eyes. */
  midnightNotice: boolean
  onDismissMidnightNotice: () => void
  /** Called when the sheet has gone. */
  onClose: () => void
}

/** The cards rated today, in the order in which they were first seen. */
export function TodayReviewSheet({
  rows,
  loading,
  midnightNotice,
  onDismissMidnightNotice,
  onClose,
}: TodayReviewSheetProps) {
  // Nothing here sets this back to true, so showing the sheet again takes a new mount.
  const [open, setOpen] = useState(true)
  const [openCard, setOpenCard] = useState<Card | null>(null)
  const close = () => setOpen(false)
  // Serves both the virtual and the plain list. The key is the card's id, so a card may occur only
  // once in `rows`.
  const row = (review: TodayReview, index: number) => (
    <TodayReviewRow key={review.card.id} row={review} index={index} onOpen={setOpenCard} />
  )

  // With 80 rows the list is still drawn whole; from 81 on it is virtual. The details are a
  // sibling of the sheet, so closing them leaves the list open.
  return (
    <>
      <Sheet
        open={open}
        onClose={close}
        onClosed={onClose}
        title="今日回顾"
        className="today-review"
        dragToClose
        badge={<span className="pill">{formatCount(rows.length)} 张</span>}
        subtitle="本牌组（含子牌组）· 今天"
        closeLabel="关闭"
      >
        {rows.length > TODAY_REVIEW_VIRTUALIZE_THRESHOLD ? (
          <VirtualList
            items={rows}
            itemHeight={TODAY_REVIEW_ROW_HEIGHT}
            keyExtractor={({ card }) => card.id}
            render={row}
            className="today-review-list"
          />
        ) : (
          rows.map(row)
        )}
        {rows.length === 0 &&
          (loading ? (
            <p className="today-review-loading">加载中…</p>
          ) : (
            <StateMessage
              icon="clock"
              title="今天还没有学习记录"
              text="学完一张卡，这里就会出现它的记录"
            />
          ))}
        {midnightNotice && (
          <p className="today-review-notice" role="status">
            <i className="dot" />
            已跨过零点，回顾已切换到新的一天
            <IconButton icon="close" size={16} label="关闭提示" onClick={onDismissMidnightNotice} />
          </p>
        )}
      </Sheet>
      <CardDetailSheet card={openCard} hideEdit onClose={() => setOpenCard(null)} />
    </>
  )
}

interface TodayReviewRowProps {
  row: TodayReview
  /** From 0. */
  index: number
  onOpen: (card: Card) => void
}

function TodayReviewRow({ row, index, onOpen }: TodayReviewRowProps) {
  const { card, count, firstAt, lastEase } = row
  // An empty word gets the placeholder too, so neither the row nor its label is left blank.
  const word = cardWordOf(card) || '（无标题）'
  const rating = ratingOf(lastEase)
  // The `aria-label` replaces the button's content for screen readers, so it has to repeat the
  // word, the count and the last rating.
  return (
    <button
      type="button"
      className="today-review-row"
      data-today-review-row=""
      aria-label={`${word}，复习 ${count} 次，最近一次${rating.label}`}
      onClick={() => onOpen(card)}
    >
      <span className="today-review-place">{index + 1}</span>
      <span className="today-review-word one-line" lang="en">
        {word}
      </span>
      <time>{formatClockTime(firstAt)}</time>
      <small>复习 {count} 次</small>
      <small className="today-review-last">
        最近一次
        <b style={{ '--tone': rating.colour } as CSSProperties}>{rating.label}</b>
      </small>
    </button>
  )
}
