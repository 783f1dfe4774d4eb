import { useEffect, useState } from 'react'
import { onBackupRestored } from '../db/restoreEvent'

/** Another number after each restore, for what has to start anew then. */
export function useRestoreCount(): number {
  const [count, setCount] = useState(0)
  useEffect(() => onBackupRestored(() => setCount((restores) => restores + 1)), [])
  return count
}
