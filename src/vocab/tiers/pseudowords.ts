/*
 * Invents words letter by letter, choosing each letter by how often it follows the two before it
 * in the frequency table. Candidates of the wrong length or among the real words are thrown away
 * and tried again. The letter statistics and the set of real words are kept between calls in
 * module state, since both take a pass over the whole table.
 */
import type { CocaFrequencyTable } from '../cocaFrequency'
import { sum } from '../numbers'
import { pickOne, type Random } from '../random'
import { rankedWords } from '../rankedWords'

interface PseudowordModel {
  /** How often each letter, or `END`, follows two letters. */
  model: Map<string, Map<string, number>>
  /** The first two letters of every word; duplicates make the usual beginnings likely. */
  starts: string[]
}

const END = '\0'
const MIN_LETTERS = 4
const MAX_LETTERS = 10
const MAX_SOURCE_LETTERS = 12
const ATTEMPTS_PER_WORD = 20
const MAX_FAILURES = 200

/**
 * Built from the table of the first call and then kept; a later call with another table does not
 * rebuild it.
 */
let letterModel: PseudowordModel | undefined

/** Collecting several hundred thousand words again would stall the test at every pseudoword. */
let lastRealWords:
  | { table: CocaFrequencyTable; extraWords?: Iterable<string>; words: Set<string> }
  | undefined

/** Up to `count` different words that look English and are not. */
export function generatePseudowords(
  table: CocaFrequencyTable,
  count: number,
  extraWords?: Iterable<string>,
  random: Random = Math.random,
): string[] {
  letterModel ??= buildLetterModel(table)
  // Compared by identity: a new array with the same words collects again, and words added to the
  // same one go unnoticed.
  if (lastRealWords?.table !== table || lastRealWords.extraWords !== extraWords) {
    lastRealWords = { table, extraWords, words: collectRealWords(table, extraWords) }
  }
  const words: string[] = []
  // Failures add up over the whole call, and a repeated word counts as one. This ends the search
  // when the letters allow fewer words than asked for, and the list is then shorter, or empty for
  // an empty table.
  for (let failures = 0; words.length < count && failures < MAX_FAILURES; ) {
    const word = inventWord(letterModel, lastRealWords.words, random)
    if (word && !words.includes(word)) words.push(word)
    else failures += 1
  }
  return words
}

function buildLetterModel(table: CocaFrequencyTable): PseudowordModel {
  const model: PseudowordModel['model'] = new Map()
  const starts: string[] = []
  for (const { word } of rankedWords(table)) {
    const letters = lettersOf(word)
    if (letters.length < MIN_LETTERS || letters.length > MAX_SOURCE_LETTERS) continue
    starts.push(letters.slice(0, 2))
    // Runs one step past the last letter to record the ending: "lake" gives la-k, ak-e and ke-END.
    for (let end = 2; end <= letters.length; end++) {
      const context = letters.slice(end - 2, end)
      const next = letters[end] ?? END
      const counts = model.get(context) ?? new Map<string, number>()
      model.set(context, counts.set(next, (counts.get(next) ?? 0) + 1))
    }
  }
  return { model, starts }
}

function collectRealWords(table: CocaFrequencyTable, extraWords?: Iterable<string>): Set<string> {
  // The spelling is kept here, while with extra words both sources are reduced to plain letters.
  // Words too short or too long can then be dropped, as no pseudoword could equal them.
  if (!extraWords) return new Set(Object.keys(table))
  return new Set([...Object.keys(table), ...extraWords].map(lettersOf).filter(hasPseudowordLength))
}

function inventWord(
  { model, starts }: PseudowordModel,
  realWords: Set<string>,
  random: Random,
): string | undefined {
  for (let attempt = 0; attempt < ATTEMPTS_PER_WORD && starts.length > 0; attempt++) {
    let word = pickOne(starts, random)
    // A word of ten letters still draws once more. Unless that gives END it grows to eleven and is
    // rejected below, so no word is cut off in the middle.
    while (word.length <= MAX_LETTERS) {
      const counts = model.get(word.slice(-2))
      const next = counts ? pickWeighted(counts, random) : END
      if (next === END) break
      word += next
    }
    if (hasPseudowordLength(word) && !realWords.has(word)) return word
  }
  return undefined
}

function pickWeighted(counts: Map<string, number>, random: Random): string {
  // With counts r: 1 and END: 1, a draw of 0.7 starts at 1.4; r leaves 0.4 and END goes below
  // zero, so END is chosen. If rounding leaves a rest after the last symbol, that symbol stands.
  let rest = random() * sum(counts.values())
  let chosen = END
  for (const [symbol, count] of counts) {
    chosen = symbol
    rest -= count
    if (rest <= 0) break
  }
  return chosen
}

function lettersOf(word: string): string {
  return word.toLowerCase().replace(/[^a-z]/g, '')
}

function hasPseudowordLength({ length }: string): boolean {
  return length >= MIN_LETTERS && length <= MAX_LETTERS
}
