/*
 * Reduces the shelf state and the download phase to one control. A book on the shelf opens in the
 * reader; otherwise a running download shows its progress, and failing both there is a button that
 * starts the download. For a trashed book that button asks first, and the confirmation calls the
 * same `start`. The phase lives in `useBookDownload`, while this component remembers just whether
 * the question is open.
 */
import { useState } from 'react'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { usePageText } from '../../platform/pageTexts/usePageText'
import { Button } from '../../ui/controls/Button'
import { ProgressBar } from '../../ui/controls/Progress'
import { ConfirmDialog, HARMLESS } from '../../ui/overlays/ConfirmDialog'
import { formatMegabytes } from '../../utils/byteSize'
import { factLine } from '../../utils/text/factLine'
import { type CatalogBookData, useBookDownload } from './useCatalogBook'

/** A smaller file would read "0.0 MB". */
const SMALLEST_TOLD_BYTES = 0.05 * 1024 * 1024

/** The one action on a catalog book: read it, download it, or bring it back from the trash. */
export function DownloadButton({ book, shelf, hasProgress }: CatalogBookData) {
  // The hooks stay above the early returns, as React needs them in the same order on every render.
  const text = usePageText('bookstoreDetail')
  const { download, start } = useBookDownload(book)
  const [asking, setAsking] = useState(false)

  if (shelf.status === 'on-shelf') {
    const state = { from: ROUTES.bookstoreDetail(book.id) }
    return (
      <Button
        block
        variant="primary"
        onClick={() => navigateTo(ROUTES.epubReader(shelf.bookId), { state })}
      >
        {hasProgress ? '继续阅读' : text('openCta', '开始阅读')}
      </Button>
    )
  }
  if (download.phase === 'downloading') {
    // `percent` runs from 0 to 100, but the bar is given a fraction: 45 becomes 0.45.
    return (
      <div className="store-download">
        <span className="num">下载中 · {download.percent}%</span>
        <Button small variant="plain" disabled={download.percent === 100} onClick={download.cancel}>
          取消
        </Button>
        <ProgressBar value={download.percent / 100} label="下载进度" />
      </div>
    )
  }
  // The limit is 52,428.8 bytes, so a book of 52,428 bytes gets no size in its label and one of
  // 52,429 does.
  const size = book.epubBytes >= SMALLEST_TOLD_BYTES ? formatMegabytes(book.epubBytes) : ''
  const label = factLine(text('downloadCta', '下载'), size)
  return (
    <>
      {download.phase === 'error' && (
        <p className="store-download-error t-sub" role="alert">
          下载失败，请检查网络
        </p>
      )}
      <Button
        block
        variant="primary"
        onClick={shelf.status === 'trashed' ? () => setAsking(true) : start}
      >
        {download.phase === 'error' ? '重试' : label}
      </Button>
      <ConfirmDialog
        {...HARMLESS}
        open={asking}
        title="该书在回收站"
        message={`《${book.title}》已在回收站中，恢复后书籍会回到书架。`}
        confirmLabel="恢复"
        onConfirm={() => {
          // Must be reset here: the progress branch takes the dialog off the screen but keeps
          // `asking`, so the dialog would come back after a failed or cancelled download.
          setAsking(false)
          start()
        }}
        onCancel={() => setAsking(false)}
      />
    </>
  )
}
