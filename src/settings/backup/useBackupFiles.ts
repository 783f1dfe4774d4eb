import { useEffect, useState } from 'react'
import { nativeBridge } from '../../platform/nativeBridge'
import { type BackupFileMeta, listBackupFiles } from './backupFolder'
import { useIsExporting } from './backupManager'

/** The kept backups, null until first listed. An export that ends lists them again. */
export function useBackupFiles(enabled = true) {
  const [files, setFiles] = useState<BackupFileMeta[] | null>(nativeBridge.isNative() ? null : [])
  const [requests, setRequests] = useState(0)
  const isExporting = useIsExporting()

  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them may mean a changed folder
  useEffect(() => {
    if (!enabled) return
    let isLatest = true
    listBackupFiles()
      .catch(() => [])
      .then((listed) => isLatest && setFiles(listed))
    return () => {
      isLatest = false
    }
  }, [enabled, isExporting, requests])

  return { files, refresh: () => setRequests((count) => count + 1) }
}
