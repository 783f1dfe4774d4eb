import { bookFormatFromFileName } from '../../../db/books/bookFiles'
import {
  ARTICLE_AUTHOR,
  type Book,
  bookDataToArrayBuffer,
  bookFormatOf,
  copyBookFile,
  db,
  dropBookCaches,
  hasUserMarks,
  isRetired,
  isShelfBook,
  isTrashed,
  type NewRecord,
  restoreBook,
  shelfBookOf,
  txtFoldStyleOf,
  txtRuleVersionOf,
} from '../../../db/database'
import { readText, rereadText } from '../../../library/import/rereadText'
import { createPlaceMover, type MovePlace } from '../../../library/import/textPlaces'
import { type BackupBookEntry, type BackupContents, BOOK_FIELDS, pickFields } from '../backupFormat'
import type { ReportStep } from './restoreSteps'
import type { UnpackedFiles } from './unpackFolders'

type BookInfo = Partial<BackupBookEntry> & Pick<BackupBookEntry, 'filename'>

export interface RestoredBooks {
  /** The books' ids here by their entry names. */
  bookIdsByEntry: Map<string, number>
  /** For the texts that are cut otherwise here than they were in the backup. */
  moversByEntry: Map<string, MovePlace>
  /** How many the device lacked. */
  addedBooks: number
}

/** Daily articles repeat their titles; only the date in the file name tells them apart. */
const ARTICLE_FILE = /^article-(\d{4}-\d{2}-\d{2})\.txt$/

/** The books in the trash that a restore would take for books of the backup. */
export async function findTrashedBackupBooks({ sourceBooks }: BackupContents): Promise<Book[]> {
  const withFile = sourceBooks.filter((book) => !isRetired(book))
  return [...(await matchBooks(withFile)).values()].filter(isTrashed)
}

/** Adds the books that the device lacks. */
export async function restoreBooks(
  files: UnpackedFiles,
  listed: BackupBookEntry[],
  restoreTrashedIds: number[],
  report: ReportStep,
): Promise<RestoredBooks> {
  const infos = new Map(listed.map((info) => [info.entryName || info.filename, info]))
  const books = [...files.keys()].map((entryName) => {
    const info = infos.get(entryName)
    const filename = info?.filename || entryName
    return { ...articleFields(filename, info?.author), ...info, entryName, filename }
  })
  const matches = await matchBooks(books)
  const ids = new Map<string, number>()
  const moversByEntry = new Map<string, MovePlace>()
  let addedBooks = 0
  for (const book of books) {
    const data = files.get(book.entryName)!
    const match = matches.get(book)
    if (!isRetired(book)) {
      if (isShelfBook(book) && (!match || isRetired(match))) addedBooks += 1
      if (match && (isRetired(match) || (isTrashed(match) && restoreTrashedIds.includes(match.id))))
        await restoreBook(match.id, match.fileDropped ? data : undefined)
    }
    const movePlace = match && (await joinTextRules(match, book, data))
    if (movePlace) moversByEntry.set(book.entryName, movePlace)
    ids.set(book.entryName, match?.id ?? (await addBook(book, data)))
    files.delete(book.entryName)
    report(
      25 + Math.round((25 * ids.size) / books.length),
      `Step 2/3: 电子书 ${ids.size}/${books.length}`,
    )
  }
  return { bookIdsByEntry: ids, moversByEntry, addedBooks }
}

/** Pairs books by title and author, each book of the device at most once. */
async function matchBooks(wanted: BookInfo[]): Promise<Map<BookInfo, Book>> {
  const stored = await db.books.toArray()
  const unclaimed = new Set([...stored.filter((book) => !isTrashed(book)), ...stored])
  const matches = new Map<BookInfo, Book>()
  // Equal file names go first, or an earlier namesake would claim a later book's own copy.
  for (const fits of [haveSameFileName, areOrdinaryBooks]) {
    for (const info of wanted.filter((info) => !matches.has(info))) {
      const match = [...unclaimed].find(
        (book) =>
          book.title === titleOf(info) && book.author === (info.author ?? '') && fits(info, book),
      )
      if (!match) continue
      matches.set(info, match)
      unclaimed.delete(match)
    }
  }
  return matches
}

function haveSameFileName(a: BookInfo, b: BookInfo): boolean {
  return a.filename === b.filename
}

function areOrdinaryBooks(...books: BookInfo[]): boolean {
  return !books.some(({ filename }) => ARTICLE_FILE.test(filename))
}

function titleOf({ title, filename }: BookInfo): string {
  return title || filename
}

/**
 * The backup's places count what its rules made of the text. An unread copy here takes these rules; for
 * one that has places of its own, this resolves with what moves the backup's.
 */
async function joinTextRules(
  { id, fileDropped, data }: Book,
  info: BookInfo,
  theirs: Blob,
): Promise<MovePlace | undefined> {
  const isUnread = !(await db.epubProgress.get(id)) && !(await hasUserMarks(id))
  if (!isUnread) await rereadText(id)
  const book = await db.books.get(id)
  const { txtRuleVersion, txtFoldStyle } = info
  const isSame =
    !book ||
    bookFormatOf(book) !== 'txt' ||
    (txtRuleVersionOf(book) === txtRuleVersionOf(info) &&
      txtFoldStyleOf(book) === txtFoldStyleOf(info))
  if (isSame) return undefined
  if (isUnread) {
    await db.books.update(id, { txtRuleVersion, txtFoldStyle, ...(await copyBookFile(id)) })
    dropBookCaches(id)
    return undefined
  }
  const bytes = await bookDataToArrayBuffer(fileDropped ? theirs : data)
  const [from, to] = [{ ...book, txtRuleVersion, txtFoldStyle }, book].map(
    (reading) => readText(reading, bytes).chapters,
  )
  return createPlaceMover(from!, to!)
}

/** A book and its place on the shelf appear together, also when the restore is broken off. */
function addBook(info: BookInfo, data: Blob): Promise<number> {
  const { lastOpenedAt, ...book } = newBook(info, data)
  return db.transaction('rw', db.books, db.bookShelf, async () => {
    const id = await db.books.add(book)
    const entry = shelfBookOf({ ...book, id, lastOpenedAt })
    if (entry) await db.bookShelf.put(entry)
    return id
  })
}

function newBook(info: BookInfo, data: Blob): NewRecord<Book> {
  const formatByName = bookFormatFromFileName(info.filename) ?? 'epub'
  return {
    ...pickFields(info, BOOK_FIELDS),
    title: titleOf(info),
    author: info.author ?? '',
    coverUrl: info.coverUrl ?? '',
    coverThumbnail: info.coverThumbnail ?? '',
    data,
    size: info.size && info.size > 0 ? info.size : data.size,
    addedAt: info.addedAt ?? Date.now(),
    // A PDF is stored as its recognised text.
    format: info.format ?? (formatByName === 'pdf' ? 'txt' : formatByName),
  }
}

/** Older backups don't tell that a book is a daily article, which has no place on the shelf. */
function articleFields(filename: string, author?: string): Pick<Book, 'source' | 'articleDateKey'> {
  const [, articleDateKey] = ARTICLE_FILE.exec(filename) ?? []
  return articleDateKey && author === ARTICLE_AUTHOR ? { source: 'article', articleDateKey } : {}
}
