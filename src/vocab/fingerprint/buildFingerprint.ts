/*
 * Condenses a book's word counts into a fingerprint. Each word that the frequency table ranks goes
 * into the bucket of its rank; a bucket then keeps only its token total and the mean place of
 * those tokens on the log scale. Two hashes record which book and which word list went in, so the
 * result can be compared with a table later.
 */
import { clamp } from '../../utils/clamp'
import { rankBookWords } from '../book/baseBookAnalysis'
import { type RankCount, tokensOf } from '../book/rankCounts'
import type { CocaFrequencyTable } from '../cocaFrequency'
import { sum } from '../numbers'
import { fnv1a } from './bytes'
import { type BookFingerprint, FINGERPRINT_FORMAT_VERSION } from './fingerprintCodec'
import { type AxisChoice, RANK_AXIS } from './fingerprintCompat'
import { FingerprintError } from './fingerprintError'
import {
  BUCKET_COUNT,
  BUCKET_EXP,
  buildRankBucketAxis,
  compareStrings,
  wordlistHash,
} from './rankBucketAxis'

type LemmaFreq = Record<string, number>

const MIDDLE_POSITION = 128

export function buildBookFingerprint(
  profile: { lemmaFreq: LemmaFreq; analyzerVersion?: number },
  table: CocaFrequencyTable,
  settings: Partial<AxisChoice> & { analyzerVersion?: number } = {},
): BookFingerprint {
  const { axisId, axisVersion, bucketCount } = { ...RANK_AXIS, ...settings }
  if (bucketCount !== BUCKET_COUNT) {
    throw new FingerprintError('bad-bucket-exp', `v1 只支持 256 桶，收到 ${bucketCount}`)
  }
  const { bucketOf, bucketLogLo, bucketLogHi } = buildRankBucketAxis(table)
  const buckets = Array.from({ length: bucketCount }, (): RankCount[] => [])
  for (const word of rankBookWords(profile.lemmaFreq, table)) {
    // Both the ranked words and `bucketOf` come from the same table, which the `!` relies on.
    buckets[bucketOf.get(word.lemma)!]!.push(word)
  }
  return {
    formatVersion: FINGERPRINT_FORMAT_VERSION,
    axisId,
    axisVersion,
    bucketExp: BUCKET_EXP,
    analyzerVersion: settings.analyzerVersion ?? profile.analyzerVersion ?? 0,
    bookHash: bookHash(profile.lemmaFreq),
    wordlistHash: wordlistHash(table),
    tokenCounts: buckets.map(tokensOf),
    meanPositions: buckets.map((words, i) => meanPosition(words, bucketLogLo[i]!, bucketLogHi[i]!)),
  }
}

export function bookHash(lemmaFreq: LemmaFreq): number {
  // Sorting makes the hash independent of the order in which the words were counted.
  const lemmas = Object.keys(lemmaFreq).sort(compareStrings)
  return fnv1a(lemmas.map((lemma) => `${lemma}:${lemmaFreq[lemma]}|`).join(''))
}

/** The share of a book's counted words, 0 to 1, that the frequency table knows. */
export function englishTokenShare(lemmaFreq: LemmaFreq, table: CocaFrequencyTable): number {
  const total = sum(Object.values(lemmaFreq).filter((count) => Number.isFinite(count) && count > 0))
  // A book without valid counts yields 0 instead of a division by zero.
  return total > 0 ? tokensOf(rankBookWords(lemmaFreq, table)) / total : 0
}

function meanPosition(words: RankCount[], logLo: number, logHi: number): number {
  // An empty bucket has no mean, and one without width would divide by zero.
  if (words.length === 0 || logHi - logLo <= 1e-9) return MIDDLE_POSITION
  const meanLog = sum(words.map(({ rank, count }) => Math.log(rank) * count)) / tokensOf(words)
  // One token at the low end and two at the high end give 2/3 * 255 = 170. `bucketLogPosition`
  // reverses this scaling.
  return clamp(Math.round(((meanLog - logLo) / (logHi - logLo)) * 255), 0, 255)
}
