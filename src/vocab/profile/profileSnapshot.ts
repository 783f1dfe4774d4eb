/*
 * Extends the shared vocabulary snapshot with facts from the latest test and the active lemmas.
 * Both exported functions belong to one cache, so a peek looks at what getProfileSnapshot works
 * with.
 */
import { loadActiveLemmas } from '../known/credibility'
import { createSnapshotValueCache } from '../known/snapshotValue'
import { EMPTY_VOCABULARY_SNAPSHOT, type VocabularySnapshot } from '../known/wordStatus'

export interface ProfileSnapshot extends VocabularySnapshot {
  hasBaseline: boolean
  mleTestDate: string | null
  mleBaseline: number | null
  pseudowordRatio: number
  activeLemmas: ReadonlySet<string>
}

/**
 * The value without a test; hasBaseline tells it apart from a real profile whose counts are 0.
 */
const EMPTY_PROFILE_SNAPSHOT: ProfileSnapshot = {
  ...EMPTY_VOCABULARY_SNAPSHOT,
  hasBaseline: false,
  mleTestDate: null,
  mleBaseline: null,
  pseudowordRatio: 0,
  activeLemmas: new Set(),
}

/**
 * A test without a pseudowordRatio counts as 0.
 */
export const { getFresh: getProfileSnapshot, peek: peekProfileSnapshot } =
  createSnapshotValueCache<ProfileSnapshot>(
    'prefetchProfileSnapshot',
    EMPTY_PROFILE_SNAPSHOT,
    async (snapshot, test, table) => ({
      ...snapshot,
      hasBaseline: true,
      mleTestDate: test.date,
      mleBaseline: test.estimateSize,
      pseudowordRatio: test.pseudowordRatio ?? 0,
      activeLemmas: await loadActiveLemmas(table),
    }),
  )
