import { countTrashed } from '../db/books/bookTrash'
import { SETTINGS } from '../db/settingKeys'
import { readSetting } from '../db/settings'
import { useLiveStoreQuery } from '../platform/useLiveStoreQuery'
import { loadReaderFullscreen } from '../reader/appearance/readerFullscreen'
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
  const [cap, redistributionEnabled, readerFs, lookup, trashCount] = await Promise.all([
    loadDailyCap(),
    readSetting(SETTINGS.overdueRedistribution),
    loadReaderFullscreen(),
    loadLookupPreferences(),
    countTrashed(),
  ])
  return {
    capAuto: cap.automatic,
    cardCap: cap.cards,
    redistributionEnabled,
    readerFs,
    lookupScope: lookup.exampleScope,
    panelPlacement: lookup.placement,
    trashCount,
  }
}
