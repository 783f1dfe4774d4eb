import {
  db,
  dropBookCaches,
  rebuildBookShelf,
  savePackage,
  storeMediaFiles,
} from '../../../db/database'
import { announceBackupRestored } from '../../../db/restoreEvent'
import { importApkg } from '../../../decks/pack/importApkg'
import { getMimeType } from '../../../decks/pack/packMedia'
import { invalidateAllPrefetchCaches } from '../../../platform/prefetch/keyedPrefetchCache'
import { errorMessage } from '../../../utils/errorMessage'
import type { BackupMediaEntry, BackupPackageEntry, BackupState } from '../backupFormat'
import { isExporting } from '../backupManager'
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

let isRestoring = false

/** Merges a backup into the database; one in the legacy layout replaces the tables it holds. */
export async function restoreBackup(
  backup: ParsedBackup,
  { onProgress = () => {}, restoreTrashedIds = [] }: RestoreOptions = {},
): Promise<RestoreResult> {
  try {
    const result = await runExclusively(() =>
      backup.state
        ? mergeBackup(backup, backup.state, restoreTrashedIds, (current, message) =>
            onProgress({ stage: 'importing', current, total: 100, message }),
          )
        : restoreLegacyBackup(backup.zip, onProgress),
    )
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

async function runExclusively(restore: () => Promise<RestoreResult>): Promise<RestoreResult> {
  if (isExporting()) throw new Error('正在导出备份，请等导出完成后再恢复')
  if (isRestoring) throw new Error('已有恢复任务在进行中')
  isRestoring = true
  try {
    const result = await restore()
    localStorage.removeItem(OWN_CARDS_MARK_KEY)
    return result
  } finally {
    await rebuildBookShelf().catch(() => {})
    // A parked reader would go on showing its old place and highlights.
    for (const id of await db.books
      .toCollection()
      .primaryKeys()
      .catch(() => []))
      dropBookCaches(id)
    invalidateAllPrefetchCaches()
    announceBackupRestored()
    isRestoring = false
  }
}

/** Decks, packs, books and media stay when a later stage fails; the next attempt finds them there. */
async function mergeBackup(
  { zip, manifest }: ParsedBackup,
  state: BackupState,
  restoreTrashedIds: number[],
  report: ReportStep,
): Promise<RestoreResult> {
  const files = await unpackFolders(zip, ['apkg', 'books', 'media'], report)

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
  const mark = localStorage.getItem(OWN_CARDS_MARK_KEY) ?? String(highestId)
  localStorage.setItem(OWN_CARDS_MARK_KEY, mark)
  return Number(mark)
}

async function restorePacks(
  files: UnpackedFiles,
  listed: BackupPackageEntry[],
  report: ReportStep,
): Promise<number> {
  const names = [...files.keys()].filter((name) => name.endsWith('.apkg'))
  for (const [at, name] of names.entries()) {
    const pack = files.get(name)!
    const decks = await importApkg(pack)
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
