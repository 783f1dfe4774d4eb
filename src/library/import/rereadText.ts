import {
  type Book,
  bookDataToArrayBuffer,
  bookFormatOf,
  db,
  dropBookCaches,
  type EpubProgress,
  txtFoldStyleOf,
  txtRuleVersionOf,
} from '../../db/database'
import { safeCompareCfi } from '../../reader/cfi'
import { TXT_RULE_VERSION, type TxtRuleVersion } from '../../utils/txt/ruleVersion'
import { decodeBookText, parseTxtBook, type TxtChapter } from '../../utils/txt/txtChapters'

/** "marked" is a text that stays as it is for its marks and kept words: their places count its letters. */
export type Rereading = 'reread' | 'marked' | 'unchanged'

/** Reads a stored text by today's rules, which know more encodings and headings than former ones. */
export async function rereadText(bookId: number): Promise<Rereading> {
  const book = await db.books.get(bookId)
  if (!book || bookFormatOf(book) !== 'txt') return 'unchanged'
  if (txtRuleVersionOf(book) === TXT_RULE_VERSION) return 'unchanged'
  const bytes = await bookDataToArrayBuffer(book.data)
  const former = readText(book, bytes, txtRuleVersionOf(book)).chapters
  const { chapters, encoding } = readText(book, bytes, TXT_RULE_VERSION)
  if (JSON.stringify(chapters) === JSON.stringify(former)) return 'unchanged'

  const marks = [db.epubHighlights, db.epubBookmarks, db.stagedWords]
  const tables = [db.books, db.epubProgress, db.bookAnalysis, ...marks]
  const isReread = await db.transaction('rw', tables, async () => {
    const counts = marks.map((table) => table.where({ bookId }).count())
    if ((await Promise.all(counts)).some(Boolean)) return false
    const data = new Blob([bytes])
    await db.books.update(bookId, { data, encoding, txtRuleVersion: TXT_RULE_VERSION })
    const place = await db.epubProgress.get(bookId)
    if (place) await db.epubProgress.put(movePlace(place, former, chapters))
    await db.bookAnalysis.delete(bookId)
    return true
  })
  if (!isReread) return 'marked'
  dropBookCaches(bookId)
  return 'reread'
}

function readText(book: Book, bytes: ArrayBuffer, ruleVersion: TxtRuleVersion) {
  const { text, encoding } = decodeBookText(bytes, ruleVersion)
  const foldStyle = txtFoldStyleOf(book)
  const { chapters } = parseTxtBook(text, { fallbackTitle: book.title, foldStyle, ruleVersion })
  return { chapters, encoding }
}

/** To the same line, or to one as far into the book where lines were joined otherwise. */
function movePlace(place: EpubProgress, from: TxtChapter[], to: TxtChapter[]): EpubProgress {
  const former = linesOf(from)
  const lines = linesOf(to)
  const reached = former.findLastIndex(({ cfi }) => (safeCompareCfi(cfi, place.cfi) ?? 1) <= 0)
  const line = lines[Math.floor((Math.max(reached, 0) * lines.length) / former.length)]
  return { ...place, ...line, fraction: null, scrollTop: null, ttsPosition: '' }
}

/** Where the reader shows each line of the text; a made-up title is none. */
function linesOf(chapters: TxtChapter[]): Pick<EpubProgress, 'cfi' | 'chapterTitle'>[] {
  return chapters.flatMap(({ title: chapterTitle, start, bodyStart, paragraphs }, section) => {
    const elements = [chapterTitle, ...paragraphs].map((_, element) => ({
      cfi: `epubcfi(/6/${2 * section + 2}!/4/${2 * element + 2})`,
      chapterTitle,
    }))
    return bodyStart > start ? elements : elements.slice(1)
  })
}
