/** Counts the words of a book's text. Needs no page, worker or database, so it runs on a server too. */

import { createTimeSlicer } from '../../utils/yieldToMain'
import type { CocaFrequencyTable } from '../cocaFrequency'
import { bestLemma } from '../cocaLemma'
import { sum } from '../numbers'
import { collectProperNouns, isProperNounToken, wordTokensOf } from './wordTokens'

export interface LemmaCounts {
  /** Names and words outside the frequency table included. */
  totalTokens: number
  lemmaFreq: Record<string, number>
}

interface LemmaSources {
  table: CocaFrequencyTable
  /** The dictionary's headword for each token, null for one that it doesn't know. */
  lemmatizeTokens: (tokens: string[]) => Promise<(string | null)[]>
}

/** Names the whole counting rule; counts of another version are made again. */
export const ANALYZER_VERSION = 11

/** Small enough for a reader's own lookups to get their turn between two requests. */
const WORDS_PER_REQUEST = 1000

/** Short, since a single step over all the words of a novel may follow on it. */
const SLICE_MS = 12

/** A text in pieces that are quick to count, cut only at white space. */
const TEXT_PIECE = /[\s\S]{1,50000}\S*/g

/** A token counts when the dictionary has a headword for it that leads into the frequency table. */
export async function countLemmas(
  texts: string[],
  { table, lemmatizeTokens }: LemmaSources,
): Promise<LemmaCounts> {
  const pause = createTimeSlicer(SLICE_MS)
  const forms = await countForms(texts, pause)
  const properNouns = collectProperNouns(forms.keys())
  await pause()
  const commonForms = [...forms].filter(([form]) => !isProperNounToken(form, properNouns))
  await pause()
  const words = mergeCases(commonForms)
  await pause()
  const lemmaFreq = new Map<string, number>()
  for (let start = 0; start < words.length; start += WORDS_PER_REQUEST) {
    const batch = words.slice(start, start + WORDS_PER_REQUEST)
    const headwords = await lemmatizeTokens(batch.map(({ form }) => form))
    for (const [i, { count }] of batch.entries()) {
      const lemma = toCocaLemma(headwords[i] ?? null, table)
      if (lemma) lemmaFreq.set(lemma, (lemmaFreq.get(lemma) ?? 0) + count)
    }
  }
  return { totalTokens: sum(forms.values()), lemmaFreq: Object.fromEntries(lemmaFreq) }
}

function toCocaLemma(headword: string | null, table: CocaFrequencyTable): string | null {
  return headword === null ? null : bestLemma(headword, table)
}

async function countForms(
  texts: string[],
  pause: () => Promise<void>,
): Promise<Map<string, number>> {
  const forms = new Map<string, number>()
  for (const text of texts) {
    for (const [piece] of text.matchAll(TEXT_PIECE)) {
      for (const token of wordTokensOf(piece)) forms.set(token, (forms.get(token) ?? 0) + 1)
      await pause()
    }
  }
  return forms
}

/**
 * Each word once, in the form in which it first occurs. In alphabetical order, in which the
 * dictionary reads each page of its file once instead of jumping all over it.
 */
function mergeCases(forms: [form: string, count: number][]): { form: string; count: number }[] {
  const words = new Map<string, { form: string; count: number }>()
  for (const [form, count] of forms) {
    const word = words.get(form.toLowerCase())
    if (word) word.count += count
    else words.set(form.toLowerCase(), { form, count })
  }
  return [...words.keys()].sort().map((word) => words.get(word)!)
}
