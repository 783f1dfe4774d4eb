import { useEffect, useState } from 'react'
import { type DownloadProgress, nativeBridge } from '../nativeBridge'

/** "v" and the installed version, empty until it is known. */
export function useInstalledLabel(): string {
  const [label, setLabel] = useState('')
  useEffect(() => {
    let wanted = true
    nativeBridge.app
      .getInfo()
      .then(({ version }) => wanted && setLabel(`v${version}`))
      .catch(() => {})
    return () => {
      wanted = false
    }
  }, [])
  return label
}

/** How much of the package is there, in whole per cent; null while its size is unknown. */
export function downloadPercent(progress: DownloadProgress | null): number | null {
  if (!progress || !(progress.totalBytes > 0)) return null
  return Math.min(100, Math.floor((progress.bytesDownloaded / progress.totalBytes) * 100))
}
