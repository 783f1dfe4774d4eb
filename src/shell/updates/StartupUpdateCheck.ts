import { useEffect } from 'react'
import { nativeBridge } from '../../platform/nativeBridge'

const CHECK_DELAY_MS = 1500

/** Looks for a newer build soon after the start; the update prompt follows what it finds. */
export function StartupUpdateCheck(): null {
  useEffect(() => {
    if (!nativeBridge.isNative()) return
    const timer = setTimeout(() => findUpdate().catch(() => {}), CHECK_DELAY_MS)
    return () => clearTimeout(timer)
  }, [])
  return null
}

async function findUpdate(): Promise<void> {
  const { checkForUpdate } = await import('../../platform/updates/checkForUpdate')
  await checkForUpdate({ force: false })
}
