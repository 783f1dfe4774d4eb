/*
 * Shows either the table of contents or the bookmark list of a book, one at a time, according to
 * `tab`. The parent holds the tab: `TocTabSwitch` only reports a choice, and `TocDrawer` renders
 * what it is given. `TocRows` calls itself for nested entries and marks the row of the current
 * chapter with `data-current`, which `useListScroll` looks up in the DOM to centre and track it.
 * Choosing a row or a bookmark first goes to the place and then closes the drawer.
 */
import { type CSSProperties, Fragment, useRef } from 'react'
import type { TocEntry } from '../../../../engine/src/protocol'
import { percentOf } from '../../../ui/controls/Progress'
import { SegmentedControl } from '../../../ui/controls/SegmentedControl'
import { Icon } from '../../../ui/icons/Icon'
import type { Bookmarks } from '../../marks/useBookmarks'
import { BookmarkList } from './BookmarkList'
import { useListScroll } from './useListScroll'
import './tocDrawer.css'

/**
 * `as const` keeps the literal values, from which `TocTab` is derived, so a tab added here widens
 * the type as well.
 */
const TOC_TABS = [
  { value: 'toc', label: '目录' },
  { value: 'bookmarks', label: '书签' },
] as const

export type TocTab = (typeof TOC_TABS)[number]['value']

interface TocDrawerProps {
  tab: TocTab
  toc: TocEntry[]
  /** Empty when there is no current chapter. */
  currentChapterHref: string
  bookmarks: Bookmarks
  onNavigate: (href: string) => void
  onClose: () => void
}

export function TocTabSwitch(props: { value: TocTab; onChange: (tab: TocTab) => void }) {
  return (
    <div className="toc-tabs">
      <SegmentedControl label="目录或书签" choices={TOC_TABS} {...props} />
    </div>
  )
}

/** The book's contents or its bookmarks, opened at the place being read. */
export function TocDrawer({ tab, currentChapterHref, bookmarks, ...props }: TocDrawerProps) {
  const listRef = useRef<HTMLDivElement>(null)
  // The hook queries the DOM below `listRef`, so the ref has to enclose whichever list is shown.
  // The button that jumps to the other end exists only while `overflows` is true.
  const { overflows, atEnd, currentRow, scrollToOtherEnd } = useListScroll(listRef)
  return (
    <div className="toc" data-current-row={tab === 'toc' ? currentRow : 'none'}>
      <div ref={listRef} className="toc-list">
        {tab === 'toc' ? (
          <TocRows
            entries={props.toc}
            currentHref={currentChapterHref}
            onChoose={(href) => {
              props.onNavigate(href)
              props.onClose()
            }}
          />
        ) : (
          <BookmarkList
            {...bookmarks}
            currentChapterHref={currentChapterHref}
            onJump={(bookmark) => {
              bookmarks.jump(bookmark)
              props.onClose()
            }}
            onRemove={bookmarks.remove}
          />
        )}
      </div>
      {overflows && (
        <button type="button" className="toc-to-end" onClick={scrollToOtherEnd}>
          <Icon name={atEnd ? 'chevron-up' : 'chevron-down'} size={16} />
          {atEnd ? '去顶部' : '去底部'}
        </button>
      )}
    </div>
  )
}

interface TocRowsProps {
  entries: TocEntry[]
  currentHref: string
  onChoose: (href: string) => void
  depth?: number
}

function TocRows({ entries, depth = 0, ...shared }: TocRowsProps) {
  // Position serves as the key, because headings may have an empty href and several entries may
  // share one.
  return entries.map((entry, index) => {
    const { label, href, subitems } = entry
    // A heading with href '' above a chapter 'c1' opens 'c1' and shows its percentage. With no
    // link anywhere below it there is no target, and the row is disabled.
    const target = firstLinked(entry)
    // Both sides can be empty, for a heading without a link and for a missing current chapter.
    // Without the first test those two would match and light the heading.
    const isCurrent = href !== '' && href === shared.currentHref
    return (
      <Fragment key={index}>
        <button
          type="button"
          className="toc-row"
          style={{ '--depth': depth } as CSSProperties}
          data-current={isCurrent ? '' : undefined}
          aria-current={isCurrent}
          disabled={!target}
          onClick={() => target && shared.onChoose(target.href)}
        >
          <span className="one-line" lang="en">
            {label}
          </span>
          {target?.startPercentage != null && (
            <small className="num">{percentOf(target.startPercentage)}%</small>
          )}
        </button>
        {subitems && <TocRows {...shared} entries={subitems} depth={depth + 1} />}
      </Fragment>
    )
  })
}

/** A heading without a link of its own leads to the first entry below it. */
function firstLinked(entry: TocEntry): TocEntry | undefined {
  // An empty href is falsy, so the search goes on below. It runs depth first, in reading order.
  if (entry.href) return entry
  for (const subitem of entry.subitems ?? []) {
    const linked = firstLinked(subitem)
    if (linked) return linked
  }
  return undefined
}
