import { db, isSentenceAlone } from '../../db/database'
import type { CocaFrequencyTable } from '../cocaFrequency'
import { createLemmaFinder } from './lemmas'
import type { ReadingCount } from './vocabCalibration'

/**
 * The lemmas of the staged words. A sentence that was saved by itself stands under its first word, and
 * must not cost the user a word of the baseline.
 */
export async function readingPenaltyWords(
  table: CocaFrequencyTable,
  baseline: ReadonlySet<string>,
): Promise<Set<string>> {
  const lemmaOf = createLemmaFinder(table)
  return db.transaction('r', db.stagedWords, async () => {
    // The rows hold whole dictionary entries, so most words are only read from their index.
    const words = (await db.stagedWords.orderBy('word').keys()) as string[]
    const ids = await db.stagedWords.orderBy('word').primaryKeys()
    const lemmas = words.map(lemmaOf)
    const isOfBaseline = (lemma: string | null) => lemma !== null && baseline.has(lemma)
    const rows = await db.stagedWords.bulkGet(ids.filter((_, i) => isOfBaseline(lemmas[i]!)))
    const saved = [
      ...lemmas.filter((lemma) => !isOfBaseline(lemma)),
      ...rows.map((row) => (row && !isSentenceAlone(row) ? lemmaOf(row.word) : null)),
    ]
    return new Set(saved.filter((lemma) => lemma !== null))
  })
}

/** How often each lemma was read, in all and since it was last looked up. */
export async function readingRecognitionCounts(
  table: CocaFrequencyTable,
): Promise<Map<string, ReadingCount>> {
  const [lookedUpAt, units, sections] = await Promise.all([
    lookupTimesByLemma(table),
    rowsOrNone(db.readingExposureUnits.toArray()),
    rowsOrNone(db.readingExposure.toArray()),
  ])
  const lemmaOf = createLemmaFinder(table)
  const counts = new Map<string, ReadingCount>()
  const countReading = (lemmas: Iterable<string | null>, readAt = 0) => {
    for (const lemma of lemmas) {
      if (lemma === null) continue
      let counted = counts.get(lemma)
      if (!counted) {
        counted = { count: 0, countAfterLookup: 0 }
        counts.set(lemma, counted)
      }
      counted.count += 1
      if (readAt > (lookedUpAt.get(lemma) ?? 0)) counted.countAfterLookup += 1
    }
  }

  // The record of a whole section stands in for its units, and doesn't count beside them.
  const hrefsWithUnits = new Set<string>()
  for (const { lemmas, sectionHref, visibleAt } of units) {
    if (!lemmas) continue
    hrefsWithUnits.add(sectionHref)
    countReading(new Set(lemmas.map(lemmaOf)), visibleAt)
  }
  for (const { lemmas, sectionHref, dwellStartMs, recordedAt } of sections) {
    if (!lemmas || hrefsWithUnits.has(sectionHref)) continue
    countReading(lemmas.map(lemmaOf), dwellStartMs || recordedAt)
  }
  return counts
}

/** When each lemma was looked up last. */
export async function lookupTimesByLemma(
  table: CocaFrequencyTable,
): Promise<Map<string | null, number>> {
  const lookups = await rowsOrNone(db.wordLookups.toArray())
  const lemmaOf = createLemmaFinder(table)
  const times = new Map<string | null, number>()
  for (const { word, lastLookupAt = 0 } of lookups) {
    const lemma = lemmaOf(word)
    times.set(lemma, Math.max(lastLookupAt, times.get(lemma) ?? 0))
  }
  return times
}

/** For weak evidence, without which the rest still gives a usable picture. */
export function rowsOrNone<Row>(read: Promise<Row[]>): Promise<Row[]> {
  return read.catch((error) => {
    console.warn('[vocabCalibration] evidence could not be read:', error)
    return []
  })
}
