/*
 * Shows the books that belong to the chosen reading filter in a grid, and a message when there are
 * none. On the 'all' tab the tile of today's short comes first, as one more cell of the same grid.
 * Opening and deleting are passed up to the parent, while the detail page is reached from here.
 */
import { type RefObject, useMemo } from 'react'
import { TodayShortTile } from '../../ai/shorts/screens/ShelfShorts'
import type { ShelfBook } from '../../db/database'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { StateMessage } from '../../ui/controls/StateMessage'
import { BookCoverTile } from './BookCoverTile'
import { BookGrid } from './BookGrid'
import { booksOfTab, type ProgressMap, type ReadingFilter } from './shelfOrder'

interface ShelfBooksProps {
  books: ShelfBook[]
  progressMap: ProgressMap
  filter: ReadingFilter
  activatingBookId: number | undefined
  scrollRef: RefObject<HTMLElement | null>
  onOpen: (bookId: number) => void
  onDelete: (book: ShelfBook) => void
}

/**
 * Has one entry for each reading filter, since the filter is used as the key.
 */
const EMPTY_TEXTS = {
  all: { title: '书架还是空的', text: ['点右上角的「+」导入书籍，', '或到「发现」挑一本'] },
  reading: { title: '还没有在读的书', text: '打开一本书就会出现在这里' },
  finished: { title: '还没有读完的书', text: '读完的书会自动出现在这里' },
}

/** The books of one tab of the shelf. */
export function ShelfBooks({
  books,
  progressMap,
  filter,
  activatingBookId,
  scrollRef,
  onOpen,
  onDelete,
}: ShelfBooksProps) {
  const shown = useMemo(() => booksOfTab(books, progressMap, filter), [books, progressMap, filter])

  const renderBook = (book: ShelfBook) => (
    <BookCoverTile
      key={book.id}
      book={book}
      isActivating={book.id === activatingBookId}
      onClick={() => onOpen(book.id)}
      onDetail={() => navigateTo(ROUTES.bookDetail(book.id))}
      onDelete={() => onDelete(book)}
    />
  )
  // The short shifts the books by one cell. With 5 books the count is 6: cell 0 is the short and
  // cell 3 shows `shown[2]`. On the other tabs nothing is shifted.
  const leading = filter === 'all' ? [<TodayShortTile key="short" showTodayBadge={false} />] : []
  // The message depends on the books alone, so an empty 'all' tab shows both the short and the
  // message.
  return (
    <>
      <BookGrid
        count={leading.length + shown.length}
        scrollRef={scrollRef}
        renderCell={(index) => leading[index] ?? renderBook(shown[index - leading.length]!)}
      />
      {shown.length === 0 && <StateMessage {...EMPTY_TEXTS[filter]} />}
    </>
  )
}
