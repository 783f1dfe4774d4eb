/*
 * Draws the export row and the prompt that guards the oldest backup. A tap asks backupManager for
 * an export; when the answer names an oldest file, the prompt opens, and only its confirmation
 * calls confirmBackupExport. Progress and errors come back through the shared export state, not
 * through the tap.
 */
import { useState } from 'react'
import { useCloseOnRouteChange } from '../../../platform/navigation/closeOnRouteChange'
import { Button } from '../../../ui/controls/Button'
import { ProgressBar } from '../../../ui/controls/Progress'
import { SettingsRow } from '../../../ui/controls/SettingsRow'
import { ConfirmDialog } from '../../../ui/overlays/ConfirmDialog'
import { confirmBackupExport, requestBackupExport, useBackupExportState } from '../backupManager'
import { formatExportPhase } from './backupTexts'

/** Starts the export and follows it; asks first when the oldest backup would have to go. */
export function ExportRow() {
  const state = useBackupExportState()
  // Doubles as the prompt's open flag: undefined means closed.
  const [oldestFile, setOldestFile] = useState<string>()
  const closePrompt = () => setOldestFile(undefined)
  useCloseOnRouteChange(oldestFile !== undefined, closePrompt)

  const isExporting = state.status === 'exporting'
  // An error takes the place of the usual description for as long as the state carries one.
  const idleText = state.error ? `✗ ${state.error}` : '包含书与学习进度'
  // Without an oldestFile in the answer the state stays undefined, and no prompt appears.
  const requestExport = async () => setOldestFile((await requestBackupExport()).oldestFile)
  return (
    <>
      <SettingsRow
        icon="share"
        title="导出备份"
        sub={isExporting ? formatExportPhase(state) : idleText}
        subTone={state.status === 'error' ? 'danger' : 'muted'}
        control={
          isExporting ? (
            <span className="backup-row-progress t-small num">
              <ProgressBar value={state.percent / 100} label="导出进度" />
              {state.percent}%
            </span>
          ) : (
            <Button small onClick={requestExport}>
              导出
            </Button>
          )
        }
      />
      <ConfirmDialog
        open={oldestFile !== undefined}
        title="备份数量已达上限"
        message="继续导出将自动删除最旧的备份："
        confirmLabel="继续导出"
        onCancel={closePrompt}
        onConfirm={() => {
          // The prompt closes first, as the row itself shows the progress from here on.
          closePrompt()
          confirmBackupExport()
        }}
      >
        <div className="backup-oldest-file t-small muted one-line">「{oldestFile}」</div>
      </ConfirmDialog>
    </>
  )
}
