import { bookFormatFromFileName } from '../../../db/books/bookFiles'
import {
  ARTICLE_AUTHOR,
  type Book,
  bookFormatOf,
  copyBookFile,
  db,
  dropBookCaches,
  isRetired,
  isShelfBook,
  isTrashed,
  type NewRecord,
  restoreBook,
  shelfBookOf,
  txtFoldStyleOf,
  txtRuleVersionOf,
} from '../../../db/database'
import { type BackupBookEntry, type BackupContents, BOOK_FIELDS, pickFields } from '../backupFormat'
import type { ReportStep } from './restoreSteps'
import type { UnpackedFiles } from './unpackFolders'

type BookInfo = Partial<BackupBookEntry> & Pick<BackupBookEntry, 'filename'>

/** Daily articles repeat their titles; only the date in the file name tells them apart. */
const ARTICLE_FILE = /^article-(\d{4}-\d{2}-\d{2})\.txt$/

/** The books in the trash that a restore would take for books of the backup. */
export async function findTrashedBackupBooks({ sourceBooks }: BackupContents): Promise<Book[]> {
  const withFile = sourceBooks.filter((book) => !isRetired(book))
  return [...(await matchBooks(withFile)).values()].filter(isTrashed)
}

/** Adds the books that the device lacks; resolves with every book's id here by its entry name. */
export async function restoreBooks(
  files: UnpackedFiles,
  listed: BackupBookEntry[],
  restoreTrashedIds: number[],
  report: ReportStep,
): Promise<{ bookIdsByEntry: Map<string, number>; addedBooks: number }> {
  const infos = new Map(listed.map((info) => [info.entryName || info.filename, info]))
  const books = [...files.keys()].map((entryName) => {
    const info = infos.get(entryName)
    const filename = info?.filename || entryName
    return { ...articleFields(filename, info?.author), ...info, entryName, filename }
  })
  const matches = await matchBooks(books)
  const ids = new Map<string, number>()
  let addedBooks = 0
  for (const book of books) {
    const data = files.get(book.entryName)!
    const match = matches.get(book)
    if (!isRetired(book)) {
      if (isShelfBook(book) && (!match || isRetired(match))) addedBooks += 1
      if (match && (isRetired(match) || (isTrashed(match) && restoreTrashedIds.includes(match.id))))
        await restoreBook(match.id, match.fileDropped ? data : undefined)
    }
    if (match) await takeTextRules(match, book)
    ids.set(book.entryName, match?.id ?? (await addBook(book, data)))
    files.delete(book.entryName)
    report(
      25 + Math.round((25 * ids.size) / books.length),
      `Step 2/3: 电子书 ${ids.size}/${books.length}`,
    )
  }
  return { bookIdsByEntry: ids, addedBooks }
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

/** The backup's places count what its rules made of the text, so an unread copy here follows them. */
async function takeTextRules(book: Book, info: BookInfo): Promise<void> {
  const isSame =
    txtRuleVersionOf(book) === txtRuleVersionOf(info) &&
    txtFoldStyleOf(book) === txtFoldStyleOf(info)
  if (isSame || bookFormatOf(book) !== 'txt' || (await db.epubProgress.get(book.id))) return
  const { txtRuleVersion, txtFoldStyle } = info
  await db.books.update(book.id, { txtRuleVersion, txtFoldStyle, ...(await copyBookFile(book.id)) })
  dropBookCaches(book.id)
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
