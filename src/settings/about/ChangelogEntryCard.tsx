/*
 * Draws one release of the changelog: a heading with version, badges and date, then its notes
 * sorted under section headings. Notes are grouped first, sections without notes are skipped, and
 * notes of no known section follow at the end without a heading. The heading is a component of its
 * own because the contents sheet shows the same line in its rows.
 */
import type { Ref } from 'react'
import { pageText, pageTextMapEntry } from '../../platform/pageTexts/pageText'
import { usePageTexts } from '../../platform/pageTexts/pageTextStore'
import {
  CHANGELOG_SECTIONS,
  type ChangelogEntry,
  type ChangelogNote,
  formatChangelogDate,
  groupChangelogNotes,
} from './changelog'

interface ChangelogEntryCardProps {
  entry: ChangelogEntry
  isLatest: boolean
  isCurrent: boolean
  /**
   * Gives the page the article element, whose position it measures to find the card being read and
   * to scroll to a chosen one.
   */
  cardRef: Ref<HTMLElement>
}

export function ChangelogEntryCard({
  entry,
  isLatest,
  isCurrent,
  cardRef,
}: ChangelogEntryCardProps) {
  const texts = usePageTexts()
  // The groups hold an array for every section key, empty ones included, so the length tests below
  // need no check for a missing key.
  const notes = groupChangelogNotes(entry.notes)
  return (
    <article ref={cardRef} className="group card changelog-entry">
      <h2 className="changelog-version">
        <VersionLine
          entry={entry}
          latestBadge={isLatest && pageText(texts, 'changelog', 'latestBadge', '最新')}
          currentBadge={isCurrent && pageText(texts, 'changelog', 'currentBadge', '当前')}
        />
      </h2>
      {CHANGELOG_SECTIONS.filter(({ key }) => notes[key].length > 0).map(
        ({ key, glyph, label }) => (
          <section key={key}>
            <h3>
              <span aria-hidden="true">{glyph}</span>{' '}
              {pageTextMapEntry(texts, 'changelog', 'groupLabels', key, label)}
            </h3>
            <NoteList notes={notes[key]} className="sec" />
          </section>
        ),
      )}
      {notes.plain.length > 0 && <NoteList notes={notes.plain} className="t-small muted" />}
    </article>
  )
}

interface VersionLineProps {
  entry: ChangelogEntry
  /**
   * The caller passes the finished wording or false. The form `isLatest && text` yields false when
   * the badge does not apply, and React renders nothing for it.
   */
  latestBadge: string | false
  currentBadge: string | false
}

/** Version, badges and date, as a card's heading and as a row of the contents. */
export function VersionLine({ entry, latestBadge, currentBadge }: VersionLineProps) {
  return (
    <>
      <b>v{entry.versionName}</b>
      {latestBadge && <span className="badge badge-new">{latestBadge}</span>}
      {currentBadge && <span className="badge badge-ok">{currentBadge}</span>}
      <small>{formatChangelogDate(entry.publishedAt)}</small>
    </>
  )
}

/**
 * Notes carry no id and two may have the same text, so the position serves as key. That suits rows
 * that hold no state.
 */
function NoteList({ notes, className }: { notes: ChangelogNote[]; className: string }) {
  return (
    <ul className={className}>
      {notes.map(({ text }, index) => (
        <li key={index}>{text}</li>
      ))}
    </ul>
  )
}
