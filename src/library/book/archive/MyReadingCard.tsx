/*
 * Draws the reading card of a book page: reading time on top, then the plan entry that is passed
 * in, then the counts of other activity. All figures come from one archive record, which
 * durationParts and formatCount turn into text. The months are left to ReadingTimeByMonth, and the
 * full archive opens through the callback.
 */
import { Fragment, type ReactNode } from 'react'
import type { BookArchive } from '../../../db/database'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/icons/Icon'
import { formatCount } from '../../../utils/text/formatCount'
import { durationParts } from './archiveTexts'
import { BOOK_ACTIVITY_LEGEND, hasActivity } from './bookActivity'
import { ReadingTimeByMonth } from './ReadingTimeByMonth'
import './myReadingCard.css'

interface MyReadingCardProps {
  /** Undefined while it loads. */
  archive: BookArchive | undefined
  /** The entry to the reading plan, for a book that can have one. */
  plan: ReactNode
  onOpenArchive: () => void
}

/**
 * The time block has three states: an ellipsis while archive is undefined, a "not read yet" line
 * when dayCount is 0, and the figures otherwise. The activity grid does not depend on dayCount, so
 * a book with lookups but no reading time still shows it.
 */
export function MyReadingCard({ archive, plan, onOpenArchive }: MyReadingCardProps) {
  return (
    <section className="card book-card my-reading">
      <div className="book-line">
        <h3>我的阅读</h3>
        <Button small variant="plain" className="my-reading-more" onClick={onOpenArchive}>
          阅读档案 ›
        </Button>
      </div>
      <h4 className="t-small muted">阅读时间</h4>
      {archive?.dayCount ? (
        <>
          <p className="t-sub sec">
            累计 <Duration ms={archive.totalMs} />· 读过 <b>{archive.dayCount}</b> 天 · 平均每次{' '}
            <Duration ms={archive.avgSessionMs} />
          </p>
          <ReadingTimeByMonth days={archive.dailyEntries} now={Date.now()} />
        </>
      ) : (
        <p className="t-sub sec">{archive ? '还没读过。' : '…'}</p>
      )}
      {plan && <div className="my-reading-section">{plan}</div>}
      {archive && hasActivity(archive) && <BookActivityGrid archive={archive} />}
    </section>
  )
}

/**
 * Prints the number in bold and the unit plain, so 3,900,000 ms reads 1 时 5 分. The unit can be the
 * key because hours and minutes occur once each. Every part ends in a space, which is why the text
 * after a Duration starts without one.
 */
function Duration({ ms }: { ms: number }) {
  return durationParts(ms).map(({ isLess, value, unit }) => (
    <Fragment key={unit}>
      {isLess && '不到 '}
      <b>{value}</b> {unit}{' '}
    </Fragment>
  ))
}

/**
 * Shown as soon as one figure is above zero, and then with all legend entries, zeros included.
 */
function BookActivityGrid({ archive }: { archive: BookArchive }) {
  return (
    <ul className="my-reading-section book-activity">
      {BOOK_ACTIVITY_LEGEND.map(({ field, label, icon, color }) => (
        <li key={field} title={label} style={{ color }}>
          <i>
            <Icon name={icon} size={16} />
          </i>
          <span className="sr-only">{label}</span>
          <b>{formatCount(archive[field])}</b>
        </li>
      ))}
    </ul>
  )
}
