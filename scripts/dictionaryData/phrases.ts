import lemmatizer from 'wink-lemmatizer'
import type { PhraseEntry } from '../../src/dictionary/worker/protocol.ts'
import { compareText } from './common.ts'
import type { Entry, Sources } from './entries.ts'
import { MAIN_POS } from './lists.ts'
import type { Wordnet, WordnetLemma } from './wordnet.ts'

const PARTICLES = new Set(
  'up down in out on off over away back by through along around about apart aside forward together into onto to for with after at against across'.split(
    ' ',
  ),
)
const POSSESSIVES = ['my', 'your', 'his', 'her', 'its', 'our', 'their']
const UNRANKED = 50_000

/** The headwords of two to four words, the most useful first. */
export function buildPhrases(entries: Entry[], sources: Sources): PhraseEntry[] {
  return entries
    .flatMap((entry) => describePhrase(entry, sources) ?? [])
    .sort((a, b) => a.rarity - b.rarity || compareText(a.w, b.w))
    .flatMap(({ w, tier, t, ty }, index) => {
      const phrase = { w, tier, r: index + 1, t, ty }
      if (!/\bone's\b/.test(w)) return [phrase]
      return POSSESSIVES.map((possessive) => ({ ...phrase, k: w.replace(/\bone's\b/, possessive) }))
    })
}

function describePhrase({ word: phrase, lines }: Entry, { wordnet, ranks }: Sources) {
  const words = phrase.split(' ')
  const senses = lines.filter(({ field }) => !field).flatMap((line) => line.senses)
  if (words.length < 2 || words.length > 4 || senses.length === 0) return undefined

  const rankOf = (word: string) =>
    ranks.get(word) ?? ranks.get(lemmatizer.verb(word)) ?? ranks.get(lemmatizer.noun(word))
  const rarestRank = Math.max(...words.map((word) => rankOf(word) ?? UNRANKED))
  const lemma = wordnet.lemmas.get(phrase)
  const uses = lemma ? countUses(lemma) : 0
  const ty = kindOfPhrase(words, lemma, wordnet)

  // Offered while reading: WordNet's phrases, and common words held together by a small one.
  const isEstablished = lemma && (uses > 0 || ty !== 'compound' || rarestRank <= 8000)
  const hasSmallWord = words.some(
    (word) => PARTICLES.has(word) || hasMainPos(word, 'prep.', 'conj.', 'pron.'),
  )
  const hasContentWord = words.some((word) => !MAIN_POS.has(word) || hasMainPos(word, 'v.'))
  return {
    w: phrase,
    tier: isEstablished || (hasSmallWord && hasContentWord && rarestRank <= 4000) ? 'A' : 'B',
    t: [...new Set(senses)].slice(0, 6).join('；'),
    ty,
    rarity: rarestRank - (lemma ? 3000 + 200 * uses : 0),
  }
}

function kindOfPhrase(words: string[], lemma: WordnetLemma | undefined, wordnet: Wordnet): string {
  const [head = '', ...rest] = words
  if (lemma ? lemma.senses['v.'] : isMostlyVerb(head, wordnet)) {
    return rest.every((word) => PARTICLES.has(word)) ? 'phrasal' : 'collocation'
  }
  if (lemma?.senses['n.']) return 'compound'
  return words.some((word) => hasMainPos(word, 'prep.', 'conj.')) ? 'collocation' : 'noun-chunk'
}

function isMostlyVerb(word: string, wordnet: Wordnet): boolean {
  const lemma = wordnet.lemmas.get(word)
  if (!lemma || hasMainPos(word, 'prep.', 'conj.', 'adv.')) return false
  return hasMainPos(word, 'v.') || lemma.counts['v.'] > countUses(lemma) / 2
}

function hasMainPos(word: string, ...tags: string[]): boolean {
  return tags.includes(MAIN_POS.get(word) ?? '')
}

function countUses({ counts }: WordnetLemma): number {
  return Object.values(counts).reduce((sum, count) => sum + count)
}
