/*
 * Shows the contents of the changelog as buttons grouped by year, with the row of the card being
 * read scrolled to the middle. Grouping keeps the index each entry has in the whole list, and that
 * index marks the active row and goes back through onSelect. Closing the sheet after a choice is
 * left to the owner, which holds the open flag.
 */
import { Sheet } from '../../ui/overlays/Sheet'
import { VersionLine } from './ChangelogEntryCard'
import { type ChangelogEntry, groupChangelogByYear, isCurrentBuildEntry } from './changelog'

interface ChangelogTocSheetProps {
  open: boolean
  entries: ChangelogEntry[]
  activeIdx: number
  currentBuild: number | null
  currentChannel: string | null
  onSelect: (index: number) => void
  onClose: () => void
}

/** All versions by year, opened at the one being read. */
export function ChangelogTocSheet(props: ChangelogTocSheetProps) {
  const { open, entries, activeIdx, currentBuild, currentChannel, onSelect, onClose } = props
  return (
    <Sheet
      open={open}
      title="版本目录"
      subtitle={`共 ${entries.length} 个版本`}
      closeLabel="关闭版本目录"
      className="changelog-toc"
      onClose={onClose}
    >
      <div ref={centreActiveRow}>
        {groupChangelogByYear(entries).map(({ year, items }) => (
          <section key={year}>
            <h3>{year}</h3>
            {items.map(({ entry, index }) => (
              <button
                key={index}
                type="button"
                className="changelog-version"
                aria-current={index === activeIdx || undefined}
                onClick={() => onSelect(index)}
              >
                <VersionLine
                  entry={entry}
                  latestBadge={index === 0 && '最新'}
                  currentBadge={isCurrentBuildEntry(entry, currentBuild, currentChannel) && '当前'}
                />
              </button>
            ))}
          </section>
        ))}
      </div>
    </Sheet>
  )
}

/**
 * Used directly as a ref. Being a module function it keeps its identity, so React calls it when
 * the content is attached or detached and not on re-renders, which would undo the reader's own
 * scrolling.
 */
function centreActiveRow(content: HTMLElement | null): void {
  const list = content?.parentElement
  // Rows that are not active get undefined and so lack the attribute. With false, React would
  // write aria-current="false" and this selector would match the first row.
  const row = content?.querySelector<HTMLElement>('[aria-current]')
  if (!list || !row) return
  // Both offsets must be measured from the same positioned ancestor. With a row at 700, a list at
  // 100, a list height of 400 and a row height of 40, scrollTop becomes 700 - 100 - 180 = 420. The
  // browser clamps results outside the scroll range.
  list.scrollTop = row.offsetTop - list.offsetTop - (list.clientHeight - row.offsetHeight) / 2
}
