import type { CSSProperties } from 'react'
import { Cover } from '../../ui/Cover'
import { deckCoverHue } from '../../utils/coverHue'
import { formatCount } from '../../utils/text/formatCount'
import type { CoverageBandId } from '../../vocab/coverage/coverageBands'
import { sharedCoverUrl } from './sharedBooksApi'
import type { LeaderboardEntry, SharedBook } from './sharedBookTypes'
import type { SharedBookEntry, SharedBookGroup } from './sharedGroups'

export function SharedBookSection({
  group: { band, label, hint, books },
  onOpen,
}: {
  group: SharedBookGroup
  onOpen: (entry: SharedBookEntry) => void
}) {
  // The band is null for books whose difficulty is unknown; React then leaves the data attribute
  // out, so no style for a particular band applies.
  return (
    <section aria-label={label}>
      <h2 className="shared-group-head shared-tone" data-band={band}>
        <i className="dot" />
        <b>{label}</b>
        {hint}
        <span className="num">{formatCount(books.length)} 本</span>
      </h2>
      <div className="inset-grouped">
        {books.map((entry) => (
          <SharedBookRow key={entry.book.id} entry={entry} onOpen={() => onOpen(entry)} />
        ))}
      </div>
    </section>
  )
}

function SharedBookRow({
  entry: { book, band },
  onOpen,
}: {
  entry: SharedBookEntry
  onOpen: () => void
}) {
  return (
    <button type="button" className="row" onClick={onOpen}>
      <SharedBookLabel book={book} />
      <span className="shared-row-end num">
        {band && <SharedBandBadge band={band} />}
        {formatCount(book.recommendCount)} 人荐
      </span>
    </button>
  )
}

/** Cover, title and author, for a row of flex items. */
export function SharedBookLabel({ book: { title, author, coverUrl } }: { book: SharedBook }) {
  // An empty cover path goes to the initial instead of an image without a source. Both branches
  // carry the class shared-cover, so styles can treat them alike.
  return (
    <>
      {coverUrl ? (
        <Cover
          title={title}
          src={sharedCoverUrl(coverUrl)}
          small
          loading="lazy"
          className="shared-cover"
        />
      ) : (
        <Initial name={title} className="cover shared-cover" />
      )}
      <span className="row-main shared-names">
        <b className="one-line" lang="en">
          {title}
        </b>
        <small className="one-line">{author || '未知作者'}</small>
      </span>
    </>
  )
}

/**
 * The band id is both the visible text and the value that the styles select by, so renaming a band
 * affects both.
 */
export function SharedBandBadge({ band }: { band: CoverageBandId }) {
  return (
    <span className="pill shared-tone" data-band={band}>
      {band}
    </span>
  )
}

export function SharedLeaderboard({ items }: { items: LeaderboardEntry[] }) {
  // Without this an empty leaderboard would leave its heading standing alone.
  if (items.length === 0) return null
  // The place serves as key because entries have no id and two readers may have the same nickname.
  // For other readers aria-current becomes undefined, which omits the attribute; a plain false
  // would be written out as text.
  return (
    <section aria-label="本周荐书榜">
      <h2 className="shared-group-head">本周荐书榜</h2>
      <ol className="shared-leaders">
        {items.map(({ nickname, count, isMe }, place) => (
          <li key={place} aria-current={isMe || undefined}>
            <Initial name={nickname} className="shared-avatar" />
            <span className="one-line">{nickname}</span>
            <small className="num muted">荐 {formatCount(count)} 本</small>
          </li>
        ))}
      </ol>
    </section>
  )
}

function Initial({ name, className }: { name: string; className: string }) {
  // Destructuring a string goes by code points, so a leading emoji stays whole where name[0] would
  // cut it in half. An empty name gives the question mark.
  const [first = '?'] = name
  // The cast is needed because CSSProperties has no custom properties such as --hue.
  const style = { '--hue': deckCoverHue(name) } as CSSProperties
  // Hidden from screen readers, as the full name stands right beside it as text.
  return (
    <span className={`${className} shared-initial`} style={style} aria-hidden="true">
      {first.toUpperCase()}
    </span>
  )
}
