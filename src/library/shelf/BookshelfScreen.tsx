/*
 * Lays out the bookshelf tab: header, banners, the card of the last read book, the filter tabs and
 * the books or short articles below them. The data comes from one hook and the import state from
 * two others, while this component holds the chosen tab, the book to be deleted and the last
 * result of recommending. Picked files go from the header to the import hook, which hands PDFs to
 * the PDF intake. Dialogs are shown only while the shelf is the current page.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useDailyArticleContext } from '../../ai/shorts/DailyArticleProvider'
import { ShortTiles } from '../../ai/shorts/screens/ShelfShorts'
import { type ShelfBook, trashBook } from '../../db/database'
import { useIdleTask } from '../../platform/prefetch/useIdleTask'
import { prefetchReadingStats } from '../../reader/stats/readingStats'
import { Banner } from '../../ui/controls/Banner'
import { Checkbox } from '../../ui/controls/Checkbox'
import { ScrollView } from '../../ui/controls/ScrollView'
import { FilterTabs } from '../../ui/controls/SegmentedControl'
import { ConfirmDialog, HARMLESS } from '../../ui/overlays/ConfirmDialog'
import { SkeletonGate } from '../../ui/skeletons/SkeletonGate'
import { BookshelfSkeleton } from '../../ui/skeletons/tabPages'
import { ContinueReadingCard } from './ContinueReadingCard'
import { ShelfBooks } from './ShelfBooks'
import { ShelfHeader } from './ShelfHeader'
import { ShelfPdfImports } from './ShelfPdfImports'
import { findRecentBook } from './shelfOrder'
import { useBookshelf } from './useBookshelf'
import { usePdfIntake } from './usePdfIntake'
import { useShelfImport } from './useShelfImport'
import './bookshelfScreen.css'

const BOOKSHELF_TABS = [
  { value: 'all', label: '全部' },
  { value: 'reading', label: '在读' },
  { value: 'finished', label: '已读完' },
  { value: 'articles', label: '短文' },
] as const

/**
 * Derived from the tabs above, so a new tab widens this type by itself. Once 'articles' is ruled
 * out, the remaining values have to be ones that `ShelfBooks` accepts as its filter.
 */
type ShelfTab = (typeof BOOKSHELF_TABS)[number]['value']

