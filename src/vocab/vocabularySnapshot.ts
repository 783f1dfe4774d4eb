/** What the user knows, for every screen. Light: the lemmatiser is loaded by the first build. */

import { db, readSetting } from '../db/database'
import { createDatabaseCache } from '../db/databaseCache'
import { outsideLiveQuery } from '../db/outsideLiveQuery'
import { SETTINGS } from '../db/settingKeys'
import { createSerialQueue, singleFlight } from '../utils/async'
import { parseJsonRecord } from '../utils/json'
import type { CocaFrequencyTable } from './cocaFrequency'
import type { VocabularySnapshot } from './known/wordStatus'

/** A null key marks a snapshot that is known to be behind. */
const cache = createDatabaseCache<{
  latest?: { key: string | null; snapshot: VocabularySnapshot }
}>(() => ({}))

/** In order, so that neither the cache nor the change log ever steps back to an older state. */
const queueBuild = createSerialQueue()

const rebuild = singleFlight(
  (key: string, baselineRank: number, table: CocaFrequencyTable) =>
    outsideLiveQuery(() =>
      queueBuild(async () => {
        const { contents } = cache
        const { buildVocabularySnapshot } = await import('./known/buildSnapshot')
        const snapshot = await buildVocabularySnapshot(baselineRank, table)
        contents.latest = { key, snapshot }
        return snapshot
      }),
    ),
  (key) => key,
)

/** The same object for as long as the stamp of its inputs is the same. */
export async function getCachedVocabularySnapshot(
  baselineRank: number,
  table: CocaFrequencyTable,
): Promise<VocabularySnapshot> {
  const key = await getVocabularyStamp(baselineRank)
  const { latest } = cache.contents
  return latest?.key === key ? latest.snapshot : rebuild(key, baselineRank, table)
}

export async function getCachedKnownWords(
  baselineRank: number,
  table: CocaFrequencyTable,
): Promise<Set<string>> {
  return new Set((await getCachedVocabularySnapshot(baselineRank, table)).knownWords)
}

/** From the snapshot that was built last, whatever its age; never builds one. */
export function peekCachedKnownWords(): { baselineRank: number; knownWords: Set<string> } | null {
  const { latest } = cache.contents
  if (!latest) return null
  const { baselineRank, knownWords } = latest.snapshot
  return { baselineRank, knownWords: new Set(knownWords) }
}

/** A text that changes when the known words may have, for caches of what is derived from them. */
export async function getVocabularyStamp(baselineRank: number): Promise<string> {
  const rank = Number.isFinite(baselineRank) ? Math.round(baselineRank) : 0
  return [rank, ...(await collectVocabularyCounts())].join('|')
}

/** For evidence whose effect the user expects to see at once, before any cooldown has passed. */
export function expireVocabularySnapshot(): void {
  const { latest } = cache.contents
  if (latest) latest.key = null
}

/** Whether a snapshot has expired or been replaced; needs no read. */
export function isSnapshotOutdated(snapshot: object): boolean {
  const { latest } = cache.contents
  return latest?.snapshot !== snapshot || latest.key === null
}

function collectVocabularyCounts(): Promise<(number | string)[]> {
  return Promise.all([
    db.cards.count(),
    db.revlogs.count(),
    db.readingExposure.count(),
    db.readingExposureUnits.count(),
    db.stagedWords.count(),
    db.wordLookups.count(),
    db.wordLookups.orderBy('lastLookupAt').last((lookup) => lookup?.lastLookupAt ?? 0),
    db.vocabSpotChecks.count(),
    readSetting(SETTINGS.vocabTest).then(testStampOf),
  ])
}

function testStampOf(stored: string): string {
  const test = parseJsonRecord(stored)
  if (!test) return stored || 'none'
  return `${test.testedAt ?? 0}:${test.date ?? ''}:${test.estimateSize ?? 0}`
}
