import { createEmitter } from '../utils/store'

const restores = createEmitter((error) => console.error('[backupManager] listener failed:', error))

/** Written after each restore, since browsers tell all other tabs of the change. */
const RESTORED_AT_KEY = 'nuvik_backup_restored_at'

/**
 * A restore, also one in another tab, may have changed any record: code that keeps records in memory
 * drops them on this event.
 */
export const onBackupRestored = restores.subscribe

export function announceBackupRestored(): void {
  restores.emit()
  try {
    localStorage.setItem(RESTORED_AT_KEY, String(Date.now()))
  } catch {
    // Without storage, other tabs notice it when they are loaded again.
  }
}

globalThis.addEventListener?.('storage', ({ key }) => {
  if (key === RESTORED_AT_KEY) restores.emit()
})
