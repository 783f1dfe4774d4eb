import { SWEAR_WORDS } from '../../src/dictionary/tabooWords.ts'
import { compareText, NO_RANK } from './common.ts'
import { cocaRankOf, type Ecdict, type EcdictRow } from './ecdict.ts'
import type { Wordnet } from './wordnet.ts'

/** Words with their rank, in rank order. */
export type Ranks = Map<string, number>

const LAST_BNC_RANK = 47_000
const CALENDAR =
  /^(?:mon|tues|wednes|thurs|fri|satur|sun)day$|^(?:january|february|april|june|july|september|october|november|december)$/
const NAME_GLOSS = /名）|姓氏|城市|首都/
export const AMERICAN_SPELLINGS = [
  [/our/, 'or'],
  [/re$/, 'er'],
  [/is(e|ed|ing|ation)$/, 'iz$1'],
  [/mme$/, 'm'],
  [/ogue$/, 'og'],
] as const

/**
 * The American corpus's ranks, and ranks for what it lacks: "an", British spellings, days, months
 * and some exam words. Stored book fingerprints hold this table's digest, so it must not change.
 */
export function buildRanks(ecdict: Ecdict, wordnet: Wordnet): Ranks {
  const ranks: Ranks = new Map()
  for (const [word, { cocaRank, rows }] of ecdict) {
    if (!/^(?:[ai]|[a-z][a-z-]*[a-z])$/.test(word) || SWEAR_WORDS.has(word)) continue
    const rank = cocaRank < NO_RANK ? cocaRank : borrowedRank(word, rows[0], ecdict, wordnet)
    if (rank) ranks.set(word, rank)
  }
  ranks.set('an', cocaRankOf(ecdict, 'a'))
  return new Map([...ranks].sort((a, b) => a[1] - b[1] || compareText(a[0], b[0])))
}

/** The class letter `d` belongs to the file's format; nothing reads it. */
export function frequencyTableJson(ranks: Ranks): string {
  return JSON.stringify(Object.fromEntries(Array.from(ranks, ([word, r]) => [word, { r, d: 'X' }])))
}

function borrowedRank(word: string, row: EcdictRow, ecdict: Ecdict, wordnet: Wordnet) {
  const bncRank = Number(row.bnc)
  const isCalendarWord = CALENDAR.test(word)
  const isName = (!/^[a-z]/.test(row.word) && !isCalendarWord) || NAME_GLOSS.test(row.translation)
  if (!bncRank || isName || word.length < 2) return undefined

  const americanRank = AMERICAN_SPELLINGS.map(([british, american]) =>
    cocaRankOf(ecdict, word.replace(british, american)),
  ).find((rank) => rank < NO_RANK)
  if (americanRank && wordnet.lemmas.has(word)) return americanRank

  const isInflected = /^[0-9:a-z/]*\b0:/.test(row.exchange)
  const isLearned = row.tag || isCalendarWord
  return bncRank < LAST_BNC_RANK && isLearned && !isInflected ? bncRank : undefined
}
