import Dexie from 'dexie'
import { outsideLiveQuery } from '../db/outsideLiveQuery'
import { loadCocaFrequency } from './cocaFrequency'
import { createPrefetchValueCache } from './known/prefetchValueCache'
import { NO_WORDS, type VocabularyCounts } from './known/wordStatus'
import { getCachedVocabularySnapshot, isSnapshotOutdated } from './vocabularySnapshot'

/** What the home and the profile show of the user's vocabulary. */
export interface VocabProfile extends VocabularyCounts {
  /** Whether a vocabulary test has been taken. */
  hasBaseline: boolean
  /** In percent. */
  credibility: number
}

export const COOLDOWN_MS = 30_000
const PREFETCH_SKIP_TTL_MS = 60_000

export const EMPTY_PROFILE: VocabProfile = {
  ...NO_WORDS,
  hasBaseline: false,
  credibility: 0,
}

/** One value for both screens, so that neither shows a figure that the other has replaced. */
export const vocabProfileCache = createPrefetchValueCache<VocabProfile>({
  name: 'vocabProfile',
  storageKey: 'nuvik_cache_vocabProfile',
  cooldownMs: COOLDOWN_MS,
  prefetchSkipTtlMs: PREFETCH_SKIP_TTL_MS,
  empty: EMPTY_PROFILE,
  isOutdated: isSnapshotOutdated,
  async compute(test) {
    // After a foreign promise a live query would no longer notice what is read.
    const table = await Dexie.Promise.resolve(loadCocaFrequency())
    const snapshot = await getCachedVocabularySnapshot(test.estimateSize, table)
    const { knownWords: _, wordStatuses: __, ...counts } = snapshot
    const credibility = await outsideLiveQuery(async () => {
      const { readCredibility } = await import('./known/credibility')
      return readCredibility(snapshot, test.pseudowordRatio ?? 0, table)
    })
    return { value: { ...counts, hasBaseline: true, credibility }, snapshotRef: snapshot }
  },
})
