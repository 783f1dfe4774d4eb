/*
 * Checks that a highlight and a bookmark made under one reading of a text file still point at the
 * same words after a backup is restored over a copy of the book that was imported afresh. Each
 * case marks words in the altered reading, exports, wipes the database, imports the file again and
 * restores. A second half restores both exports into an empty database. The tests share one
 * database, so it is wiped before each.
 */
import { beforeEach, expect, test } from 'vitest'
import { chapterMarkup } from '../../../../engine/src/txt/chapterMarkup'
import { exportFile, restoreFile, wipeDatabase } from '../../../../tests/fixtures/backup'
import {
  addEpubBookmark,
  addHighlight,
  type Book,
  bookDataToArrayBuffer,
  db,
  saveEpubProgress,
} from '../../../db/database'
import { importBook } from '../../../library/import/importBook'
import { readText } from '../../../library/import/rereadText'
import { cfiSpineIndex, toRangeFromCfi } from '../../../reader/cfi'
import { analysisOf, saveBookAnalysis } from '../../../vocab/bookAnalysis'

const LINE = 'The keeper of the light had not slept since the storm took the\n'
/**
 * Single newlines tie the repeated lines to the lantern line, so the way lines are folded decides
 * which paragraph holds it and at what offset.
 */
const PARTS = ['One', 'Two'].map(
  (part) =>
    `Chapter ${part}\n\n“Who?” “${part}.”  “Who?”\n\n${LINE.repeat(3)}lantern ${part} away.\n\n`,
)
const PROFILE = { totalTokens: 9, lemmaFreq: {}, sectionCount: 1, analyzerVersion: 1 }
const UTF_8 = new TextEncoder().encode(PARTS.join(''))
const BIG5_QUOTES = new Map([
  ['“', '\xa1\xa7'],
  ['”', '\xa1\xa8'],
])
/**
 * Each quote becomes two characters below 256 first, because a byte array would cut a larger code
 * down to its low eight bits.
 */
const BIG5 = Uint8Array.from(
  PARTS.join('').replace(/[“”]/g, (quote) => BIG5_QUOTES.get(quote)!),
  (letter) => letter.charCodeAt(0),
)

async function chaptersOf(book: Book) {
  return readText(book, await bookDataToArrayBuffer(book.data)).chapters
}

/** As the reader would mark them. */
async function rangeOf(book: Book, words: string): Promise<string> {
  const chapters = await chaptersOf(book)
  const section = chapters.findIndex(({ paragraphs }) => paragraphs.join().includes(words))
  const line = chapters[section]!.paragraphs.findIndex((text) => text.includes(words))
  const start = chapters[section]!.paragraphs[line]!.indexOf(words)
  const element = `/6/${2 * section + 2}!/4/${2 * line + 4}`
  return `epubcfi(${element},/1:${start},/1:${start + words.length})`
}

async function markedWords() {
  const [book] = await db.books.toArray()
  const chapters = await chaptersOf(book!)
  const marks = await db.epubHighlights.toArray()
  return marks.map(({ cfiRange }) => {
    const markup = chapterMarkup(chapters[cfiSpineIndex(cfiRange)!]!, {
      isArticle: false,
      markForms: [],
    })
    const chapter = new DOMParser().parseFromString(markup, 'text/html')
    return toRangeFromCfi(chapter, cfiRange)?.toString()
  })
}

beforeEach(wipeDatabase)

// The last list holds the words marked and, where they differ, the words expected here. Bytes A1
// A7 read one by one are ¡§, which the mark should lose.
test.each<[string, Uint8Array<ArrayBuffer>, Partial<Book>, string[]]>([
  ['fewer chapters', UTF_8, { txtRuleVersion: 'txt-rules-1' }, ['lantern Two']],
  ['other letters', BIG5, { txtRuleVersion: 'txt-rules-1' }, ['¡§Two.¡¨', 'Two']],
  ['other lines', UTF_8, { txtFoldStyle: 'preserve' }, ['lantern Two']],
])(
  'marks in a text read with %s come to their words in one that was opened here',
  async (_, bytes, reading, [words, wordsHere = words]) => {
    const file = new File([bytes], 'Light.txt')
    const openBook = async () => {
      const { bookId } = await importBook(file, 'txt')
      const place = { cfi: 'epubcfi(/6/2!/4/4)', percentage: 0, chapterTitle: '' }
      await saveEpubProgress(bookId, { ...place, bookCurrentPage: 1, bookTotalPages: 9 })
      return bookId
    }
    const bookId = await openBook()
    // Must come before rangeOf, which reads the text again from this record.
    await db.books.update(bookId, { ...reading, data: new Blob([bytes]) })
    const book = (await db.books.get(bookId))!
    const cfiRange = await rangeOf(book, words!)
    await addHighlight({ bookId, cfiRange, text: words!, note: '', color: 'blue' })
    // Cuts the range to its paragraph. The chapter and title are deliberately stale, so the
    // restore has to work them out again.
    const [cfi, chapterHref] = [cfiRange.replace(/,.*/, ')'), 'txt-0']
    const bookmark = { cfi, chapterHref, chapterTitle: 'Light', pageAtSave: null }
    await addEpubBookmark({ ...bookmark, bookId, chapterFraction: 0.9 })
    await saveBookAnalysis(analysisOf(bookId, { ...PROFILE, sectionWords: [9] }))
    const old = await exportFile()

    await wipeDatabase()
    await openBook()
    // The second pass shows that restoring the same file twice adds no duplicates.
    for (const _ of ['once', 'again']) {
      await restoreFile(old)
      expect(await markedWords()).toEqual([wordsHere])
      expect(await db.epubBookmarks.toArray()).toMatchObject([
        { chapterTitle: 'Chapter Two', chapterHref: 'txt-1' },
      ])
      expect(await db.bookAnalysis.count()).toBe(0)
    }
    const joined = await exportFile()
    await wipeDatabase()
    await restoreFile(old)
    await restoreFile(joined)
    // Here the book arrives with its old reading, so the mark keeps its old words and the moved
    // copy joins it.
    expect(await markedWords()).toEqual([words])
    expect(await db.epubBookmarks.count()).toBe(1)
  },
)
