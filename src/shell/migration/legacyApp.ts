import { nativeBridge } from '../../platform/nativeBridge'

const DISMISSED_KEY = 'vesk_legacy_migration_dismissed'

/**
 * Whether the former edition is on the phone. Its package and signature are others, so the system
 * keeps its data from this app.
 */
export async function isLegacyAppInstalled(): Promise<boolean> {
  if (!nativeBridge.isNative()) return false
  try {
    return (await nativeBridge.legacyMigration.isLegacyInstalled()).installed
  } catch {
    return false
  }
}

/** False when the former edition could not be opened. */
export async function launchLegacyApp(): Promise<boolean> {
  if (!nativeBridge.isNative()) return false
  return nativeBridge.legacyMigration.openLegacyApp().then(
    () => true,
    () => false,
  )
}

/** Whether the user left the guide for good; true as well when that cannot be told. */
export function isMigrationDismissed(): boolean {
  try {
    return localStorage.getItem(DISMISSED_KEY) === '1'
  } catch {
    return true
  }
}

export function dismissMigration(): void {
  try {
    localStorage.setItem(DISMISSED_KEY, '1')
  } catch {
    // Then the guide comes once more.
  }
}
