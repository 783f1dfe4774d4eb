/*
 * Connects the text recognition of PDFs with the shelf. The state of the running tasks comes from
 * a shared store, while the prompt to sign in comes from the PDF intake of the screen. The status
 * bar and notices are rendered whether or not the shelf is in front; the task sheet and the
 * questions appear only when it is. Of the questions, the one about starting a recognition goes
 * before the one about a taken title.
 */
import { useState } from 'react'
import { OcrNotices } from '../../ai/ocr/OcrNotices'
import { OcrStatusBar } from '../../ai/ocr/OcrStatusBar'
import { OcrTaskSheet } from '../../ai/ocr/OcrTaskSheet'
import { cancelOcrConfirm, confirmPendingOcr } from '../../ai/ocr/ocrImport'
import { useOcrImportState } from '../../ai/ocr/ocrPolling'
import { resolveOcrRename } from '../../ai/ocr/ocrResult'
import {
  closeOcrPanel,
  type OcrImportState,
  openOcrPanel,
  type PendingOcrConfirmation,
} from '../../ai/ocr/ocrState'
import { alternativeTitle } from '../../ai/ocr/ocrTitle'
import { titleFromFileName } from '../../db/books/bookFiles'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { ConfirmDialog, HARMLESS } from '../../ui/overlays/ConfirmDialog'
import { errorMessage } from '../../utils/errorMessage'
import { formatCount } from '../../utils/text/formatCount'
import type { PdfIntake } from './usePdfIntake'

interface ShelfPdfImportsProps {
  isCurrent: boolean
  intake: PdfIntake
  onError: (message: string) => void
}

/** The PDFs that are being recognised: their bar, notices, sheet and questions. */
export function ShelfPdfImports({ isCurrent, intake, onError }: ShelfPdfImportsProps) {
  const state = useOcrImportState()

  // Used by both the notices and the sheet, so the panel is closed first; otherwise it would still
  // be open on returning to the shelf.
  function viewBook(bookId: number): void {
    closeOcrPanel()
    navigateTo(ROUTES.bookDetail(bookId))
  }

  // Only hides the prompt, whereas cancelling it calls `clearPendingOcr`: the waiting PDF is meant
  // to be imported after signing in. The route state names the shelf as the page the user came
  // from.
  function signIn(): void {
    closeOcrPanel()
    intake.hideLoginPrompt()
    navigateTo(ROUTES.signIn('login'), { state: { from: ROUTES.bookshelf } })
  }

  return (
    <>
      <OcrStatusBar tasks={state.tasks} onClick={openOcrPanel} />
      <OcrNotices notices={state.notices} onViewBook={viewBook} />
      {isCurrent && (
        <>
          <OcrTaskSheet
            state={state}
            onClose={closeOcrPanel}
            onViewBook={viewBook}
            onSignIn={signIn}
          />
          <ConfirmDialog
            {...HARMLESS}
            open={state.pendingConfirm !== null}
            title="识别这份 PDF？"
            message={state.pendingConfirm && describePdf(state.pendingConfirm)}
            confirmLabel="开始识别"
            onConfirm={confirmPendingOcr}
            onCancel={cancelOcrConfirm}
          />
          <RenameQuestion state={state} onError={onError} />
          <ConfirmDialog
            {...HARMLESS}
            open={intake.loginPrompt}
            title="登录后使用 PDF 文字识别"
            message="登录后回到书架，会接着导入这份 PDF。"
            confirmLabel="去登录"
            onConfirm={signIn}
            onCancel={intake.clearPendingOcr}
          />
        </>
      )}
    </>
  )
}

/**
 * Compares the title planned for the book with the one its file name gives. If both are "Walden",
 * the text is just the file name and page count; if the planned title differs, a sentence adds
 * that the name is taken and which one will be used.
 */
function describePdf({ fileName, title, pageCount }: PendingOcrConfirmation): string {
  const ownTitle = titleFromFileName(fileName)
  const pages = `${fileName}，共 ${formatCount(pageCount)} 页`
  return title === ownTitle ? pages : `${pages}。《${ownTitle}》已有同名 TXT，将另存为《${title}》`
}

/** Mounted anew with each visit of the shelf, so a question that was put off comes again. */
function RenameQuestion({
  state,
  onError,
}: {
  state: OcrImportState
  onError: (message: string) => void
}) {
  // Keys of the tasks that were answered or put off during this visit.
  const [asked, setAsked] = useState<string[]>([])
  // Questions come one at a time. With tasks a and b both waiting, a is asked first; hiding it
  // adds its key to `asked`, and the next render finds b.
  const task = state.tasks.find(
    ({ key, status }) => status === 'rename-pending' && !asked.includes(key),
  )
  // Waits while a recognition is to be confirmed, so that two dialogs are not open together.
  if (!task || state.pendingConfirm) return null

  const hide = () => setAsked([...asked, task.key])
  // The question disappears before the answer is carried out. If that fails, the error goes to the
  // parent, and the key stays in `asked`, so the same question does not return during this visit.
  const answer = (accept: boolean) => {
    hide()
    resolveOcrRename(task.key, accept).catch((error) => onError(errorMessage(error, '另存失败')))
  }
  return (
    <ConfirmDialog
      {...HARMLESS}
      open
      title="已有同名 TXT"
      message={`《${task.title}》已有同名 TXT，是否以《${alternativeTitle(task.title)}》另存一本？`}
      confirmLabel="另存"
      onConfirm={() => answer(true)}
      onCancel={() => answer(false)}
      // Without an answer the recognised text stays.
      onBack={hide}
    />
  )
}
