import { countTrashed } from '../db/books/bookTrash'
import { getSetting } from '../db/settings'
import { OVERDUE_REDISTRIBUTION_KEY } from '../db/study/dailyQueue'
import { useLiveStoreQuery } from '../platform/useLiveStoreQuery'
import { loadReaderFullscreen } from '../reader/look/readerFullscreen'
import { loadLookupPreferences } from '../reader/lookupPreferences'
import { useBackupFiles } from './backup/useBackupFiles'
import { loadDailyCap } from './study/dailyCap'

export type SettingsHubData = Awaited<ReturnType<typeof readHubData>> & { backupCount: number }

/** The summaries of the hub's rows, null until first read. They follow the database by themselves. */
export function useSettingsHubData(isCurrent: boolean): SettingsHubData | null {
  const stored = useLiveStoreQuery(readHubData, [], null)
  // The backup folder announces no changes, so every return to the hub lists it again.
  const { files } = useBackupFiles(isCurrent)
  return stored && files && { ...stored, backupCount: files.length }
}

async function readHubData() {
  const [cap, redistribution, readerFs, lookup, trashCount] = await Promise.all([
    loadDailyCap(),
    getSetting(OVERDUE_REDISTRIBUTION_KEY),
    loadReaderFullscreen(),
    loadLookupPreferences(),
    countTrashed(),
  ])
  return {
    capAuto: cap.automatic,
    cardCap: cap.cards,
    redistributionEnabled: redistribution !== 'false',
    readerFs,
    lookupScope: lookup.exampleScope,
    panelPlacement: lookup.placement,
    trashCount,
  }
}
