/*
 * Shows short-lived banners about PDF imports and takes them away through dismissOcrNotice after a
 * delay. The list itself belongs to the parent; this component just runs the timers for it.
 */
import { useEffect } from 'react'
import { Banner } from '../../ui/controls/Banner'
import { Button } from '../../ui/controls/Button'
import { formatCount } from '../../utils/text/formatCount'
import { dismissOcrNotice, type OcrImportNotice, openOcrPanel } from './ocrState'

interface OcrNoticesProps {
  notices: OcrImportNotice[]
  onViewBook: (bookId: number) => void
}

const NOTICE_MS = 4000

export function OcrNotices({ notices, onViewBook }: OcrNoticesProps) {
  useEffect(() => {
    // A new notices array clears all timers and starts them afresh: a notice that has stood for 3
    // s when another arrives stays 4 s more.
    const timers = notices.map(({ id }) => setTimeout(() => dismissOcrNotice(id), NOTICE_MS))
    return () => timers.forEach(clearTimeout)
  }, [notices])

  // Each kind other than 'done' gets the warning with its actions. The book button needs a bookId,
  // which a notice may lack.
  return notices.map(({ id, kind, title, incompleteCount, bookId }) =>
    kind === 'done' ? (
      <Banner key={id} tone="ok">
        {`《${title}》已导入`}
        {incompleteCount > 0 && `（${formatCount(incompleteCount)} 页识别不完整）`}
      </Banner>
    ) : (
      <Banner
        key={id}
        tone="warning"
        actions={
          <>
            <Button variant="plain" small onClick={openOcrPanel}>
              查看任务
            </Button>
            {bookId !== undefined && (
              <Button variant="plain" small onClick={() => onViewBook(bookId)}>
                查看书籍
              </Button>
            )}
          </>
        }
      >
        {`${title}：已在导入队列/书架中`}
      </Banner>
    ),
  )
}
