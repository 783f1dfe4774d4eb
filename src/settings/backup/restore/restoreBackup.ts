import {
  db,
  inImportQueue,
  rebuildBookShelf,
  savePackage,
  storeMediaFiles,
} from '../../../db/database'
import { announceBackupRestored } from '../../../db/restoreEvent'
import { addPack } from '../../../decks/pack/importApkg'
import { getMimeType } from '../../../decks/pack/packMedia'
import { errorMessage } from '../../../utils/errorMessage'
import {
  readCachedJson,
  removeCachedJson,
  writeCachedJson,
} from '../../../utils/network/cachedJson'
import { dropCoverageCache } from '../../../vocab/coverage/coverageCache'
import type { BackupMediaEntry, BackupPackageEntry, BackupState } from '../backupFormat'
import { runAsOnlyRestore } from '../backupManager'
import { damagedBackupError } from '../backupValidation'
import { mergeDeckTree } from './mergeDeckTree'
import type { ParsedBackup } from './readBackupFile'
import { restoreBooks } from './restoreBooks'
import { restoreLegacyBackup } from './restoreLegacyBackup'
import type { ReportStep, RestoreListener, RestoreResult } from './restoreSteps'
import { restoreStudyStateWithRollback } from './restoreStudyState'
import { type UnpackedFiles, unpackFolders } from './unpackFolders'

interface RestoreOptions {
  onProgress?: RestoreListener
  /** Books that the user allowed to be taken out of the trash. */
  restoreTrashedIds?: number[]
}

const MEDIA_FILES_PER_WRITE = 50
const OWN_CARDS_MARK_KEY = 'vesk_restore_last_own_card'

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
        const counts = await (backup.state
          ? mergeBackup(backup, backup.state, restoreTrashedIds, report)
          : restoreLegacyBackup(backup.zip, onProgress))
        removeCachedJson(OWN_CARDS_MARK_KEY)
        return counts
      } finally {
        await refreshDerivedData()
      }
    }
    // After a running import of a card pack, whose cards both would add.
    const result = await runAsOnlyRestore(() => inImportQueue(restore))
    onProgress({ stage: 'done', current: 100, total: 100, message: '导入完成' })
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

/** Decks, packs, books and media stay when a later stage fails; the next attempt finds them there. */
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

  report(0, 'Step 0: 恢复牌组结构…')
  const deckIds = await mergeDeckTree(state.decks)

  report(0, 'Step 1/3: 导入卡包 (APKG)…')
  const lastOwnCardId = await markOwnCards()
  const importedPackages = await restorePacks(files.apkg, manifest.sourcePackages, report)

  report(25, 'Step 2/3: 导入电子书 (EPUB)…')
  const bookIdsByEntry = await restoreBooks(
    files.books,
    manifest.sourceBooks,
    restoreTrashedIds,
    report,
  )

  report(50, '恢复媒体文件…')
  await restoreMedia(files.media, manifest.sourceMedia, report)

  report(66, 'Step 3/3: 恢复学习状态…')
  const counts = await restoreStudyStateWithRollback(
    state,
    { deckIds, bookIdsByEntry, lastOwnCardId },
    report,
  )
  return { ...counts, importedPackages, importedBooks: bookIdsByEntry.size }
}

/**
 * The highest card id before the packs come in. It is kept until a restore succeeds: a retry must
 * not take the pack cards of a failed attempt for cards that the user has arranged.
 */
async function markOwnCards(): Promise<number> {
  const [highestId = 0] = await db.cards.reverse().limit(1).primaryKeys()
  const earlierMark = readCachedJson(OWN_CARDS_MARK_KEY)
  if (typeof earlierMark === 'number') return earlierMark
  writeCachedJson(OWN_CARDS_MARK_KEY, highestId)
  return highestId
}

async function restorePacks(
  files: UnpackedFiles,
  listed: BackupPackageEntry[],
  report: ReportStep,
): Promise<number> {
  const names = [...files.keys()].filter((name) => name.endsWith('.apkg'))
  for (const [at, name] of names.entries()) {
    const pack = files.get(name)!
    // A legacy restore keeps a pack without its bytes; its cards come back with the study state.
    const decks = pack.size > 0 ? await addPack(pack) : []
    const info = listed.find(({ filename }) => filename === name)
    const deckNames =
      Array.isArray(info?.deckNames) && info.deckNames.length > 0
        ? info.deckNames.map(String)
        : decks.map(({ deckId }) => `牌组 #${deckId}`)
    await savePackage(name, pack, deckNames, info?.importedAt)
    files.delete(name)
    report(Math.round((25 * (at + 1)) / names.length), `Step 1/3: 卡包 ${at + 1}/${names.length}`)
  }
  return names.length
}

async function restoreMedia(
  files: UnpackedFiles,
  listed: BackupMediaEntry[],
  report: ReportStep,
): Promise<void> {
  const infos = new Map(listed.map((info) => [info.filename, info]))
  const names = [...files.keys()]
  for (let start = 0; start < names.length; start += MEDIA_FILES_PER_WRITE) {
    const batch = names.slice(start, start + MEDIA_FILES_PER_WRITE)
    await storeMediaFiles(
      batch.map((filename) => ({
        filename,
        bytes: files.get(filename)!,
        mimeType: infos.get(filename)?.mimeType || getMimeType(filename),
        createdAt: infos.get(filename)?.createdAt,
      })),
    )
    for (const name of batch) files.delete(name)
    const done = start + batch.length
    report(50 + Math.round((16 * done) / names.length), `恢复媒体 ${done}/${names.length}`)
  }
}
