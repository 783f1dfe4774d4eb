/*
 * Shows the page of one book, from loading and analysis to the action at the bottom. The cached
 * live value supplies book and progress, useBookReport turns them into a report, and these
 * together choose between skeleton, missing book, error, analysis in progress and the full body.
 * The menu and its dialogs depend on the same data, so they come and go as the book changes.
 * Scrolling drives a CSS variable that fades between the large header and the collapsed bar.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { useParams } from 'react-router-dom'
import { type Book, bookFormatOf, isRetired, isTrashed } from '../../db/database'
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { useCachedLiveValue } from '../../platform/prefetch/useCachedLiveValue'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { Button } from '../../ui/controls/Button'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { Spinner } from '../../ui/controls/Progress'
import { StateMessage } from '../../ui/controls/StateMessage'
import { type MenuItem, MoreMenuButton } from '../../ui/overlays/MoreMenuButton'
import { useToast } from '../../ui/overlays/useToast'
import { BookDetailSkeleton } from '../../ui/skeletons/books'
import { SkeletonGate } from '../../ui/skeletons/SkeletonGate'
import { clamp } from '../../utils/clamp'
import { formatCount } from '../../utils/text/formatCount'
import { RecommendBookDialog } from '../sharedList/RecommendBookDialog'
import { isAnalysisComplete } from '../sharedList/recommendable'
import { readUploadedBooks } from '../sharedList/uploadedBooks'
import { RESTORE_FAILURE_TEXTS, restoreTrashedBook } from '../trash/restoreTrashedBook'
import { BookDetailBody } from './BookDetailBody'
import { bookDetailCache } from './bookDetailCache'
import { CollapsedDetailBar } from './report/BookDetailHeader'
import { TxtResplitDialog } from './TxtResplitDialog'
import { useBookReport } from './useBookReport'
import './bookDetailScreen.css'

export function BookDetailScreen() {
  // A missing id or one that is no number becomes 0.
  const bookId = Number(useParams().bookId) || 0
  // The key gives each book a fresh page, so an open dialog or the settled flag doesn't carry over
  // to another book.
  return <BookPage key={bookId} bookId={bookId} />
}

function BookPage({ bookId }: { bookId: number }) {
  const data = useCachedLiveValue(bookDetailCache, bookId)
  const { book, progress } = data ?? {}
  // Null means that nothing has loaded yet; data without a book means that there is none with this
  // id.
  const isMissing = data !== null && !book
  const report = useBookReport(data ?? {})
  const settled = report.ready || report.error !== undefined || isMissing
  // Stays true once set. When a retry or a new analysis makes the report unready again, the page
  // shows the analysing panel and not the skeleton.
  const [hasSettled, setHasSettled] = useState(settled)
  // Set during rendering, so React renders again with the new value before it goes on to the
  // children. The second condition keeps this from looping.
  if (settled && !hasSettled) setHasSettled(true)

  const [dialog, setDialog] = useState<'resplit' | 'recommend'>()
  const { stageRef, scrollRef } = useHeaderCollapse(report.ready)
  const { goBack } = useBackTarget()
  const toast = useToast()
  const notify = (message: string) => toast.show(message, { anchor: 'below-header' })

  const isOnShelf = book !== undefined && !isTrashed(book) && !book.fileDropped
  const isTxt = isOnShelf && bookFormatOf(book) === 'txt'
  const menuItems: MenuItem[] = []
  // Undefined unless the analysis is complete and the book is on the shelf. That hides the menu
  // item and also takes down an open recommend dialog.
  const analysis = isOnShelf && isAnalysisComplete(report.analysis) ? report.analysis : undefined
  // The entry of this book, if it has been recommended before. Its sharedId goes to the dialog,
  // and its presence changes label and icon.
  const uploaded = useLiveStoreQuery(readUploadedBooks, [], undefined)?.get(bookId)
  if (analysis) {
    const label = uploaded ? '已推荐到众荐书目' : '推荐到众荐书目'
    menuItems.push({
      icon: uploaded ? 'check' : 'share',
      label,
      onClick: () => setDialog('recommend'),
    })
  }
  if (isTxt) {
    menuItems.push({ icon: 'refresh', label: '重新解析目录', onClick: () => setDialog('resplit') })
  }

  // The order of the cases matters: a missing book comes first, and an error wins over a ready
  // report. The analysing panel waits for hasSettled, as the skeleton stands for the first load.
  return (
    <div className="page">
      <SubPageHeader title="书籍详情" onBack={goBack}>
        {menuItems.length > 0 && <MoreMenuButton items={menuItems} />}
      </SubPageHeader>
      <SkeletonGate
        route
        ready={hasSettled}
        skeleton={<BookDetailSkeleton />}
        className="book-page-stage"
      >
        <div ref={stageRef} className="book-page-stage">
          <main ref={scrollRef} className="page-body book-page-body">
            {isMissing ? (
              <StateMessage icon="book" title="书籍不存在">
                <Button small onClick={goBack}>
                  返回
                </Button>
              </StateMessage>
            ) : report.error ? (
              <AnalysisErrorPanel message={report.error} onRetry={report.retry} />
            ) : book && report.ready ? (
              <BookDetailBody book={book} progress={progress} report={report} />
            ) : (
              hasSettled && <AnalysingPanel />
            )}
          </main>
          {book && report.ready && (
            <CollapsedDetailBar book={book} percentage={progress?.percentage ?? 0} />
          )}
        </div>
        {book && hasSettled && (
          <MainAction book={book} isBegun={Boolean(progress?.percentage)} notify={notify} />
        )}
      </SkeletonGate>

      {dialog === 'recommend' && book && analysis && (
        <RecommendBookDialog
          book={book}
          analysis={analysis}
          sharedId={uploaded?.sharedId}
          onClose={() => setDialog(undefined)}
          onDone={(message) => {
            setDialog(undefined)
            notify(message)
          }}
        />
      )}
      {isTxt && (
        <TxtResplitDialog
          open={dialog === 'resplit'}
          book={book}
          onClose={() => setDialog(undefined)}
          onSaved={(count) => {
            setDialog(undefined)
            // The count is 0 when the preview failed but the style was saved all the same, so the
            // message then names no number of chapters.
            notify(
              count > 0
                ? `目录已重新解析：共 ${formatCount(count)} 章，打开书生效`
                : '已保存，打开书生效',
            )
          }}
        />
      )}
    </div>
  )
}

function AnalysisErrorPanel({ message, onRetry }: { message: string; onRetry: () => void }) {
  return (
    <StateMessage kind="error" title="分析失败" text={message}>
      <Button small onClick={onRetry}>
        重试
      </Button>
    </StateMessage>
  )
}

function AnalysingPanel() {
  return (
    <div className="state">
      <Spinner />
      <h2>正在分析书籍词汇…</h2>
      <p>首次分析需要几秒钟</p>
    </div>
  )
}

interface MainActionProps {
  book: Book
  isBegun: boolean
  notify: (message: string) => void
}

function MainAction({ book, isBegun, notify }: MainActionProps) {
  // The reader is told where it was opened from, namely this page.
  const read = () =>
    navigateTo(ROUTES.epubReader(book.id), { state: { from: ROUTES.bookDetail(book.id) } })
  const restore = async () => {
    // Success has no text in the table, so only a failure is announced.
    const failure = RESTORE_FAILURE_TEXTS[await restoreTrashedBook(book)]
    if (failure) notify(failure)
  }
  const readLabel = isBegun ? '继续阅读' : '开始阅读'
  // An article has no file that the user could choose.
  if (isRetired(book) && book.source) return null
  // Both a trashed book and one whose file was cleared get the restore action in place of reading.
  const isAway = isTrashed(book) || isRetired(book)
  return (
    <div className="dock">
      <Button block variant="primary" onClick={isAway ? restore : read}>
        {isAway ? '恢复到书架' : readLabel}
      </Button>
    </div>
  )
}

/**
 * The header collapses over these 60 pixels of scrolling: at 150 the share is 30 / 60 = 0.5.
 */
