/*
 * Lets the user choose a card pack and how its decks are laid out, then hands both to the import
 * manager. The pack may come from the file picker, from another app or from the kept packs, and
 * all three ways end in `start`. The dialog closes as soon as the import has begun; the outcome is
 * told by a toast, through a subscription that does not depend on the dialog.
 */
import { useState } from 'react'
import { getPackageBlob } from '../../db/database'
import { Button } from '../../ui/controls/Button'
import { SegmentedControl } from '../../ui/controls/SegmentedControl'
import { useFilePicker } from '../../ui/controls/useFilePicker'
import { Icon } from '../../ui/icons/Icon'
import { ModalDialog } from '../../ui/overlays/ModalDialog'
import { showToast } from '../../ui/overlays/useToast'
import { apkgImportManager, isImportRunning } from './importManager'
import { KeptPacks } from './KeptPacks'
import './apkgImportDialog.css'

interface ApkgImportDialogProps {
  open: boolean
  onClose: () => void
  /** The deck that takes every card; without it the pack's own decks are made. */
  deckId?: number
  /** A pack that another app handed over. */
  externalFile?: File | null
  /**
   * Shown in place of the file's own name, unless it is empty.
   */
  externalFileName?: string | null
}

const DECK_CHOICES = [
  { value: 'keep', label: '按原牌组结构导入' },
  { value: 'merge', label: '合并到单个牌组' },
] as const

/** Starts the import of a picked, handed-over or kept card pack. */
export function ApkgImportDialog({ open, ...props }: ApkgImportDialogProps) {
  return (
    <ModalDialog open={open} onClose={props.onClose} title="导入 Anki 卡包">
      <ImportForm {...props} />
    </ModalDialog>
  )
}

function ImportForm({
  onClose,
  deckId,
  externalFile,
  externalFileName,
}: Omit<ApkgImportDialogProps, 'open'>) {
  const [picked, setPicked] = useState<File | null>(null)
  const [deckChoice, setDeckChoice] = useState<'keep' | 'merge'>('keep')
  const [message, setMessage] = useState('')
  // Picking a file does not start anything; it is held until the import button is tapped.
  const picker = useFilePicker({ accept: '.apkg', onPick: ([first]) => setPicked(first) })
  // A handed-over file wins over a picked one.
  const file = externalFile ?? picked

  function start(pack: File) {
    // The dialog stays open with a message here, so the chosen file and layout are not lost.
    if (apkgImportManager.isRunning()) return setMessage('已有导入任务在进行中，请稍后再试')
    // A given `deckId` takes precedence over the choice in the form, which is hidden in that case.
    // Otherwise "merge" passes `'merged'`, and "keep" passes undefined.
    apkgImportManager.startImport(pack, deckId ?? (deckChoice === 'merge' ? 'merged' : undefined))
    announceOutcome()
    onClose()
  }

  async function startKept({ id, filename }: { id: number; filename: string }) {
    // A failed read and a pack without stored bytes end in the same message. A kept pack starts at
    // once, with the deck choice that is set at that moment.
    const bytes = await getPackageBlob(id).catch(() => null)
    if (bytes) start(new File([bytes], filename, { type: 'application/zip' }))
    else setMessage('读取卡包文件失败')
  }

  return (
    <div className="pack-import">
      {externalFile ? (
        <div className="pack-import-file">
          <span className="t-sub sec">选择 .apkg 文件导入</span>
          <span className="t-small muted">已通过外部应用选择:</span>
          <b className="t-body">{externalFileName || externalFile.name}</b>
        </div>
      ) : (
        <button type="button" className="pack-import-file" onClick={picker.open}>
          <Icon name="import" />
          <b className="t-body">选择 .apkg 文件导入</b>
          {picked && <span className="t-sub sec">已选择: {picked.name}</span>}
        </button>
      )}
      {picker.input}
      {deckId === undefined && (
        <SegmentedControl
          label="导入方式"
          choices={DECK_CHOICES}
          value={deckChoice}
          onChange={setDeckChoice}
        />
      )}
      <Button variant="primary" block disabled={!file} onClick={() => file && start(file)}>
        导入
      </Button>
      {message && (
        <p className="field-error" role="alert">
          {message}
        </p>
      )}
      <KeptPacks onImport={startKept} />
    </div>
  )
}

/** The import ends on whatever screen the user has gone to by then. */
function announceOutcome(): void {
  // Ignores each report while the task runs and unsubscribes at the first one that finds it ended,
  // so one import gives at most one toast. A task that is gone by then gives none. Errors stay
  // twice as long as other outcomes, 6 seconds against 3.
  const unsubscribe = apkgImportManager.task.subscribe(() => {
    const task = apkgImportManager.getTask()
    if (isImportRunning(task)) return
    unsubscribe()
    if (!task) return
    const { stage, message } = task.progress
    showToast(
      message,
      stage === 'error' ? { tone: 'error', durationMs: 6000 } : { durationMs: 3000 },
    )
  })
}
