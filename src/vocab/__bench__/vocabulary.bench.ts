/*
 * Times book analysis, the vocabulary snapshot and the coverage estimate, each as `ours` against a
 * `bare` run that does only basic parsing, database or array work. The setups leave the word
 * table, the novel and the fingerprints in module variables, which the timed functions read
 * without a check, so a setup has to finish first. The two snapshot benches share one filled
 * database.
 */
import { strFromU8, unzipSync } from 'fflate'
import type { Bench } from '../../../scripts/bench/bench'
import { fillDatabase } from '../../../tests/fixtures/database'
import { createRandom } from '../../../tests/fixtures/random'
import { makeReadPages } from '../../../tests/fixtures/studyHistory'
import { bareTransaction } from '../../db/__bench__/bareTransaction'
import { db, rateCard } from '../../db/database'
import { buildBookFingerprint, encodeBookFingerprint } from '../bookFingerprint'
import { extractBookLemmaFreq } from '../bookTextExtractor'
import { changeLogSettled } from '../changeLog/writeQueue'
import { type CocaFrequencyTable, loadCocaFrequency } from '../cocaFrequency'
import { computeCoverageBatched } from '../coverage/coverageEstimate'
import { wordsBetweenSizes } from '../rankedWords'
import { expireVocabularySnapshot, getCachedVocabularySnapshot } from '../vocabularySnapshot'

const BASELINE = 6000
const BOOKS_READ = 20
const PAGES_PER_BOOK = 300
const EVIDENCE = ['cards', 'revlogs', 'readingExposureUnits', 'wordLookups', 'stagedWords']

let table: CocaFrequencyTable
let novel: ArrayBuffer
let codes: Map<string, string>

async function loadNovel(): Promise<void> {
  table = await loadCocaFrequency()
  novel = await (await fetch('/books/moby-dick.epub')).arrayBuffer()
}

/** 20,000 cards on real words, 200,000 review logs, and what twenty books left behind. */
async function fillEvidence(): Promise<void> {
  // Loaded before the early return, since the timed functions need the table even when the
  // database is already full.
  table = await loadCocaFrequency()
  // Filling is slow, so the second snapshot bench reuses the rows of the first. The exposure rows
  // are written last; cards without any mean that an earlier fill stopped halfway.
  if ((await db.cards.count()) === 20_000 && (await db.readingExposureUnits.count()) > 0) return
  const words = wordsBetweenSizes(table, 0, 20_000)
  await fillDatabase({ cards: 20_000, decks: 100, logsPerCard: 13, words })
  const random = createRandom()
  for (let bookId = 0; bookId < BOOKS_READ; bookId++) {
    const pages = makeReadPages(bookId, PAGES_PER_BOOK, words, random)
    await db.readingExposureUnits.bulkAdd(pages)
  }
}

export const bookAnalysis: Bench = {
  name: 'vocabulary: analysing a full-length novel',
  rounds: 5,
  setup: loadNovel,
  ours: () => extractBookLemmaFreq(novel),
  // Parses every entry of the archive as HTML, whatever its type, and only matches words: no
  // lemmas, no sections.
  bare: () =>
    Object.values(unzipSync(new Uint8Array(novel))).map((file) =>
      new DOMParser()
        .parseFromString(strFromU8(file), 'text/html')
        .body.textContent.match(/[A-Za-z][A-Za-z'-]*/g),
    ),
}

export const snapshot: Bench = {
  name: 'vocabulary: the snapshot after one more review in years of study and reading',
  rounds: 1,
  warmUps: 0,
  // The order matters: the snapshot is built before the card is rated, so that the review is not
  // yet part of it when the timing starts.
  async setup() {
    await fillEvidence()
    await getCachedVocabularySnapshot(BASELINE, table)
    await rateCard((await db.cards.toCollection().last())!, 3)
  },
  ours() {
    // unchangedSnapshot leaves this call out and so times the cached answer.
    expireVocabularySnapshot()
    return getCachedVocabularySnapshot(BASELINE, table)
  },
  bare: () =>
    bareTransaction('readonly', EVIDENCE, (stores) => {
      for (const store of stores) {
        const request = store.getAll()
        // The rows are decoded only when they are asked for.
        request.onsuccess = () => request.result
      }
    }),
  teardown: changeLogSettled,
}

export const unchangedSnapshot: Bench = {
  name: 'vocabulary: the unchanged snapshot',
  rounds: 3,
  warmUps: 1,
  setup: fillEvidence,
  ours: () => getCachedVocabularySnapshot(BASELINE, table),
  bare: () =>
    bareTransaction('readonly', EVIDENCE, (stores) => stores.map((store) => store.count())),
}

export const coverage: Bench = {
  name: 'vocabulary: coverage of 200 books, against one pass over the word list',
  async setup() {
    await loadNovel()
    const code = encodeBookFingerprint(
      buildBookFingerprint(await extractBookLemmaFreq(novel), table),
    )
    // The novel is fingerprinted once, and ids '0' to '199' all share that code, so 200 books cost
    // one analysis in setup.
    codes = new Map(Array.from({ length: 200 }, (_, i) => [String(i), code]))
  },
  ours() {
    const books = Array.from(codes.keys(), (id) => ({ id }))
    const known = new Set(wordsBetweenSizes(table, 0, BASELINE))
    // The pause does nothing here, so that waiting for the page is not timed as work.
    return computeCoverageBatched(books, codes, known, table, { yieldToMain: async () => {} })
  },
  bare: () => Object.values(table).filter(({ r }) => r <= BASELINE),
}
