import { useEffect, useEffectEvent, useState } from 'react'
import { type BackupExportResult, takeBackupExportResult, useIsExporting } from '../backupManager'

const EXPORT_BANNER_MS = 3000

/** A notice that clears itself. A finished export shows one, on the first screen that sees it. */
export function useBackupBanner(describeExport: (result: BackupExportResult) => string) {
  const [banner, setBanner] = useState<{ text: string; durationMs: number } | null>(null)
  useEffect(() => {
    if (!banner) return
    const timer = setTimeout(() => setBanner(null), banner.durationMs)
    return () => clearTimeout(timer)
  }, [banner])
  const show = (text: string, durationMs: number) => setBanner({ text, durationMs })

  const announceExport = useEffectEvent(() => {
    const result = takeBackupExportResult()
    if (result?.success) show(describeExport(result), EXPORT_BANNER_MS)
  })
  const isExporting = useIsExporting()
  // biome-ignore lint/correctness/useExhaustiveDependencies: an export that ends leaves a result
  useEffect(() => announceExport(), [isExporting])

  return { text: banner?.text, show }
}