export function BookshelfScreen() {
  const { data, isCurrent, activatingBookId, openBook } = useBookshelf()
  // Comes before the general import, which needs its `importPdf`.
  const pdfIntake = usePdfIntake(isCurrent)
  const intake = useShelfImport(pdfIntake.importPdf)
  const [tab, setTab] = useState<ShelfTab>('all')
  // Setting a book opens the question about it, and undefined closes it. The value survives a
  // change of page, so an unanswered question is there again on return.
  const [bookToDelete, setBookToDelete] = useState<ShelfBook>()
  const [recommendResult, setRecommendResult] = useState<string>()
  // The scrolling element belongs to `ScrollView`, but the grid of books needs it to work out
  // which rows are near the viewport.
  const scrollRef = useRef<HTMLElement>(null)
  const { importTrashCollision: collision } = intake

  useShortRetryOnReturn(isCurrent)
  // The statistics are prefetched only when the shelf is in front and its own data has arrived, so
  // they do not compete with the first load.
  useIdleTask({
    enabled: isCurrent && data !== undefined,
    delayMs: 2500,
    run: () => prefetchReadingStats('week', 0),
  })

  // The header gets no reading time while the data is loading or the shelf has no books. A shelf
  // with books and no reading today passes 0, which the header words differently from undefined.
  return (
    <div className="page">
      <ShelfHeader
        todayReadingMs={data?.books.length ? data.todayReadingMs : undefined}
        isImporting={intake.isImporting}
        onRecommended={setRecommendResult}
        onPick={intake.importBookFile}
      />
      <ScrollView
        wrapperTag="main"
        wrapperRef={scrollRef}
        className="page-body above-tabs shelf-body"
        contentClassName="column-wide"
      >
        <div className="shelf-banners">
          <ShelfPdfImports
            isCurrent={isCurrent}
            intake={pdfIntake}
            onError={intake.setImportError}
          />
          {recommendResult && (
            <button
              type="button"
              className="banner shelf-result"
              aria-live="polite"
              onClick={() => setRecommendResult(undefined)}
            >
              {recommendResult}
            </button>
          )}
          {intake.importError && <Banner tone="error">{intake.importError}</Banner>}
          <p className="sr-only" role="status">
            {intake.importStatus}
          </p>
          {intake.importNotice && <Banner tone="ok">{intake.importNotice}</Banner>}
        </div>
        <SkeletonGate ready={data !== undefined} skeleton={<BookshelfSkeleton />}>
          {data && (
            <div className="shelf-layout">
              <ContinueReadingCard
                recent={findRecentBook(data.books, data.progressMap)}
                isActivating={activatingBookId !== undefined}
                onOpen={openBook}
              />
              <div>
                <FilterTabs
                  label="按阅读状态筛选"
                  choices={BOOKSHELF_TABS}
                  value={tab}
                  onChange={setTab}
                />
                {tab === 'articles' ? (
                  <div className="book-grid">
                    <ShortTiles />
                  </div>
                ) : (
                  <ShelfBooks
                    books={data.books}
                    progressMap={data.progressMap}
                    filter={tab}
                    activatingBookId={activatingBookId}
                    scrollRef={scrollRef}
                    onOpen={openBook}
                    onDelete={setBookToDelete}
                  />
                )}
              </div>
            </div>
          )}
        </SkeletonGate>
      </ScrollView>

      {isCurrent && bookToDelete && (
        <TrashBookDialog book={bookToDelete} onClose={() => setBookToDelete(undefined)} />
      )}
      {isCurrent && collision && (
        <ConfirmDialog
          {...HARMLESS}
          open
          title="已在回收站"
          message={`《${collision.book.title}》在回收站中，是否恢复到书架？`}
          confirmLabel="恢复"
          onConfirm={() => intake.handleConfirmTrashRestore(collision)}
          onCancel={intake.handleCancelTrashRestore}
        />
      )}
    </div>
  )
}

/**
 * Mounted for one question at a time, so the choice to delete the source file starts unticked for
 * each book and does not carry over from the last one.
 */
function TrashBookDialog({ book, onClose }: { book: ShelfBook; onClose: () => void }) {
  const [dropFile, setDropFile] = useState(false)

  // The dialog closes at once and does not wait for the database; a failure is written to the
  // console.
  function moveToTrash() {
    onClose()
    trashBook(book.id, { dropFile }).catch((error) => console.error('Failed to trash book:', error))
  }

  return (
    <ConfirmDialog
      open
      title="移入回收站"
      message={`将《${book.title}》移入回收站。笔记与阅读进度会保留，可在「设置 › 回收站」恢复。`}
      confirmLabel="移入回收站"
      onConfirm={moveToTrash}
      onCancel={onClose}
    >
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the checkbox is its control */}
      <label className="shelf-drop-file">
        <Checkbox checked={dropFile} onChange={() => setDropFile(!dropFile)} />
        <span>
          同时删除源文件
          <small>
            {dropFile
              ? '源文件删除后，恢复时需重新选择该 EPUB 文件'
              : '节省空间；之后恢复需重新选择该 EPUB 文件'}
          </small>
        </span>
      </label>
    </ConfirmDialog>
  )
}

/** While away, the user may have come by the words that today's short was lacking. */
function useShortRetryOnReturn(isCurrent: boolean): void {
  const { status, retry } = useDailyArticleContext()
  // An effect event sees the latest `status` and `retry` without making them dependencies. As
  // dependencies they would start a retry whenever the status came back to 'noWords', and an
  // attempt that ended there again would set off the next one.
  const onReturn = useEffectEvent(() => {
    if (status === 'noWords') retry()
  })
  // Runs when the shelf becomes current, and also on mount if it already is.
  useEffect(() => {
    if (isCurrent) onReturn()
  }, [isCurrent])
}
