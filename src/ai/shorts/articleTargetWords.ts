import { type BookAnalysis, db, recentArticleWords, type WordLookup } from '../../db/database'
import { rankDifficultCards } from '../../reviews/difficultCards'
import { type CocaFrequencyTable, loadCocaFrequency, rankOf } from '../../vocab/cocaFrequency'
import { readVocabTestLatest } from '../../vocab/vocabTestRecord'
import {
  type ArticleTargetWord,
  buildRankedLemmaPool,
  excludeLemmas,
  topByRankScore,
  wordsInVocabBand,
} from './articleWords'

interface TargetWords {
  words: ArticleTargetWord[]
  source: ArticleTargetWord['from'] | 'none'
}

interface TargetWordOptions {
  count?: number
  /** How many of the hardest cards are considered. */
  poolSize?: number
  /** The words of so many days' articles, today's included, don't come again. */
  excludeDays?: number
  now?: number
  cocaData?: CocaFrequencyTable
}

const BOOK_WORD_RANKS = { min: 2000, max: 20_000 }

/** The words of an article, all from the first source that has any: hard cards, books, the vocabulary's edge. */
export async function articleTargetWords({
  count = 10,
  poolSize = 50,
  excludeDays = 5,
  now = Date.now(),
  cocaData,
}: TargetWordOptions = {}): Promise<TargetWords> {
  const table = cocaData ?? (await loadCocaFrequency())
  const rank = (lemma: string) => rankOf(lemma, table)
  const recent = await recentArticleWords(excludeDays, now)

  const pool = buildRankedLemmaPool(await rankDifficultCards(poolSize, now), rank)
  const hardest = topByRankScore(excludeLemmas(pool, recent), count)
  if (hardest.length > 0) return { words: hardest, source: 'rank' }

  const [analyses, lookups] = await Promise.all([
    db.bookAnalysis.toArray(),
    db.wordLookups.toArray(),
  ])
  const inBooks = bookArticleWords(analyses, lookups, rank, recent, count)
  if (inBooks.length > 0) return fromSource('books', inBooks)

  const size = await readCautiousVocabularySize()
  const inBand = size ? wordsInVocabBand(table, size, recent, count) : []
  return inBand.length > 0 ? fromSource('vocabBand', inBand) : { words: [], source: 'none' }
}

/** The lower end of what the last test found; undefined without a test. */
export async function readCautiousVocabularySize(): Promise<number | undefined> {
  const test = await readVocabTestLatest()
  return test?.confidence95?.[0] ?? test?.estimateSize
}

/** The less common words that the user's books use most and that were never looked up. */
function bookArticleWords(
  analyses: BookAnalysis[],
  lookups: WordLookup[],
  rank: (lemma: string) => number,
  excluded: ReadonlySet<string>,
  count: number,
): string[] {
  const lookedUp = new Set(lookups.map(({ word }) => word.toLowerCase()))
  const totals = new Map<string, number>()
  for (const { lemmaFreq } of analyses) {
    for (const [lemma, frequency] of Object.entries(lemmaFreq)) {
      if (excluded.has(lemma) || lookedUp.has(lemma)) continue
      if (rank(lemma) < BOOK_WORD_RANKS.min || rank(lemma) > BOOK_WORD_RANKS.max) continue
      totals.set(lemma, (totals.get(lemma) ?? 0) + frequency)
    }
  }
  return [...totals]
    .sort(([a, totalA], [b, totalB]) => totalB - totalA || rank(a) - rank(b))
    .slice(0, count)
    .map(([lemma]) => lemma)
}

function fromSource(source: ArticleTargetWord['from'], lemmas: string[]): TargetWords {
  return { words: lemmas.map((lemma) => ({ lemma, from: source })), source }
}
