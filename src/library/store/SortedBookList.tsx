/*
 * Lists the books of a category or a collection, with a bar above to change their order. Passing
 * `notes` is what makes it a collection: that adds the curated order, taller rows, a reason under
 * a book, and its own hint and empty message. The chosen sort is kept as state, the ordered array
 * is derived from it, and `VirtualList` draws the rows. Coverage that arrives later can add the
 * fit option and the band chips, but leaves the chosen sort alone.
 */
import { useMemo, useState } from 'react'
import { useLocation } from 'react-router-dom'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { Chip } from '../../ui/controls/Chip'
import { StateMessage } from '../../ui/controls/StateMessage'
import { VirtualList } from '../../ui/controls/VirtualList'
import { Icon } from '../../ui/icons/Icon'
import { OptionPickerSheet } from '../../ui/overlays/OptionPickerSheet'
import { factLine } from '../../utils/text/factLine'
import { formatCount } from '../../utils/text/formatCount'
import type { BookstoreCoverage } from '../../vocab/coverage/useBookstoreCoverage'
import type { CatalogBook } from '../catalog/catalogFiles'
import type { CurationWithBooks } from '../catalog/curations'
import { type BookstoreSort, sortByFit } from '../catalog/fitOrder'
import { BandChip } from './BandChip'
import { LazyCover } from './LazyCover'

/**
 * `sortByFit` doesn't take 'curation', so that value has to be dealt with before the call.
 */
type ListSort = BookstoreSort | 'curation'

interface SortedBookListProps {
  /**
   * For a collection these must already be in curated order, since that sort shows the array as it
   * is.
   */
  books: CatalogBook[]
  /** Only for a collection, which has an order of its own and a reason for each book. */
  notes?: CurationWithBooks['curation']['books']
  coverage: BookstoreCoverage
}

const LIST_ROW_HEIGHT = 88
/**
 * Applies to a whole collection, including books that have no reason to show.
 */
const LIST_ROW_HEIGHT_WITH_NOTE = 92

const BOOKSTORE_SORTS: { value: ListSort; label: string }[] = [
  { value: 'curation', label: '策展顺序' },
  { value: 'fit', label: '适配度' },
  { value: 'length', label: '篇幅' },
  { value: 'title', label: '书名' },
]

export function SortedBookList({ books, notes, coverage }: SortedBookListProps) {
  // An empty array still means a collection; a category is told by `notes` being undefined.
  const isCollection = notes !== undefined
  const { coverageById, sortKeyReady, baselineSize } = coverage
  const { pathname, search } = useLocation()
  // Fixed at the start, so that rows don't jump when the coverage arrives later.
  const [sort, setSort] = useState<ListSort>(
    isCollection ? 'curation' : sortKeyReady ? 'fit' : 'length',
  )
  const [choosing, setChoosing] = useState(false)
  // A category without coverage offers length and title; a collection with coverage offers all
  // four.
  const options = BOOKSTORE_SORTS.filter(
    ({ value }) => (value !== 'curation' || isCollection) && (value !== 'fit' || sortKeyReady),
  )
  // The curated order returns the very array that was passed in, so nothing may sort `sorted` in
  // place.
  const sorted = useMemo(
    () => (sort === 'curation' ? books : sortByFit(books, coverageById, sort)),
    [books, coverageById, sort],
  )
  // The query string goes along with the path, so `from` names this exact list.
  const open = ({ id }: CatalogBook) =>
    navigateTo(ROUTES.bookstoreDetail(id), { state: { from: pathname + search } })

  // The hint disappears for an empty collection but not for a category, whose undefined length
  // also differs from 0. The chip falls back to "排序" if the chosen sort is no longer among the
  // options. Keying the list by `sort` mounts a new one for each order, so no scroll state of the
  // old list is carried over.
  return (
    <>
      <div className="store-list-bar">
        <p className="t-small muted one-line">
          {notes?.length !== 0 && hintOf(sort, baselineSize, isCollection)}
        </p>
        <Chip aria-label="排序" aria-haspopup="dialog" onClick={() => setChoosing(true)}>
          {options.find(({ value }) => value === sort)?.label ?? '排序'}
          <Icon name="chevron-down" size={16} />
        </Chip>
      </div>
      {books.length === 0 ? (
        <StateMessage
          title={isCollection ? '这个集合暂时没有可读的书' : '这个分类暂无书目'}
          text="换一个入口看看"
        />
      ) : (
        <VirtualList
          key={sort}
          className="store-list-rows"
          items={sorted}
          itemHeight={isCollection ? LIST_ROW_HEIGHT_WITH_NOTE : LIST_ROW_HEIGHT}
          keyExtractor={({ id }) => id}
          render={(book) => (
            <CatalogListRow
              book={book}
              coverage={coverageById.get(book.id)}
              note={notes?.find(({ id }) => id === book.id)?.reason}
              onOpen={open}
            />
          )}
        />
      )}
      <OptionPickerSheet
        open={choosing}
        title="排序"
        options={options}
        value={sort}
        onSelect={(chosen) => {
          setSort(chosen)
          setChoosing(false)
        }}
        onClose={() => setChoosing(false)}
      />
    </>
  )
}

interface CatalogListRowProps {
  book: CatalogBook
  coverage: number | undefined
  /**
   * Undefined in a category, and in a collection for a book that no note names; the row then has
   * one line less.
   */
  note: string | undefined
  onOpen: (book: CatalogBook) => void
}

function CatalogListRow({ book, coverage, note, onOpen }: CatalogListRowProps) {
  return (
    <button type="button" className="store-row" onClick={() => onOpen(book)}>
      <LazyCover book={book} small />
      <span className="row-main">
        <b lang="en">{book.title}</b>
        <small className="one-line muted">{factLine(book.author, book.form)}</small>
        {note && <small className="one-line sec">{note}</small>}
      </span>
      <BandChip coverage={coverage} />
    </button>
  )
}

/**
 * A collection's hint is the same for each sort, since it speaks of the bands and not of the
 * order. In a category, sorting by title needs no hint.
 */
function hintOf(sort: ListSort, baselineSize: number | null, isCollection: boolean): string {
  // 3120.6 is told as 3121. Null or 0 stays falsy, which the lines below test for.
  const size = baselineSize && formatCount(Math.round(baselineSize))
  if (isCollection) return size ? `按你的 ${size} 词标好档位` : ''
  if (sort === 'title') return ''
  return sort === 'fit' && size ? `适合你的排前面 · 按你的 ${size} 词` : '按篇幅从短到长'
}
