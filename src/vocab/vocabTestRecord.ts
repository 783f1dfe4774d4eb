import { db, readSetting, writeSetting } from '../db/database'
import { createDatabaseCache } from '../db/databaseCache'
import { SETTINGS } from '../db/settingKeys'
import { parseJsonRecord } from '../utils/json'

/** What is known from the vocabulary test that was taken last. */
export interface VocabTestRecord {
  /** Day key of the test. */
  date: string
  testedAt: number
  /** So many of the most frequent words count as known until there is evidence about them. */
  estimateSize: number
  /** The lower bound first. */
  confidence95: [number, number]
  /** Like `correctCount` and `levelDistribution`, with the pseudowords. */
  totalTested: number
  correctCount: number
  pseudowordHits: number
  /** Share of the invented words that were claimed to be known. */
  pseudowordRatio: number
  /** All answers, then those of the levels 1, 2 and 3. */
  levelDistribution: number[]
  boundaryTier: number
  boundaryProgress: number
  tierRates: number[]
  tierCounts: number[]
  tierTested: number[]
  /** Answers of the levels 2 and 3, per tier. */
  binaryHits: number[]
  sampledWords: { word: string; tier: number; level: number }[]
}

const HISTORY_LENGTH = 10

/** Null before the first test, and when the record is damaged. */
export async function readVocabTestLatest(): Promise<VocabTestRecord | null> {
  const stored = await readSetting(SETTINGS.vocabTest).catch(() => null)
  const record = parseJsonRecord(stored) as VocabTestRecord | undefined
  return record && Number.isFinite(record.estimateSize) && record.estimateSize > 0 ? record : null
}

const cache = createDatabaseCache<{ estimate?: number | null }>(() => ({}))

/** The size of the user's vocabulary by the latest test; null before the first one. */
export async function loadVocabEstimate(): Promise<number | null> {
  const { contents } = cache
  const record = await readVocabTestLatest()
  contents.estimate = record?.estimateSize ?? null
  return contents.estimate
}

/** The estimate as it was last read, for the first frame; undefined while nobody has asked. */
export function peekVocabEstimate(): number | null | undefined {
  return cache.contents.estimate
}

/** Makes a test the latest one and returns the record that it replaces. */
export async function storeVocabTest(record: VocabTestRecord): Promise<VocabTestRecord | null> {
  const { date, estimateSize } = record
  const previous = await db.transaction('rw', db.settings, async () => {
    const replaced = await readVocabTestLatest()
    const history = await readSetting(SETTINGS.vocabTestHistory)
    history.push({ date, estimateSize })
    await writeSetting(SETTINGS.vocabTest, JSON.stringify(record))
    await writeSetting(SETTINGS.vocabTestHistory, history.slice(-HISTORY_LENGTH))
    return replaced
  })
  // A read that began before the test must not bring the former estimate back.
  cache.clear()
  cache.contents.estimate = estimateSize
  return previous
}
