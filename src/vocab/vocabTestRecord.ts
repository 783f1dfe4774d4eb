import { getSetting } from '../db/database'
import { parseJsonRecord } from '../utils/json'

/** What is known from the vocabulary test that was taken last. */
export interface VocabTestRecord {
  /** Day key of the test. */
  date: string
  estimateSize: number
  /** The lower bound first. */
  confidence95: [number, number]
  /** Share of the invented words that were claimed to be known. */
  pseudowordRatio: number
}

/** Null before the first test, and when the record is damaged. */
export async function readVocabTestLatest(): Promise<VocabTestRecord | null> {
  const stored = await getSetting('vocab_test_latest').catch(() => null)
  const record = parseJsonRecord(stored) as VocabTestRecord | undefined
  return record && Number.isFinite(record.estimateSize) && record.estimateSize > 0 ? record : null
}

let estimate: number | null | undefined

/** The size of the user's vocabulary by the latest test; null before the first one. */
export async function loadVocabEstimate(): Promise<number | null> {
  const record = await readVocabTestLatest()
  estimate = record?.estimateSize ?? null
  return estimate
}

/** The estimate as it was last read, for the first frame; undefined while nobody has asked. */
export function peekVocabEstimate(): number | null | undefined {
  return estimate
}
