import { db, getReadPages, isSentenceAlone } from '../../db/database'
import { createTimeSlicer } from '../../utils/yieldToMain'
import type { CocaFrequencyTable } from '../cocaFrequency'
import { lemmaFinderOf } from './lemmas'

const NO_LEMMA = -1

/**
 * The lemmas of the staged words. A sentence that was saved by itself stands under its first word, and
 * must not cost the user a word of the baseline.
 */
export async function readingPenaltyWords(
  table: CocaFrequencyTable,
  baseline: ReadonlySet<string>,
): Promise<Set<string>> {
  const lemmaOf = lemmaFinderOf(table)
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

/** How often each lemma was read since it was last looked up. */
export async function readingRecognitionCounts(
  table: CocaFrequencyTable,
): Promise<Map<string, number>> {
  const [lookedUpAt, pages, sections] = await Promise.all([
    lookupTimesByLemma(table),
    readPageLemmas(table),
    rowsOrNone(db.readingExposure.toArray()),
  ])
  const lookupTimes = pages.lemmas.map((lemma) => lookedUpAt.get(lemma) ?? 0)
  const countOfLemma = new Uint32Array(pages.lemmas.length)
  await pages.forEachLemma((lemma, readAt) => {
    if (readAt > lookupTimes[lemma]!) countOfLemma[lemma]! += 1
  })
  const counts = new Map(pages.lemmas.map((lemma, number) => [lemma, countOfLemma[number]!]))

  // The record of a whole section stands in for its pages, and doesn't count beside them.
  const lemmaOf = lemmaFinderOf(table)
  for (const { lemmas, sectionHref, dwellStartMs, recordedAt } of sections) {
    if (!lemmas || pages.hrefs.has(sectionHref)) continue
    for (const lemma of lemmas.map(lemmaOf)) {
      if (lemma === null || (dwellStartMs || recordedAt) <= (lookedUpAt.get(lemma) ?? 0)) continue
      counts.set(lemma, (counts.get(lemma) ?? 0) + 1)
    }
  }
  return counts
}

/** The lemmas that were read page by page. */
interface PageLemmas {
  lemmas: readonly string[]
  /** The sections of these pages. */
  hrefs: ReadonlySet<string>
  /**
   * Calls back for every lemma of every page, once a page, in the order of reading. It gives its place
   * in `lemmas`: years of reading are millions of words, too many to look each up by its text.
   */
  forEachLemma: (visit: (lemma: number, readAt: number) => void) => Promise<void>
}

export async function readPageLemmas(table: CocaFrequencyTable): Promise<PageLemmas> {
  const { pages, forms, hrefs } = await getReadPages().catch((error) => {
    warnOfEvidence(error)
    return { pages: [], forms: [], hrefs: [] }
  })
  const lemmaOf = lemmaFinderOf(table)
  const numbers = new Map<string, number>()
  const lemmaOfForm = new Int32Array(forms.length).fill(NO_LEMMA)
  const pause = createTimeSlicer()
  for (const [form, text] of forms.entries()) {
    const lemma = lemmaOf(text)
    if (lemma === null) continue
    if (!numbers.has(lemma)) numbers.set(lemma, numbers.size)
    lemmaOfForm[form] = numbers.get(lemma)!
    await pause()
  }
  return {
    lemmas: [...numbers.keys()],
    hrefs: new Set(pages.map(({ href }) => hrefs[href]!)),
    async forEachLemma(visit) {
      const lastPage = new Int32Array(numbers.size).fill(-1)
      const inOrder = pages.toSorted((a, b) => a.visibleAt - b.visibleAt)
      for (const [page, { words, visibleAt }] of inOrder.entries()) {
        for (const word of words) {
          const lemma = lemmaOfForm[word]!
          if (lemma === NO_LEMMA || lastPage[lemma] === page) continue
          lastPage[lemma] = page
          visit(lemma, visibleAt)
        }
        await pause()
      }
    },
  }
}

/** When each lemma was looked up last. */
export async function lookupTimesByLemma(
  table: CocaFrequencyTable,
): Promise<Map<string | null, number>> {
  const lookups = await rowsOrNone(db.wordLookups.toArray())
  const lemmaOf = lemmaFinderOf(table)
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
    warnOfEvidence(error)
    return []
  })
}

function warnOfEvidence(error: unknown): void {
  console.warn('[vocabCalibration] evidence could not be read:', error)
}
