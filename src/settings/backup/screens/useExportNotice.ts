import { useEffect, useEffectEvent } from 'react'
import { type ToastOptions, useToast } from '../../../ui/overlays/useToast'
import { type BackupExportResult, takeBackupExportResult, useIsExporting } from '../backupManager'

export const DATA_NOTICE = {
  tone: 'ok',
  anchor: 'below-header',
  durationMs: 3000,
} as const satisfies ToastOptions

/** Says that an export has finished, on the first screen that sees it. */
export function useExportNotice(describeExport: (result: BackupExportResult) => string): void {
  const toast = useToast()
  const announceExport = useEffectEvent(() => {
    const result = takeBackupExportResult()
    if (result?.success) toast.show(describeExport(result), DATA_NOTICE)
  })
  const isExporting = useIsExporting()
  // biome-ignore lint/correctness/useExhaustiveDependencies: an export that ends leaves a result
  useEffect(() => announceExport(), [isExporting])
}
