/*
 * Measures saving the listening place for a book with a large file, against a bare read and write
 * of the same progress record. `setup` must run first, because both sides work on the record it
 * stores.
 */
import type { Bench } from '../../../../scripts/bench/bench'
import { bareTransaction } from '../../../db/__bench__/bareTransaction'
import { db, saveEpubProgress } from '../../../db/database'
import { saveTtsPosition } from '../listenPosition'

const BOOK_ID = 4711
const position = { sectionIndex: 3, anchor: 'Call me Ishmael. Some years' }
/**
 * Rises with each round, so that every save writes a different place.
 */
let sentenceIndex = 0

export const listening: Bench = {
  name: 'listening: keeping the place after a sentence of a 5 MB book',
  rounds: 100,
  async setup() {
    const about = { title: 'Novel', author: '', coverUrl: '', filename: 'novel.epub', addedAt: 1 }
    const data = new Blob([new Uint8Array(5_000_000)])
    await db.books.put({ id: BOOK_ID, ...about, data, size: data.size })
    const place = {
      cfi: '',
      percentage: 0,
      chapterTitle: '',
      bookCurrentPage: 1,
      bookTotalPages: 9,
    }
    // The bare side reads this record and puts it back, so it must exist beforehand.
    await saveEpubProgress(BOOK_ID, place)
  },
  ours: () => saveTtsPosition(BOOK_ID, { ...position, sentenceIndex: sentenceIndex++ }),
  bare: () =>
    bareTransaction('readwrite', ['epubProgress'], ([places]) => {
      // The put is issued inside the read's success handler, while the transaction is still
      // active.
      places!.get(BOOK_ID).onsuccess = ({ target }) => {
        places!.put((target as IDBRequest).result)
      }
    }),
  teardown: () => db.books.delete(BOOK_ID),
}
