/*
 * Shows the whole reading archive of one book in a sheet: the rhythm of recent days, the totals,
 * the vocabulary figures and a closing line of facts about the book. Everything is derived from
 * the props on each render, and no state is kept here. Totals and activity counts are both brought
 * into the Quantity form, so a single row component can print them.
 */
import type { Book, BookArchive } from '../../../db/database'
import { Sheet } from '../../../ui/overlays/Sheet'
import { factLine } from '../../../utils/text/factLine'
import { formatCount } from '../../../utils/text/formatCount'
import { durationParts, type Quantity, relativeDayLabel } from './archiveTexts'
import { BOOK_ACTIVITY_LEGEND, hasActivity } from './bookActivity'
import './readingArchiveSheet.css'

/**
 * Unlike the card, the sheet needs a loaded archive, so it can be rendered only once there is one.
 */
interface ReadingArchiveSheetProps {
  open: boolean
  archive: BookArchive
  book: Pick<Book, 'title' | 'author'>
  /**
   * Finished text, printed unchanged at the foot.
   */
  metaLine: string
  onClose: () => void
}

/**
 * Indexed by weekday number with Sunday as 0, so the order of the characters matters: weekday 3
 * gives 三.
 */
const WEEKDAY_SHORT_LABELS = '日一二三四五六'

export function ReadingArchiveSheet({
  open,
  archive,
  book,
  metaLine,
  onClose,
}: ReadingArchiveSheetProps) {
  // Decides three things together: without a day of reading there is no rhythm, no "last read"
  // label and no totals, only a hint on how they come about.
  const wasRead = archive.dayCount > 0
  const header = (
    <>
      <h2 className="sheet-title">阅读档案</h2>
      <p className="archive-book t-small muted one-line" lang="en">
        {factLine(book.title, book.author)}
      </p>
    </>
  )
  return (
    <Sheet
      open={open}
      title="阅读档案"
      header={header}
      className="archive-sheet num"
      onClose={onClose}
    >
      {wasRead && <ReadingRhythm archive={archive} />}
      <section>
        <h3 className="book-line t-small muted">
          阅读
          {wasRead && <span>{relativeDayLabel(archive.lastReadAt, Date.now())}</span>}
        </h3>
        {wasRead ? (
          <>
            <ArchiveStatRow label="累计阅读" parts={durationParts(archive.totalMs)} />
            <ArchiveStatRow label="阅读天数" parts={[{ value: archive.dayCount, unit: '天' }]} />
            <ArchiveStatRow label="平均每次" parts={durationParts(archive.avgSessionMs)} />
          </>
        ) : (
          <p className="t-sub sec">还没读过。打开这本书后，这里会累计时长和天数。</p>
        )}
      </section>
      <section className="archive-divided">
        <h3 className="t-small muted">词汇收获</h3>
        {hasActivity(archive) ? (
          BOOK_ACTIVITY_LEGEND.map(({ field, label, unit }) => (
            <ArchiveStatRow key={field} label={label} parts={[{ value: archive[field], unit }]} />
          ))
        ) : (
          <p className="t-sub sec">还没查过词。在书里长按选词试试。</p>
        )}
      </section>
      <p className="archive-divided t-note muted">{metaLine}</p>
    </Sheet>
  )
}

/**
 * The two arrays run in parallel: the same index means the same day in both. The heading counts
 * recentDays while the list walks recentWeekdays, so their lengths have to agree. Since the
 * weekday is also the key, no weekday may occur twice, which limits the span to seven days.
 */
function ReadingRhythm({ archive: { recentDays, recentWeekdays } }: { archive: BookArchive }) {
  return (
    <section>
      <h3 className="t-small muted">阅读节奏 · 最近 {recentDays.length} 天</h3>
      <ul className="archive-rhythm t-note muted">
        {recentWeekdays.map((weekday, at) => (
          <li key={weekday} data-read={recentDays[at] ? '' : undefined}>
            <i role="img" aria-label={recentDays[at] ? '读过' : '没读'} />
            {WEEKDAY_SHORT_LABELS[weekday]}
          </li>
        ))}
      </ul>
    </section>
  )
}

/**
 * One row may hold several quantities, as a duration of 65 minutes gives 1 时 and 5 分. Plain counts
 * are passed as a list of one. Units serve as keys and must differ within a row.
 */
function ArchiveStatRow({ label, parts }: { label: string; parts: Quantity[] }) {
  return (
    <p className="book-line archive-stat">
      {label}
      <span>
        {parts.map(({ isLess, value, unit }) => (
          <span key={unit}>
            {isLess && <small className="t-small muted">不到</small>}
            <b>{formatCount(value)}</b>
            <small className="t-small muted">{unit}</small>
          </span>
        ))}
      </span>
    </p>
  )
}
