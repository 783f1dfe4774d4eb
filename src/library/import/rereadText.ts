import {
  type Book,
  bookDataToArrayBuffer,
  bookFormatOf,
  db,
  dropBookCaches,
  type EpubProgress,
  hasUserMarks,
  MARK_TABLES,
  txtFoldStyleOf,
  txtRuleVersionOf,
} from '../../db/database'
import { TXT_RULE_VERSION } from '../../utils/txt/ruleVersion'
import { decodeBookText, parseTxtBook } from '../../utils/txt/txtChapters'
import { createPlaceMover, type MovePlace } from './textPlaces'

/** "marked" is a text that stays as it is for its marks and kept words: their places count its letters. */
export type Rereading = 'reread' | 'marked' | 'unchanged'

/** Reads a stored text by today's rules, which know more encodings and headings than former ones. */
export async function rereadText(bookId: number): Promise<Rereading> {
  const book = await db.books.get(bookId)
  if (!book || bookFormatOf(book) !== 'txt') return 'unchanged'
  if (txtRuleVersionOf(book) === TXT_RULE_VERSION) return 'unchanged'
  const bytes = await bookDataToArrayBuffer(book.data)
  const former = readText(book, bytes).chapters
  const { chapters, encoding } = readText({ ...book, txtRuleVersion: TXT_RULE_VERSION }, bytes)
  if (JSON.stringify(chapters) === JSON.stringify(former)) return 'unchanged'

  const tables = [db.books, db.epubProgress, db.bookAnalysis, ...MARK_TABLES]
  const isReread = await db.transaction('rw', tables, async () => {
    if (await hasUserMarks(bookId)) return false
    const data = new Blob([bytes])
    await db.books.update(bookId, { data, encoding, txtRuleVersion: TXT_RULE_VERSION })
    const place = await db.epubProgress.get(bookId)
    const move = createPlaceMover(former, chapters)
    if (place) await db.epubProgress.put(moveProgress(place, move))
    await db.bookAnalysis.delete(bookId)
    return true
  })
  if (!isReread) return 'marked'
  dropBookCaches(bookId)
  return 'reread'
}

/** By the rules that the book names. */
export function readText(
  book: Pick<Book, 'title' | 'txtFoldStyle' | 'txtRuleVersion'>,
  bytes: ArrayBuffer,
) {
  const ruleVersion = txtRuleVersionOf(book)
  const { text, encoding } = decodeBookText(bytes, ruleVersion)
  const foldStyle = txtFoldStyleOf(book)
  const { chapters } = parseTxtBook(text, { fallbackTitle: book.title, foldStyle, ruleVersion })
  return { chapters, encoding }
}

/** To the start of its line. */
export function moveProgress(place: EpubProgress, move: MovePlace): EpubProgress {
  const moved = move(place.cfi)
  if (!moved) return place
  const { lineCfi: cfi, chapterTitle } = moved
  return { ...place, cfi, chapterTitle, fraction: null, scrollTop: null, ttsPosition: '' }
}
