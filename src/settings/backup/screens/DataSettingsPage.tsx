/*
 * Lays out the data settings page, with rows for exporting, the book trash, the audio cache and
 * restoring from a file. A backup gets to the restore by two ways, the file picker or a delivery
 * through onBackupFile, and both end in openFile, which starts the flow that RestoreDialog draws.
 * A file delivered while the flow is busy is kept in a ref, and the callback that runs when the
 * flow closes takes it up.
 */
import { useEffect, useEffectEvent, useRef } from 'react'
import { countTrashed } from '../../../db/database'
import { clearPendingBackup, onBackupFile } from '../../../platform/incomingFiles/fileBus'
import { nativeBridge } from '../../../platform/nativeBridge'
import { useBackTarget } from '../../../platform/navigation/hardwareBack'
import { navigateTo } from '../../../platform/navigation/routeStore'
import { ROUTES } from '../../../platform/navigation/routes'
import { useLiveStoreQuery } from '../../../platform/useLiveStoreQuery'
import { Button } from '../../../ui/controls/Button'
import { SettingsPage } from '../../../ui/controls/SettingsPage'
import { SettingsGroup, SettingsRow } from '../../../ui/controls/SettingsRow'
import { useFilePicker } from '../../../ui/controls/useFilePicker'
import { useToast } from '../../../ui/overlays/useToast'
import { SkeletonGate } from '../../../ui/skeletons/SkeletonGate'
import { SettingsPageSkeleton } from '../../../ui/skeletons/settings'
import { formatByteSize } from '../../../utils/byteSize'
import { formatCount } from '../../../utils/text/formatCount'
import { BACKUP_EXTENSION } from '../backupFormat'
import { useBackupFiles } from '../useBackupFiles'
import { AudioCacheRow } from './AudioCacheRow'
import { ExportRow } from './ExportRow'
import { RestoreDialog } from './RestoreDialog'
import { DATA_NOTICE, useExportNotice } from './useExportNotice'
import { useRestoreFlow } from './useRestoreFlow'
import './backupScreens.css'

export function DataSettingsPage() {
  useBackTarget()
  // Null until the phone app's folder is first listed, which keeps the skeleton up; elsewhere the
  // list starts as an empty array, so the page shows at once.
  const { files } = useBackupFiles()
  const trashCount = useLiveStoreQuery(countTrashed, [], 0)
  const toast = useToast()
  useExportNotice(({ fileSize }) => `备份已完成（${formatByteSize(fileSize)}）`)
  const { flow, openFile } = useFileRestore()
  // Only the first picked file goes on to the restore.
  const picker = useFilePicker({ accept: BACKUP_EXTENSION, onPick: ([file]) => openFile(file) })

  return (
    <SettingsPage title="数据与备份" back={ROUTES.settings}>
      <SkeletonGate
        route
        silent
        ready={files !== null}
        skeleton={<SettingsPageSkeleton rows={4} />}
      >
        <SettingsGroup label="备份">
          <ExportRow />
          {nativeBridge.isNative() && (
            <SettingsRow
              icon="folder"
              title="本地备份"
              sub={`${formatCount(files?.length ?? 0)} 个文件`}
              chevron
              onClick={() => navigateTo(ROUTES.backupList)}
            />
          )}
        </SettingsGroup>
        <SettingsGroup label="回收站">
          <SettingsRow
            icon="trash"
            title="书籍回收站"
            sub={`${formatCount(trashCount)} 本书`}
            chevron
            onClick={() => navigateTo(ROUTES.bookTrash)}
          />
        </SettingsGroup>
        <SettingsGroup label="缓存">
          <AudioCacheRow onNotice={(text) => toast.show(text, DATA_NOTICE)} />
        </SettingsGroup>
        <SettingsGroup label="恢复">
          <SettingsRow
            icon="import"
            title="恢复备份"
            control={
              <Button small onClick={picker.open}>
                导入
              </Button>
            }
          />
        </SettingsGroup>
      </SkeletonGate>
      {picker.input}
      <RestoreDialog flow={flow} />
    </SettingsPage>
  )
}

/** The restore of a picked file, or of one that another app hands over. */
function useFileRestore() {
  /** Handed over while another file was being read or restored; its turn comes after that. */
  const waiting = useRef<File | null>(null)
  // Runs after each close of the dialog. A waiting file is opened first, and the pending backup is
  // cleared only once nothing waits.
  const flow = useRestoreFlow(() => {
    if (waiting.current) openFile(waiting.current)
    else clearPendingBackup()
  })

  function openFile(file: File): void {
    // Must be emptied before the flow opens, or the next close would find the same file here and
    // open it again.
    waiting.current = null
    flow.open(() => file, '正在解析备份文件…')
  }

  // Busy covers reading and restoring only, so a file that comes during a question or a result
  // replaces it at once. There is one place to wait: of two files that come while busy, the later
  // one stays.
  const receive = useEffectEvent((file: File) => {
    if (flow.isBusy) waiting.current = file
    else openFile(file)
  })
  // Subscribes once per mount; receive is an effect event, so it still sees the current isBusy.
  useEffect(() => onBackupFile((file) => receive(file)), [])

  return { flow, openFile }
}
