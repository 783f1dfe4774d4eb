import { DICTIONARY_BOOK_ID, db, reindexNewCardOrder } from '../../../db/database'
import { type BackupState, STORED_TABLES } from '../backupFormat'
import { restoreDeletedReviews, withoutReadingStillHere } from './deletedStudyOfBackup'
import { mergeDeckTree, removeEmptiedDecks } from './mergeDeckTree'
import { type PackCards, restoreCards, restoreReviews } from './restoreCards'
import { restoreArticles, restoreReading, restoreVocabulary, restoreWords } from './restoreRecords'
import { restoreSettings, restoreTheme } from './restoreSettings'
import { type IdMap, type ReportStep, type RestoreResult, replaceRows } from './restoreSteps'

/** What the earlier stages of the restore found out. */
interface RestoredSoFar {
  bookIdsByEntry: ReadonlyMap<string, number>
  packCards: PackCards
  /** Whether the device had cards of its own before the restore. */
  hadCards: boolean
}

type StudyCounts = Omit<RestoreResult, 'importedPackages' | 'importedBooks' | 'addedBooks'>

/**
 * Merges decks, cards, reviews, settings and all other records in one transaction. The database itself
 * rolls it back, also when the disk is full or the app is killed, and no screen sees half of it.
 * Nothing in it may wait for anything but the database.
 */
export async function restoreStudyStateWithRollback(
  state: BackupState,
  soFar: RestoredSoFar,
  report: ReportStep,
): Promise<StudyCounts> {
  const tables = [...STORED_TABLES, 'cards', 'revlogs', 'books']
  const counts = await db.transaction('rw', tables, async () =>
    restoreStudyState(state, soFar, report),
  )
  restoreTheme(state.localStorage.vesk_theme)
  report(100, '状态恢复完成')
  return counts
}

async function restoreStudyState(
  state: BackupState,
  { bookIdsByEntry, packCards, hadCards }: RestoredSoFar,
  report: ReportStep,
): Promise<StudyCounts> {
  report(67, '恢复牌组结构…')
  const decks = await mergeDeckTree(state.decks)
  const { deckIds } = decks

  report(68, '构建卡片索引…')
  const { index, counts } = await restoreCards(state.cardSchedule, decks, packCards, report)
  await removeEmptiedDecks(decks, state.decks, state.cardSchedule)

  report(85, '恢复复习记录…')
  const log = await restoreReviews(state.revlogs, index, report)
  await restoreDeletedReviews(state.settings, log, index.byOldId)

  report(90, '恢复阅读进度…')
  const bookIds = translateBookIds(state.bookIdMap, bookIdsByEntry)
  await restoreReading(state, bookIds)

  report(92, '恢复设置…')
  if (counts.insertedCards > 0) await reindexNewCardOrder()
  // After the reading, which leaves the device's sum of what was deleted.
  const settings = await withoutReadingStillHere(state.settings, bookIds)
  await restoreSettings(settings, { decks: deckIds, books: bookIds, hadCards })

  report(95, '恢复页面缓存…')
  if (state.pageCache.length > 0) await replaceRows(db.pageCache, state.pageCache)

  report(97, '恢复生词与词汇量…')
  await restoreWords(state, bookIds, index)
  await restoreVocabulary(state)
  await restoreArticles(state, bookIds, index.byOldId)
  return { ...counts, addedDecks: decks.addedIds.size, insertedRevlogs: log.added.length }
}

function translateBookIds(
  entryNames: BackupState['bookIdMap'],
  bookIdsByEntry: ReadonlyMap<string, number>,
): IdMap {
  const bookIds = new Map([[DICTIONARY_BOOK_ID, DICTIONARY_BOOK_ID]])
  for (const [oldId, entryName] of Object.entries(entryNames)) {
    const id = bookIdsByEntry.get(entryName)
    if (id !== undefined) bookIds.set(Number(oldId), id)
  }
  return bookIds
}
