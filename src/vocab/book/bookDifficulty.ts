import { clamp } from '../../utils/clamp'
import { type CocaFrequencyTable, rankOf } from '../cocaFrequency'
import { roundTo, sum } from '../numbers'
import { rankAtTokenShare, tokensOf } from './rankCounts'

interface DifficultyBand {
  level: number
  /** The largest difficulty of the band. */
  max: number
  label: string
}

export interface ExamBand {
  minVocab: number
  label: string
}

/** How hard a book is, whoever reads it. */
export interface BookDifficulty {
  /** From 1 to 10.9; like `band`, 0 for a book without data. */
  level: number
  band: number
  bandLabel: string
  /** The mean of `unknownRates`. */
  difficulty: number
  /** Percent of the words that are new to a reader of each of the `DIFFICULTY_VOCAB_SIZES`. */
  unknownRates: number[]
  totalTokens: number
  /** The vocabulary size that knows 95 % of the words. */
  requiredVocab: number | null
  examBand: ExamBand | null
}

const DIFFICULTY_VOCAB_SIZES = [2000, 3000, 4500, 6500, 9000]
const REQUIRED_VOCAB_SHARE = 0.95

const DIFFICULTY_LEVELS: readonly DifficultyBand[] = [
  { level: 1, max: 2, label: '分级读物入门' },
  { level: 2, max: 3, label: '分级读物中段' },
  { level: 3, max: 4, label: '分级读物高段 / 青少年' },
  { level: 4, max: 5, label: '高中水平可读' },
  { level: 5, max: 6.5, label: 'CET-4 可读' },
  { level: 6, max: 8, label: 'CET-6 / 通俗非虚构 / 经典小说' },
  { level: 7, max: 10, label: '雅思水平吃力' },
  { level: 8, max: 12, label: '较难原版' },
  { level: 9, max: 15, label: '名著 / 严肃文学' },
  { level: 10, max: Number.POSITIVE_INFINITY, label: '学术 / 生僻文本' },
]

const LAST_BAND_WIDTH = 10
const TOP_LEVEL = 10.9

const EXAM_VOCAB_BANDS: readonly ExamBand[] = [
  { minVocab: 0, label: '中考' },
  { minVocab: 2000, label: '高考' },
  { minVocab: 3500, label: '四级' },
  { minVocab: 4500, label: '六级 / 考研' },
  { minVocab: 6000, label: '雅思 6.5' },
  { minVocab: 8000, label: '专四' },
  { minVocab: 10_000, label: '专八' },
  { minVocab: 13_000, label: '母语 / 学术' },
]

const NO_DATA: BookDifficulty = {
  level: 0,
  band: 0,
  bandLabel: '无数据',
  difficulty: 0,
  unknownRates: DIFFICULTY_VOCAB_SIZES.map(() => 0),
  totalTokens: 0,
  requiredVocab: null,
  examBand: null,
}

/** A lemma that the table lacks is new to every reader. */
export function computeBookDifficulty(
  lemmaFreq: Record<string, number>,
  table: CocaFrequencyTable,
): BookDifficulty {
  const words = Object.entries(lemmaFreq)
    .filter(([, count]) => count > 0)
    .map(([lemma, count]) => ({ rank: rankOf(lemma, table), count }))
  const totalTokens = tokensOf(words)
  if (totalTokens === 0) return NO_DATA
  const ranked = words.filter(({ rank }) => Number.isFinite(rank) && rank > 0)
  const rates = DIFFICULTY_VOCAB_SIZES.map((size) => {
    const covered = tokensOf(ranked.filter(({ rank }) => rank <= size))
    return ((totalTokens - covered) * 100) / totalTokens
  })
  const difficulty = sum(rates) / rates.length
  const { level, band } = difficultyLevel(difficulty)
  const requiredVocab = rankAtTokenShare(ranked, totalTokens, REQUIRED_VOCAB_SHARE)
  return {
    level,
    band: band.level,
    bandLabel: band.label,
    difficulty: roundTo(difficulty, 2),
    unknownRates: rates.map((rate) => roundTo(rate, 2)),
    totalTokens,
    requiredVocab,
    examBand: requiredVocab === null ? null : examBandForVocab(requiredVocab),
  }
}

/** The band's level, and as its decimal how far into the band the difficulty lies. */
export function difficultyLevel(difficulty: number): { level: number; band: DifficultyBand } {
  const place = DIFFICULTY_LEVELS.findIndex(({ max }) => !(difficulty > max))
  const band = DIFFICULTY_LEVELS[place]!
  const lower = DIFFICULTY_LEVELS[place - 1]?.max ?? 0
  const width = Number.isFinite(band.max) ? band.max - lower : LAST_BAND_WIDTH
  const level = band.level + clamp((difficulty - lower) / width, 0, 1)
  return { level: roundTo(Math.min(level, TOP_LEVEL), 1), band }
}

export function examBandForVocab(size: number): ExamBand {
  return EXAM_VOCAB_BANDS.findLast(({ minVocab }) => minVocab <= size) ?? EXAM_VOCAB_BANDS[0]!
}