const DETAIL_HEADER_COLLAPSE_START_PX = 120
const DETAIL_HEADER_COLLAPSE_END_PX = 180

/** Keeps `--bd-collapse-p` of the stage at how far the book's header has scrolled away, 0 to 1. */
function useHeaderCollapse(ready: boolean) {
  const stageRef = useRef<HTMLDivElement>(null)
  const scrollRef = useRef<HTMLElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: new content may move the scroll position
  useLayoutEffect(() => {
    const scroller = scrollRef.current
    if (!scroller) return
    // Writes the share straight to the element's style, so that scrolling doesn't render the page
    // again.
    const update = () => {
      const passed = scroller.scrollTop - DETAIL_HEADER_COLLAPSE_START_PX
      // A short page would come to rest with the small title half there.
      const lastPx = scroller.scrollHeight - scroller.clientHeight
      // On a page that scrolls only 150 pixels the end moves from 180 to 150, so the share still
      // reaches 1 at the bottom.
      const endPx = Math.min(DETAIL_HEADER_COLLAPSE_END_PX, lastPx)
      // The divisor stays at 1 or more. A page that scrolls 100 pixels at most would give 100 -
      // 120 = -20; with 1 the share is negative throughout and is clamped to 0.
      const share = passed / Math.max(1, endPx - DETAIL_HEADER_COLLAPSE_START_PX)
      stageRef.current?.style.setProperty('--bd-collapse-p', `${clamp(share, 0, 1)}`)
    }
    // Sets the value before the browser paints, without waiting for a first scroll event.
    update()
    scroller.addEventListener('scroll', update, { passive: true })
    return () => scroller.removeEventListener('scroll', update)
  }, [ready])
  return { stageRef, scrollRef }
}
