/*
 * Lists the import tasks in a sheet, each with a status text and at most one main action. The
 * sheet reads everything from the state it is given; its buttons either call into the import code
 * by task key or hand over to the host for closing, signing in and viewing a book. Waiting for
 * sign-in is checked before the status, both for the text and for the action.
 */
import { getSession } from '../../platform/account/session'
import { Button } from '../../ui/controls/Button'
import { Sheet } from '../../ui/overlays/Sheet'
import { formatCount } from '../../utils/text/formatCount'
import { OCR_TOO_LARGE_CODE } from './ocrClient'
import { cancelOcrJob, cancelUnsentPdf, retryOcrTask } from './ocrImport'
import {
  cancelOcrTask,
  type OcrImportState,
  type OcrTask,
  type OcrTaskStatus,
  SIGN_IN_TO_GO_ON,
  waitsForSignIn,
} from './ocrState'
import './ocrViews.css'

/**
 * What the sheet cannot do by itself; passed down whole to the rows and to actionOf.
 */
interface HostActions {
  onClose: () => void
  onViewBook: (bookId: number) => void
  onSignIn: () => void
}

/**
 * Rows in these statuses get the data-running attribute; for the rest it is undefined and React
 * leaves it out.
 */
const STATUSES_BESIDE_NAME: OcrTaskStatus[] = ['preparing', 'confirming', 'queued', 'recognizing']

export function OcrTaskSheet({ state, ...host }: HostActions & { state: OcrImportState }) {
  const { tasks, panelOpen } = state
  return (
    <Sheet
      open={panelOpen}
      title="后台导入任务"
      header={<h2 className="sheet-title">后台导入</h2>}
      className="ocr-sheet"
      dragToClose
      onClose={host.onClose}
    >
      <ul>
        {tasks.length === 0 && <li className="ocr-task muted">暂无后台导入任务</li>}
        {tasks.map((task) => (
          <OcrTaskRow key={task.key} task={task} host={host} />
        ))}
      </ul>
      <Button block onClick={host.onClose}>
        完成
      </Button>
    </Sheet>
  )
}

/**
 * A task that waits for sign-in has two buttons: 取消 here, and 去登录 from actionOf.
 */
function OcrTaskRow({ task, host }: { task: OcrTask; host: HostActions }) {
  const action = actionOf(task, host)
  return (
    <li className="ocr-task" data-task-key={task.key} data-job-id={task.jobId ?? ''}>
      <div data-running={STATUSES_BESIDE_NAME.includes(task.status) || undefined}>
        <p className="one-line">{task.fileName}</p>
        <p className="ocr-task-status t-small num" data-status={task.status}>
          {ocrStatusLabel(task)}
        </p>
        {task.status === 'duplicate' && <p className="t-small muted">可在顶部提示条查看任务</p>}
      </div>
      {waitsForSignIn(task) && (
        <Button small variant="plain" onClick={() => cancelOcrTask(task.key)}>
          取消
        </Button>
      )}
      {action && (
        <Button small onClick={action.run}>
          {action.label}
        </Button>
      )}
    </li>
  )
}

function ocrStatusLabel(task: OcrTask): string {
  if (waitsForSignIn(task)) return SIGN_IN_TO_GO_ON
  const { status, pageCount, elapsedSeconds, incompleteCount, error } = task
  // The Record type makes the compiler demand a label for each new OcrTaskStatus. An unknown page
  // count shows as a question mark.
  const labels: Record<OcrTaskStatus, string> = {
    preparing: '上传中',
    confirming: `等待确认 · 共 ${pageCount === undefined ? '?' : formatCount(pageCount)} 页`,
    queued: '排队中',
    recognizing: `识别中 · 已用 ${elapsedSeconds} 秒`,
    'rename-pending': '等待确认另存',
    done: incompleteCount > 0 ? `已完成 · ${formatCount(incompleteCount)} 页不完整` : '已完成',
    duplicate: '同一份 PDF 已在队列或书架中',
    failed: error ?? '失败',
    cancelled: '已取消',
  }
  // Catches a status outside the type at run time by showing its raw name.
  return labels[status] ?? status
}

/**
 * Picks the main button of a row; the order of the checks decides, and undefined means no button.
 */
function actionOf(
  task: OcrTask,
  { onClose, onViewBook, onSignIn }: HostActions,
): { label: string; run: () => void } | undefined {
  const { key, status, code, file, bookId, existingBookId } = task
  if (waitsForSignIn(task)) return { label: '去登录', run: onSignIn }
  // Nothing has been sent for recognition yet, so this cancels the local PDF; a queued task below
  // has a job to cancel.
  if (status === 'confirming') return { label: '取消', run: () => cancelUnsentPdf(key) }
  if (status === 'queued') return { label: '取消', run: () => cancelOcrJob(key) }
  // Merely closes the sheet: the task itself is left alone.
  if (status === 'recognizing') return { label: '转入后台', run: onClose }
  // Once the user has signed in again this no longer matches, and the same failure can reach the
  // retry below.
  if (status === 'failed' && code === 'SESSION_REQUIRED' && !getSession())
    return { label: '去登录', run: onSignIn }
  // A retry needs the file still in memory, and a PDF that was too large would be just as large
  // again.
  if (status === 'failed' && file && code !== OCR_TOO_LARGE_CODE)
    return { label: '重试', run: () => retryOcrTask(key) }
  if (status === 'done' && bookId !== undefined)
    return { label: '查看', run: () => onViewBook(bookId) }
  if (status === 'duplicate' && existingBookId !== undefined)
    return { label: '查看书籍', run: () => onViewBook(existingBookId) }
  // Covers 'preparing', 'rename-pending' and 'cancelled', and also failed or finished tasks that
  // lack what their button needs.
  return undefined
}
