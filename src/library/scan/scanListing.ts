/*
 * Fills the list of found files and keeps the exclusions. Access is checked first; then the stored
 * exclusions are loaded, followed by the cached scan or, without one, a new walk of the storage.
 * Either result goes through the same steps, which drop hidden files, look up statuses in the
 * database and trim the selection. Changes to the exclusions rebuild the rows from the scan held
 * in the store, without another walk.
 */
import { readSetting, writeSetting } from '../../db/database'
import { SETTINGS } from '../../db/settingKeys'
import { nativeBridge } from '../../platform/nativeBridge'
import { errorMessage } from '../../utils/errorMessage'
import {
  addScanExclusion,
  parseScanExclusions,
  removeExclusion,
  type ScanExclusion,
  serializeExclusions,
} from './scanExclusions'
import { BOOK_SCAN_CACHE_VERSION, parseBookScanCache } from './scannedBooks'
import { buildScanRows, idsOf, refreshRowStatuses, selectedRows } from './scanRows'
import type { ScanState, ScanStore } from './scanState'

const ASK_PERMISSION = { phase: 'no-permission', question: { kind: 'permission' } } as const

/** The operations that fill the list: file access, the walk of the storage, exclusions. */
export function createScanListing({ get, update }: ScanStore) {
  // The signal of the latest visit, kept for `load`, which also runs after a permission request.
  let visit: AbortSignal | undefined

  /** Opens a visit of the screen; once `signal` is aborted no walk starts by itself. */
  async function checkAccess(signal: AbortSignal): Promise<void> {
    visit = signal
    try {
      const { granted } = await nativeBridge.localBookScan.checkAllFilesAccess()
      // The screen may have closed while the check was pending; nothing is loaded or asked then.
      if (signal.aborted) return
      if (granted) await load()
      else update(ASK_PERMISSION)
    } catch (error) {
      update({ phase: 'ready', error: { message: errorMessage(error) } })
    }
  }

  async function requestPermission(): Promise<void> {
    update({ question: undefined, error: undefined })
    try {
      const { granted } = await nativeBridge.localBookScan.requestAllFilesAccess()
      if (granted) await load()
      else update({ phase: 'no-permission' })
    } catch (error) {
      update({ phase: 'no-permission', error: { message: errorMessage(error) } })
    }
  }

  async function load(): Promise<void> {
    // Has to come before the scan is applied, because `listRows` reads the exclusions from the
    // store.
    update({ exclusions: parseScanExclusions(await readSetting(SETTINGS.bookScanExclusions)) })
    const stored = parseBookScanCache(await readSetting(SETTINGS.bookScanCache))
    if (stored) await applyScanResult(stored)
    else if (!visit?.aborted) await rescan()
  }

  // Walks the storage and replaces the cache. The result is stored before it is shown, so a failed
  // write ends in the error message with the former list still in place.
  async function rescan(): Promise<void> {
    update({ phase: 'scanning', error: undefined })
    try {
      const { files, ...info } = await nativeBridge.localBookScan.scanBooks()
      await writeSetting(
        SETTINGS.bookScanCache,
        JSON.stringify({ v: BOOK_SCAN_CACHE_VERSION, files, info }),
      )
      await applyScanResult({ files, info })
    } catch (error) {
      const message = errorMessage(error)
      // Access can be lost between the check and the walk; this goes back to the permission
      // question in place of a plain error.
      if (message.includes('no_all_files_access')) update(ASK_PERMISSION)
      else update({ phase: 'ready', error: { message: `扫描失败：${message}` } })
    }
  }

  async function applyScanResult(scan: NonNullable<ScanState['scan']>): Promise<void> {
    // The rows are awaited before `update` is called, so the scan, its rows and the phase change
    // together.
    update({ scan, ...(await listRows(scan.files)), phase: 'ready' })
  }

  // Builds the rows anew, so states such as `imported` or `failed` from an earlier run go back to
  // `idle`. Ids that are hidden now fall out of the selection.
  async function listRows(files = get().scan?.files ?? []) {
    const rows = await refreshRowStatuses(buildScanRows(files, get().exclusions))
    return { rows, selection: idsOf(selectedRows(rows, get().selection)) }
  }

  /** Resolves to whether the list changed. Never while an import works on the rows. */
  async function saveExclusions(exclusions: ScanExclusion[]): Promise<boolean> {
    // `addScanExclusion` returns the same array for a path hidden before, so comparing by identity
    // is enough.
    if (exclusions === get().exclusions || get().phase === 'importing') return false
    update({ exclusions })
    update(await listRows())
    // Reads the store again, so if another change came in while the rows were built, the newer
    // list is written and not this one.
    await writeSetting(SETTINGS.bookScanExclusions, serializeExclusions(get().exclusions))
    return true
  }

  return {
    checkAccess,
    requestPermission,
    rescan,
    excludePath: (entry: ScanExclusion) =>
      saveExclusions(addScanExclusion(get().exclusions, entry)),
    restoreExclusion: (entry: ScanExclusion) =>
      saveExclusions(removeExclusion(get().exclusions, entry)),
    clearExclusions: () => saveExclusions([]),
  }
}
