/*
 * Draws the restore flow's current step as a dialog: progress, the question about trashed books,
 * or the final confirmation. It holds no state of its own; each button calls the flow's confirm or
 * cancel, and the step that the flow sets next decides what is drawn. The panels share one frame,
 * Panel, which leaves out the parts it is not given.
 */
import type { ReactNode } from 'react'
import type { Book } from '../../../db/schema'
import { Button } from '../../../ui/controls/Button'
import { ProgressBar, percentOf } from '../../../ui/controls/Progress'
import { DialogPanel } from '../../../ui/overlays/ModalDialog'
import type { ParsedBackup } from '../restore/readBackupFile'
import type { RestoreProgress } from '../restore/restoreSteps'
import { BackupOverview } from './BackupOverview'
import { formatExportTime, formatRestoreMessage } from './backupTexts'
import { isRunning, type RestoreFlow } from './useRestoreFlow'
import './restoreDialog.css'

/**
 * Keyed by stage. Reading and restoring share a title, so the heading stays the same when one
 * follows the other.
 */
const PROGRESS_TITLES = {
  parsing: '正在导入…',
  importing: '正在导入…',
  done: '导入完成',
  error: '导入失败',
}

/** While a file is read or restored, the back button and a tap beside the dialog do nothing. */
export function RestoreDialog({ flow: { step, confirm, cancel } }: { flow: RestoreFlow }) {
  if (!step) return null
  // Both questions get the same two handlers; the flow tells from its own step which of them was
  // answered.
  const answers = { onConfirm: confirm, onCancel: cancel }
  return (
    <DialogPanel label="恢复备份" onClose={cancel}>
      {step.mode === 'progress' && (
        <RestoreProgressPanel progress={step.progress} onClose={cancel} />
      )}
      {step.mode === 'trashConfirm' && (
        <RestoreTrashPrompt books={step.trashMatches} {...answers} />
      )}
      {step.mode === 'confirm' && <RestoreConfirmPanel backup={step.backup} {...answers} />}
    </DialogPanel>
  )
}

interface Answers {
  onConfirm: () => void
  onCancel: () => void
}

function RestoreConfirmPanel({ backup, ...answers }: Answers & { backup: ParsedBackup }) {
  // Without an export time the text is falsy, and Panel draws no line under the title.
  const { exportedAt } = backup.manifest
  return (
    <Panel
      title="恢复备份"
      text={exportedAt && `导出于 ${formatExportTime(exportedAt)}`}
      buttons={answerButtons('取消', '确认导入', answers)}
    >
      <BackupOverview backup={backup} />
    </Panel>
  )
}

/**
 * Agreeing here restores nothing yet: the flow moves on to the confirmation panel, where the
 * import can still be cancelled.
 */
function RestoreTrashPrompt({ books, ...answers }: Answers & { books: Book[] }) {
  return (
    <Panel
      title="已在回收站"
      text={`备份中有 ${books.length} 本书在回收站里，是否恢复到书架后继续导入？`}
      buttons={answerButtons('取消导入', '恢复并继续', answers)}
    >
      <TrashedBooks books={books} />
    </Panel>
  )
}

/**
 * Puts the cancel button first and marks the confirming one as primary, for both questions alike.
 */
function answerButtons(
  cancelLabel: string,
  confirmLabel: string,
  { onCancel, onConfirm }: Answers,
) {
  return (
    <>
      <Button onClick={onCancel}>{cancelLabel}</Button>
      <Button variant="primary" onClick={onConfirm}>
        {confirmLabel}
      </Button>
    </>
  )
}

interface PanelProps {
  title: string
  text?: string
  /**
   * Any falsy value leaves out the whole button row, which is how a running restore shows none.
   */
  buttons?: ReactNode
  children: ReactNode
}

function Panel({ title, text, buttons, children }: PanelProps) {
  return (
    <div className="restore-panel">
      <header>
        <h2 className="t-lead">{title}</h2>
        {text && <p className="t-sub sec">{text}</p>}
      </header>
      {children}
      {buttons && <div className="restore-buttons">{buttons}</div>}
    </div>
  )
}

/**
 * Tells for each book whether its source file is gone and will be filled in from the backup, or is
 * still there.
 */
function TrashedBooks({ books }: { books: Book[] }) {
  return (
    <ul className="restore-list">
      {books.map(({ id, title, fileDropped }) => (
        <li key={id} className="restore-line">
          <span className="one-line">{title}</span>
          <span className="t-small muted">
            {fileDropped ? '无源文件（用备份补齐）' : '源文件仍在'}
          </span>
        </li>
      ))}
    </ul>
  )
}

function RestoreProgressPanel({
  progress,
  onClose,
}: {
  progress: RestoreProgress
  onClose: () => void
}) {
  const { stage, current, total } = progress
  // The total is 0 until the amount of work is known, and dividing by it would give NaN. At 3 of
  // 12 the share is 0.25.
  const share = total > 0 ? current / total : 0
  const failed = stage === 'error'
  // Handed to the panel only when the work has ended, done or failed; before that, cancel would
  // ignore the tap anyway.
  const closeButton = (
    <Button variant={failed ? 'danger' : 'primary'} onClick={onClose}>
      {failed ? '关闭' : '完成'}
    </Button>
  )
  return (
    <Panel title={PROGRESS_TITLES[stage]} buttons={!isRunning(progress) && closeButton}>
      {isRunning(progress) && (
        <div className="restore-progress">
          <ProgressBar thick value={share} label="导入进度" />
          <span className="t-small muted num">{percentOf(share)}%</span>
        </div>
      )}
      <p className="restore-message t-sub num" role={failed ? 'alert' : undefined}>
        {formatRestoreMessage(progress)}
      </p>
    </Panel>
  )
}
