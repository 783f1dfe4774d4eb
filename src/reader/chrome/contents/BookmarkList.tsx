/*
 * Lists bookmarks sorted by position and grouped by chapter, with a row for jumping to each and a
 * button for deleting it. It changes nothing itself: both actions go to the host, which also
 * supplies the sets of ids that mark rows as in view or damaged.
 */
import type { EpubBookmark } from '../../../db/database'
import { IconButton } from '../../../ui/controls/Button'
import { groupBookmarksByChapter, sortBookmarksByCfi } from '../../marks/bookmarks'
import type { Bookmarks } from '../../marks/useBookmarks'

interface BookmarkListProps extends Pick<Bookmarks, 'bookmarks' | 'inViewIds' | 'damagedIds'> {
  currentChapterHref: string
  onJump: (bookmark: EpubBookmark) => void
  onRemove: (bookmark: EpubBookmark) => void
}

/** The bookmarks in book order, under the headings of their chapters. */
export function BookmarkList({ bookmarks, inViewIds, damagedIds, ...props }: BookmarkListProps) {
  if (bookmarks.length === 0) {
    return (
      <p className="toc-empty">
        <b>还没有书签</b>
        点右上角的书签按钮标记当前这一页
      </p>
    )
  }
  // A group must hold at least one bookmark, since the id of its first one is the section's key.
  return groupBookmarksByChapter(sortBookmarksByCfi(bookmarks)).map(({ href, title, items }) => (
    <section key={items[0]!.id}>
      <h3
        className="toc-chapter one-line"
        lang={title ? 'en' : undefined}
        data-current-group={href === props.currentChapterHref ? '' : undefined}
      >
        {title || '未命名章节'}
      </h3>
      {items.map((bookmark) => {
        // A damaged bookmark cannot be jumped to, but its delete button keeps working.
        const isDamaged = damagedIds.has(bookmark.id)
        return (
          <div
            key={bookmark.id}
            className="toc-row toc-bookmark"
            data-current={inViewIds.has(bookmark.id) ? '' : undefined}
          >
            <button
              type="button"
              className="one-line num"
              disabled={isDamaged}
              onClick={() => props.onJump(bookmark)}
            >
              {isDamaged ? '位置已失效' : bookmarkPositionLabel(bookmark) || bookmark.chapterTitle}
            </button>
            <IconButton
              icon="trash"
              size={16}
              label="删除书签"
              onClick={() => props.onRemove(bookmark)}
            />
          </div>
        )
      })}
    </section>
  ))
}

/**
 * Page 31 of 120 gives (31 - 1) / 120, shown as 25.0% of the book. Without a page total the share
 * of the chapter is used, and the type check lets a share of 0 through as 0.0%. With neither, the
 * empty result makes the row show the chapter title.
 */
function bookmarkPositionLabel({ pageAtSave, chapterFraction }: EpubBookmark): string {
  const percent = (share: number) => `${(share * 100).toFixed(1)}%`
  // Pages count from 1, and a bookmark stands at the start of its page.
  if (pageAtSave?.total) return `全书 ${percent((pageAtSave.current - 1) / pageAtSave.total)}`
  return typeof chapterFraction === 'number' ? `本章 ${percent(chapterFraction)}` : ''
}
