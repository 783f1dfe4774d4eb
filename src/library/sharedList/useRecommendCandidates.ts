import { useEffect, useState } from 'react'
import { type BookAnalysis, db, getAllShelfEntries, type ShelfBook } from '../../db/database'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { createTimeSlicer } from '../../utils/yieldToMain'
import { englishTokenShare } from '../../vocab/bookFingerprint'
import type { CocaFrequencyTable } from '../../vocab/cocaFrequency'
import { isAnalysisComplete } from './recommendable'
import { readUploadedBooks } from './uploadedBooks'

interface AnalysedBook {
  book: ShelfBook
  analysis: BookAnalysis
}

export interface RecommendCandidate extends AnalysedBook {
  /** The English share of its words from 0 to 1; null until it is known. */
  ratio: number | null
  alreadyShared: boolean
}

/** The analysed books of the shelf in the order of their ids; undefined while they are read. */
export function useRecommendCandidates(
  table: CocaFrequencyTable | null | undefined,
): RecommendCandidate[] | undefined {
  const books = useLiveStoreQuery(readAnalysedBooks, [], undefined)
  const uploaded = useLiveStoreQuery(readUploadedBooks, [], undefined)
  const [ratios, setRatios] = useState<ReadonlyMap<number, number>>(new Map())

  // A large shelf takes seconds, so the books become selectable one after another.
  useEffect(() => {
    if (!books || !table) return
    let isCurrent = true
    const measure = async () => {
      const pause = createTimeSlicer()
      for (const { book, analysis } of books) {
        await pause()
        if (!isCurrent) return
        const ratio = englishTokenShare(analysis.lemmaFreq, table)
        setRatios((known) => new Map(known).set(book.id, ratio))
      }
    }
    measure()
    return () => {
      isCurrent = false
    }
  }, [books, table])

  return books?.map((entry) => ({
    ...entry,
    ratio: ratios.get(entry.book.id) ?? null,
    alreadyShared: uploaded?.has(entry.book.id) ?? false,
  }))
}

async function readAnalysedBooks(): Promise<AnalysedBook[]> {
  const shelf = (await getAllShelfEntries()).filter(({ deletedAt }) => !deletedAt)
  const analyses = await db.bookAnalysis.bulkGet(shelf.map(({ id }) => id))
  return shelf.flatMap((book, at) => {
    const analysis = analyses[at]
    return isAnalysisComplete(analysis) ? [{ book, analysis }] : []
  })
}
