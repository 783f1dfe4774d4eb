import { createEmitter } from '../utils/store'

const restores = createEmitter((error) => console.error('[backupManager] listener failed:', error))

/** After a restore any record may have changed: whoever keeps data in memory drops it then. */
export const onBackupRestored = restores.subscribe
export const announceBackupRestored = restores.emit
