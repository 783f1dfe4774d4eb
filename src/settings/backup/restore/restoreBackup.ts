import {
  type Card,
  db,
  deleteUnnamedFiles,
  inBookQueue,
  inImportQueue,
  packCardKey,
  rebuildBookShelf,
  savePackage,
} from '../../../db/database'
import { announceBackupRestored } from '../../../db/restoreEvent'
import { readPackCards } from '../../../decks/pack/importApkg'
import { rereadText } from '../../../library/import/rereadText'
import { errorMessage } from '../../../utils/errorMessage'
import { dropCoverageCache } from '../../../vocab/coverage/coverageCache'
import type { BackupPackageEntry, BackupState } from '../backupFormat'
import { runAsOnlyRestore } from '../backupManager'
import { damagedBackupError } from '../backupValidation'
import { withMovedPlaces } from './movePlaces'
import type { ParsedBackup } from './readBackupFile'
import { restoreBooks } from './restoreBooks'
import type { PackCards } from './restoreCards'
import { restoreLegacyBackup } from './restoreLegacyBackup'
import { restoreMedia } from './restoreMedia'
import {
  type ReportStep,
  type RestoreListener,
  type RestoreResult,
  withoutFutureTimes,
} from './restoreSteps'
import { restoreStudyStateWithRollback } from './restoreStudyState'
import { type UnpackedFiles, unpackFolders } from './unpackFolders'

interface RestoreOptions {
  onProgress?: RestoreListener
  /** Books that the user allowed to be taken out of the trash. */
  restoreTrashedIds?: number[]
}

/** Merges a backup into the database; one in the legacy layout replaces the tables it holds. */
export async function restoreBackup(
  backup: ParsedBackup,
  { onProgress = () => {}, restoreTrashedIds = [] }: RestoreOptions = {},
): Promise<RestoreResult> {
  try {
    const report: ReportStep = (current, message) =>
      onProgress({ stage: 'importing', current, total: 100, message })
    const restore = async () => {
      try {
        return await (backup.state
          ? mergeBackup(backup, backup.state, restoreTrashedIds, report)
          : restoreLegacyBackup(backup.zip, onProgress))
      } finally {
        await refreshDerivedData()
      }
    }
    // Waits for running imports of card packs and books: both would add what they hold.
    const result = await runAsOnlyRestore(() => inImportQueue(() => inBookQueue(restore)))
    onProgress({ stage: 'done', current: 100, total: 100, message: '导入完成', result })
    return result
  } catch (error) {
    onProgress({
      stage: 'error',
      current: 0,
      total: 100,
      message: `导入失败: ${errorMessage(error)}`,
    })
    throw error
  }
}

async function refreshDerivedData(): Promise<void> {
  await rebuildBookShelf().catch(() => {})
  // Kept in local storage, so it must go also when the bookstore's code is not loaded to listen.
  dropCoverageCache()
  announceBackupRestored()
}

/** Packs, books and media stay when a later stage fails; the next attempt finds them there. */
async function mergeBackup(
  { zip, manifest }: ParsedBackup,
  state: BackupState,
  restoreTrashedIds: number[],
  report: ReportStep,
): Promise<RestoreResult> {
  const files = await unpackFolders(zip, ['apkg', 'books', 'media'], report)
  // Without its file a book's staged words, highlights and place would be left out unnoticed.
  const lost = manifest.sourceBooks.find(
    (book) => !files.books.has(book.entryName || book.filename),
  )
  if (lost) throw damagedBackupError(lost.filename)

  const hadCards = (await db.cards.count()) > 0
  report(0, 'Step 1/3: 导入卡包 (APKG)…')
  const packCards = await readMissingContent(state, files.apkg)
  const importedPackages = await restorePacks(files.apkg, manifest.sourcePackages, report)

  report(25, 'Step 2/3: 导入电子书 (EPUB)…')
  const { bookIdsByEntry, moversByEntry, addedBooks } = await restoreBooks(
    files.books,
    manifest.sourceBooks,
    restoreTrashedIds,
    report,
  )

  report(50, '恢复媒体文件…')
  const media = await restoreMedia(files.media, manifest.sourceMedia, state, report)

  report(66, 'Step 3/3: 恢复学习状态…')
  const placed = withMovedPlaces({ ...state, cardSchedule: media.cards }, moversByEntry)
  const counts = await restoreStudyStateWithRollback(
    withPastTimes(placed, Date.parse(manifest.exportedAt)),
    { bookIdsByEntry, packCards, hadCards },
    report,
  )
  // An old backup brings the rules back that garbled a text. Now its marks are known, which would forbid it.
  for (const id of bookIdsByEntry.values()) {
    await rereadText(id).catch((error) => console.error('[backupManager] reread failed:', error))
  }
  // Where the device's own state of a card is newer, nothing names the files that came for it.
  if (media.newNames.size > 0) await deleteUnnamedFiles(media.newNames.values())
  return { ...counts, importedPackages, importedBooks: bookIdsByEntry.size, addedBooks }
}

function withPastTimes(state: BackupState, exportedAt: number): BackupState {
  const now = Date.now()
  const latest = Math.min(exportedAt || now, now)
  const lists = Object.entries(state).map(([name, rows]) => [
    name,
    Array.isArray(rows) ? rows.map((row) => withoutFutureTimes(row, now, latest)) : rows,
  ])
  return Object.fromEntries(lists)
}

/**
 * The cards themselves are in the backup's list, which the user may have thinned out since the pack
 * was imported. Older backups lack the words of pack cards, which only the packs can tell.
 */
async function readMissingContent(
  { cardSchedule }: BackupState,
  packs: UnpackedFiles,
): Promise<PackCards> {
  const packCards = new Map<string, Partial<Card>>()
  const listed = cardSchedule.filter(({ guid }) => guid)
  if (listed.length === 0 || listed.some(({ word }) => word)) return packCards
  for (const [name, pack] of packs) {
    try {
      for (const card of await readPackCards(pack)) packCards.set(packCardKey(card.guid!), card)
    } catch (error) {
      console.warn('[backupManager] no words from', name, error)
    }
  }
  return packCards
}

async function restorePacks(
  files: UnpackedFiles,
  listed: BackupPackageEntry[],
  report: ReportStep,
): Promise<number> {
  const names = [...files.keys()].filter((name) => name.endsWith('.apkg'))
  for (const [at, name] of names.entries()) {
    const pack = files.get(name)!
    const info = listed.find(({ filename }) => filename === name)
    const deckNames = Array.isArray(info?.deckNames) ? info.deckNames.map(String) : []
    await savePackage(name, pack, deckNames, info?.importedAt)
    files.delete(name)
    report(Math.round((25 * (at + 1)) / names.length), `Step 1/3: 卡包 ${at + 1}/${names.length}`)
  }
  return names.length
}
