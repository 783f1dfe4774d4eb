import {
  bookDataToArrayBuffer,
  type EpubProgress,
  getArticle,
  getBook,
  touchBookOpened,
} from '../../db/database'
import { singleFlight } from '../../utils/async'
import type { LayoutKind } from '../appearance/readerStyle'
import { readSavedProgress } from '../tracking/progressSaving'
import { type CachedBook, getBookDataCache, putBookDataCache } from './bookCaches'

/** Everything that is read from the database before a book can be shown. */
export interface OpenBook extends CachedBook {
  kind: LayoutKind
  savedProgress: EpubProgress | null
  /** Only for a daily article. */
  article?: ArticleMeta
}

export interface ArticleMeta {
  wordCount: number
  /** How many words the quiz at the article's end asks for, and those of them that the text holds. */
  targetCount: number
  targetWords: string[]
}

/** Null when the book or its file is gone. */
export async function openBook(bookId: number): Promise<OpenBook | null> {
  const [book, savedProgress] = await Promise.all([loadBookData(bookId), readSavedProgress(bookId)])
  if (!book) return null
  // The shelf's order is not worth a book that doesn't open.
  touchBookOpened(bookId).catch(() => {})
  const { articleDateKey, journalId } = book.meta
  return {
    ...book,
    kind: articleDateKey || journalId ? 'article' : 'book',
    savedProgress,
    article: articleDateKey ? await readArticleMeta(articleDateKey) : undefined,
  }
}

export const loadBookData = singleFlight(
  async (bookId: number): Promise<CachedBook | null> => {
    const cached = getBookDataCache(bookId)
    if (cached) return cached
    const record = await getBook(bookId)
    if (!record?.data) return null
    const { data, ...meta } = record
    const book = { meta, data: await bookDataToArrayBuffer(data) }
    if (!book.data.byteLength) return null
    putBookDataCache(bookId, book)
    return book
  },
  (bookId) => bookId,
)

async function readArticleMeta(dateKey: string): Promise<ArticleMeta | undefined> {
  const article = await getArticle(dateKey)
  if (!article) return
  return {
    wordCount: countEnglishWords(article.body),
    targetCount: article.words.length,
    targetWords: article.words.filter((word) => (article.hits[word] ?? 0) > 0),
  }
}

function countEnglishWords(text: string): number {
  return text.split(/\s+/).filter((piece) => /[a-z]/i.test(piece)).length
}
