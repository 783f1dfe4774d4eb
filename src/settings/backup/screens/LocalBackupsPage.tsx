/*
 * Lists the kept backups as cards that can be shared, restored or deleted. The page owns the list,
 * the single delete prompt and the restore flow, while the cards only call back with their file.
 * An export in progress gets its own card on top, and when it ends, useBackupFiles lists the
 * folder again, so the new backup turns up without a refresh from here.
 */
import { useId, useState } from 'react'
import { useBackTarget } from '../../../platform/navigation/hardwareBack'
import { ROUTES } from '../../../platform/navigation/routes'
import { Button } from '../../../ui/controls/Button'
import { ProgressBar } from '../../../ui/controls/Progress'
import { SettingsPage } from '../../../ui/controls/SettingsPage'
import { StateMessage } from '../../../ui/controls/StateMessage'
import { ConfirmDialog } from '../../../ui/overlays/ConfirmDialog'
import {
  type BackupFileMeta,
  deleteBackupFile,
  openBackupFile,
  shareBackupFile,
} from '../backupFolder'
import { useBackupExportState } from '../backupManager'
import { useBackupFiles } from '../useBackupFiles'
import { formatBackupFileSize, formatBackupTime, formatExportPhase } from './backupTexts'
import { RestoreDialog } from './RestoreDialog'
import { useExportNotice } from './useExportNotice'
import { useRestoreFlow } from './useRestoreFlow'
import './backupScreens.css'

/** The backups that the phone app keeps in its folder. */
export function LocalBackupsPage() {
  useBackTarget()
  // Three cases follow: null shows the loading text, an empty array the hint to export, and a
  // filled one the cards. A listing that fails counts as empty.
  const { files, refresh } = useBackupFiles()
  useExportNotice(() => '备份已完成')
  // Needs no closing callback, since no file waits its turn on this page.
  const flow = useRestoreFlow()
  // Names the file that the delete prompt asks about; null keeps the prompt closed.
  const [fileToDelete, setFileToDelete] = useState<string | null>(null)

  // The prompt goes away before the deletion starts, so a second tap cannot confirm it again.
  async function deleteFile(fileName: string): Promise<void> {
    setFileToDelete(null)
    await deleteBackupFile(fileName).catch((error) => console.error('[backupManager]', error))
    // Runs after a failed deletion as well, because the error is caught above; the list then shows
    // what the folder really holds.
    refresh()
  }

  return (
    <SettingsPage title="本地备份" back={ROUTES.settingsData}>
      <RunningExportCard />
      {!files && <p className="backup-loading t-sub muted">加载中…</p>}
      {files?.length === 0 && (
        <StateMessage
          icon="archive"
          title="还没有备份文件"
          text="去「数据与备份」导出第一份备份吧"
        />
      )}
      {files?.map((file) => (
        <BackupCard
          key={file.fileName}
          file={file}
          onRestore={() => flow.open(() => openBackupFile(file.fileName), '正在读取备份文件…')}
          onDelete={() => setFileToDelete(file.fileName)}
        />
      ))}
      <ConfirmDialog
        open={fileToDelete !== null}
        title="删除备份"
        message="此操作不可撤销，确定删除？"
        confirmLabel="删除"
        onConfirm={() => deleteFile(fileToDelete!)}
        onCancel={() => setFileToDelete(null)}
      />
      <RestoreDialog flow={flow} />
    </SettingsPage>
  )
}

/**
 * Reads the export state here and not in the page, so that a change in progress redraws this card
 * without the list being drawn for it. Percent runs to 100 and the bar takes a share, so 40
 * becomes 0.4.
 */
function RunningExportCard() {
  const state = useBackupExportState()
  if (state.status !== 'exporting') return null
  return (
    <section className="card backup-card">
      <p className="backup-card-phase t-sub sec num">
        <span>{formatExportPhase(state)}</span>
        <span>{state.percent}%</span>
      </p>
      <ProgressBar value={state.percent / 100} label="导出进度" />
    </section>
  )
}

interface BackupCardProps {
  file: BackupFileMeta
  /**
   * Both questions are asked by dialogs that the page holds once for the whole list, so the card
   * only reports the tap.
   */
  onRestore: () => void
  onDelete: () => void
}

function BackupCard({ file, onRestore, onDelete }: BackupCardProps) {
  // The line of counts is left out when all three are zero. With 0 decks, 12 cards and 0 books the
  // sum is 12, and the line shows the zeros too.
  const { decks, cards, books } = file.summary
  // The buttons read the same on each card; this id ties them to the file name, so a screen reader
  // can tell which backup they act on.
  const nameId = useId()
  // Closing the share sheet rejects too, so a failure is not reported.
  const share = () => shareBackupFile(file.fileName).catch(() => {})
  return (
    <article className="card backup-card">
      <h2 id={nameId} className="backup-card-name t-body one-line">
        {file.fileName}
      </h2>
      <p className="t-small muted num">
        {formatBackupFileSize(file.fileSize)} · {formatBackupTime(file.exportedAt)}
      </p>
      {decks + cards + books > 0 && (
        <p className="t-small muted num">{`${decks} 牌组 · ${cards} 卡片 · ${books} 书籍`}</p>
      )}
      <div className="backup-card-actions">
        <Button small aria-describedby={nameId} onClick={share}>
          分享
        </Button>
        <Button small aria-describedby={nameId} onClick={onRestore}>
          恢复
        </Button>
        <Button small variant="danger" aria-describedby={nameId} onClick={onDelete}>
          删除
        </Button>
      </div>
    </article>
  )
}
