/*
 * Runs the coverage pipeline against an in-memory IndexedDB, a `fetch` that answers with a made-up
 * word list, and a `localStorage` backed by a map. Stored results and loaded codes outlive a
 * single call, so the runs within a test build on each other, and the two run tests use different
 * keys. The last two tests check the curve smoothing and the band limits on plain numbers.
 */
import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { madeUpTable, wordOfRank } from '../../../../tests/fixtures/frequencyTable'
import { db } from '../../../db/database'
import { buildBookFingerprint, encodeBookFingerprint } from '../../bookFingerprint'
import { type FingerprintEntries, runCatalogCoverage } from '../catalogCoverage'
import { bandOfCoverage } from '../coverageBands'
import { isotonicNonIncreasing } from '../knowledgeCurve'

const table = madeUpTable(5000)
const storage = new Map<string, string>()
vi.stubGlobal('fetch', async () => Response.json(table))
vi.stubGlobal('localStorage', {
  getItem: storage.get.bind(storage),
  setItem: storage.set.bind(storage),
})

/** Nine tenths of the book are a common word, the rest a rare one. */
function codeFor(wordList = table) {
  // With a baseline of 1000, rank 100 is known and rank 4000 is not, so 90 of 100 tokens give 90
  // percent.
  const lemmaFreq = { [wordOfRank(100)]: 90, [wordOfRank(4000)]: 10 }
  return { code: encodeBookFingerprint(buildBookFingerprint({ lemmaFreq }, wordList)) }
}

async function reportsOf(key: string, loadFingerprints: () => Promise<FingerprintEntries>) {
  const reports: string[] = []
  await runCatalogCoverage({
    books: ['good', 'foreign', 'damaged', 'missing'].map((id) => ({ id })),
    baselineSize: 1000,
    cacheKey: key,
    catalogKey: key,
    loadFingerprints,
    report: ({ status, coverage }) => reports.push(`${status} ${[...coverage]}`.trim()),
    signal: new AbortController().signal,
  })
  return reports
}

test('coverage is computed once, and shown while it is brought up to date', async () => {
  const load = vi.fn(async () => ({
    good: codeFor(),
    foreign: codeFor(madeUpTable(4999)),
    damaged: { code: 'NBF1:AAAA' },
  }))
  // Only `good` gets a value: the others have another list's hash, too few bytes, or no entry.
  expect(await reportsOf('a', load)).toEqual(['loading', 'partial good,90', 'ready good,90'])
  expect(await reportsOf('a', load)).toEqual(['ready good,90'])

  const answer = { roundId: '', known: true, prevStatus: '', checkedAt: 1 }
  await db.vocabSpotChecks.bulkAdd(Object.keys(table).map((lemma) => ({ ...answer, lemma })))
  const reports = await reportsOf('a', load)
  expect([reports[0], reports.at(-1)]).toEqual(['ready good,90', 'ready good,100'])
  // The second run stops at the unchanged stamp, and the third reuses the codes kept for key `a`.
  expect(load).toHaveBeenCalledOnce()
})

test('fingerprints that are missing or of no use are told apart', async () => {
  // A rejected load leaves no codes behind, so the next run with this key loads again.
  expect(await reportsOf('b', () => Promise.reject())).toEqual(['loading', 'load-failed'])
  expect(await reportsOf('b', async () => ({}))).toEqual(['loading', 'unavailable'])
})

test('a rise in the curve is evened out by weight', () => {
  // 7 pools with 3 to 6, then with 4 to (4 + 3 + 21) / 5 = 5.6, which 9 already exceeds.
  expect(isotonicNonIncreasing([9, 4, 3, 7, 1], [1, 1, 1, 3, 1])).toEqual([9, 5.6, 5.6, 5.6, 1])
})

test('a band includes its lower bound', () => {
  const bands = [98, 97.99, 87, 86.99, -1, Number.NaN].map((value) => bandOfCoverage(value)?.id)
  expect(bands).toEqual(['n', 'n+1', 'n+3', 'n+4', undefined, undefined])
})
