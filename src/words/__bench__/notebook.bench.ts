import type { Bench } from '../../../scripts/bench/bench'
import { manySavedWords } from '../../../tests/fixtures/savedWord'
import { bareTransaction } from '../../db/__bench__/bareTransaction'
import {
  DEFAULT_FILTERS,
  db,
  getStagedWordsFilteredPage,
  type StagedWordFilter,
} from '../../db/database'

const WORD_COUNT = 20_000
const PAGE_SIZE = 40

async function setup(): Promise<void> {
  if ((await db.stagedWords.count()) === WORD_COUNT) return
  await db.stagedWords.clear()
  await db.stagedWords.bulkAdd(manySavedWords(WORD_COUNT))
}

function firstPageOf(fields: Partial<StagedWordFilter>) {
  return () => getStagedWordsFilteredPage({ ...DEFAULT_FILTERS, ...fields }, 0, PAGE_SIZE)
}

function bareRead(read: (words: IDBObjectStore) => void) {
  return () => bareTransaction('readonly', ['stagedWords'], ([words]) => read(words!))
}

function readPage(words: IDBObjectStore): void {
  words.index('createdAt').getAllKeys()
  for (let at = 0; at < PAGE_SIZE; at++) words.get(WORD_COUNT - at)
}

export const firstPage: Bench = {
  name: 'notebook: the first page of 20,000 saved words',
  setup,
  ours: firstPageOf({}),
  bare: bareRead(readPage),
}

export const filter: Bench = {
  name: "notebook: one book's words without a card",
  setup,
  ours: firstPageOf({ bookId: 3, cardStatus: 'uncarded' }),
  bare: bareRead((words) => {
    words.index('bookId').getAllKeys(3)
    words.index('cardId').getAllKeys()
    readPage(words)
  }),
}

export const search: Bench = {
  name: 'notebook: a search for a misspelt word',
  rounds: 5,
  setup,
  ours: firstPageOf({ query: 'recieve' }),
  bare: bareRead((words) => {
    words.index('createdAt').getAllKeys()
    // Records are decoded only when the result is read.
    const all = words.getAll()
    all.onsuccess = () => all.result
  }),
}
