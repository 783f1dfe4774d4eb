import { createEmitter } from '../utils/store'

const restores = createEmitter((error) => console.error('[backupManager] listener failed:', error))

/**
 * A restore may have changed any record: code that keeps records in memory drops them on this
 * event.
 */
export const onBackupRestored = restores.subscribe
export const announceBackupRestored = restores.emit
