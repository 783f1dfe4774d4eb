import { useEffect, useEffectEvent, useRef } from 'react'
import { clearPendingBackup, onBackupFile } from '../../../platform/incomingFiles/fileBus'
import { useRestoreFlow } from './useRestoreFlow'

/** The restore of a picked file, or of one that another app hands over. */
export function useFileRestore() {
  /** Handed over while another file was being read or restored; its turn comes after that. */
  const waiting = useRef<File | null>(null)
  const flow = useRestoreFlow(() => {
    if (waiting.current) openFile(waiting.current)
    else clearPendingBackup()
  })

  function openFile(file: File): void {
    waiting.current = null
    flow.open(() => file, '正在解析备份文件…')
  }

  const receive = useEffectEvent((file: File) => {
    if (flow.isBusy) waiting.current = file
    else openFile(file)
  })
  useEffect(() => onBackupFile((file) => receive(file)), [])

  return { flow, openFile }
}
