/*
 * Picks the entries of two to four words and turns them into a ranked phrase list. Each entry is
 * described first, with its kind, tier and a rarity score, or dropped; the rest are sorted by that
 * score, and their place becomes the rank. WordNet's own data on a phrase is preferred, and the
 * lexicon's first part of speech for its words fills in where WordNet doesn't have it.
 */
import lemmatizer from 'wink-lemmatizer'
import type { PhraseEntry } from '../../src/dictionary/worker/protocol.ts'
import { compareText } from './common.ts'
import type { Entry, Sources } from './entries.ts'
import type { Lexicon } from './lexicon.ts'
import type { WordnetLemma } from './wordnet.ts'

const PARTICLES = new Set(
  'up down in out on off over away back by through along around about apart aside forward past together into onto to for with after at against across'.split(
    ' ',
  ),
)
const LINKING_CLASSES = ['prep.', 'conj.', 'pron.', 'det.', 'num.']
/** The commonest words of these say too little to make a phrase with another small word. */
const FUNCTION_CLASSES = ['prep.', 'conj.', 'pron.', 'det.', 'art.', 'aux.', 'adv.']
const LAST_FUNCTION_RANK = 150
const POSSESSIVES = ['my', 'your', 'his', 'her', 'its', 'our', 'their']
/**
 * Stands in for a missing rank, far beyond the limits of 4000 and 8000 below, so one unknown word
 * makes the whole phrase rare.
 */
const UNRANKED = 50_000

/** The headwords of two to four words, the most useful first. */
export function buildPhrases(entries: Entry[], sources: Sources): PhraseEntry[] {
  return entries
    .flatMap((entry) => describePhrase(entry, sources) ?? [])
    .sort((a, b) => a.rarity - b.rarity || compareText(a.w, b.w))
    .flatMap(({ w, tier, t, ty, isFixed }, index) => {
      // The rank is taken before "one's" is spread over the possessives, so all those variants
      // share it: "change one's mind" gives "change my mind" as `k`, while `w` stays the same.
      const phrase = { w, tier, r: index + 1, t, ty, isFixed }
      if (!/\bone's\b/.test(w)) return [phrase]
      return POSSESSIVES.map((possessive) => ({ ...phrase, k: w.replace(/\bone's\b/, possessive) }))
    })
}

function describePhrase({ word: phrase, lines }: Entry, sources: Sources) {
  const { wordnet, ranks, lexicon } = sources
  const words = phrase.split(' ')
  const senses = lines.filter(({ field }) => !field).flatMap((line) => line.senses)
  if (words.length < 2 || words.length > 4 || senses.length === 0) return undefined

  // An inflected word without a rank of its own takes that of its verb base, or else of its noun
  // base.
  const rankOf = (word: string) =>
    ranks.get(word) ?? ranks.get(lemmatizer.verb(word)) ?? ranks.get(lemmatizer.noun(word))
  const rarestRank = Math.max(...words.map((word) => rankOf(word) ?? UNRANKED))
  const lemma = wordnet.lemmas.get(phrase)
  const uses = lemma ? countUses(lemma) : 0
  const ty = kindOfPhrase(words, lemma, sources)

  // Offered while reading: WordNet's phrases, and common words held together by a small one.
  const isEstablished = lemma && (uses > 0 || ty !== 'compound' || rarestRank <= 8000)
  const hasSmallWord = words.some(
    (word) => PARTICLES.has(word) || isMainly(word, LINKING_CLASSES, lexicon),
  )
  // A word that can also be a verb counts as content, however common it is.
  const isFunctionWord = (word: string) =>
    (ranks.get(word) ?? UNRANKED) <= LAST_FUNCTION_RANK &&
    isMainly(word, FUNCTION_CLASSES, lexicon) &&
    !lexicon.get(word)?.parts.some(({ pos }) => pos === 'v.')
  const hasContentWord = !words.every(isFunctionWord)
  // A lower rarity sorts first and may be negative: a WordNet phrase with 2 uses and a rarest rank
  // of 5000 gets 5000 - 3000 - 400 = 1600. An undefined `isFixed` vanishes from the JSON.
  return {
    w: phrase,
    tier: isEstablished || (hasSmallWord && hasContentWord && rarestRank <= 4000) ? 'A' : 'B',
    t: [...new Set(senses)].slice(0, 6).join('；'),
    ty,
    isFixed: isMainly(phrase, ['int.'], lexicon) || undefined,
    rarity: rarestRank - (lemma ? 3000 + 200 * uses : 0),
  }
}

function kindOfPhrase(words: string[], lemma: WordnetLemma | undefined, sources: Sources): string {
  const [head = '', ...rest] = words
  // For a phrase that WordNet has, its own senses decide; the first word is judged only for the
  // others.
  if (lemma ? lemma.senses['v.'] : isMostlyVerb(head, sources)) {
    return rest.every((word) => PARTICLES.has(word)) ? 'phrasal' : 'collocation'
  }
  if (lemma?.senses['n.']) return 'compound'
  const isLinked = words.some((word) => isMainly(word, ['prep.', 'conj.'], sources.lexicon))
  return isLinked ? 'collocation' : 'noun-chunk'
}

function isMostlyVerb(word: string, { wordnet, lexicon }: Sources): boolean {
  if (lexicon.has(word)) return isMainly(word, ['v.'], lexicon)
  const lemma = wordnet.lemmas.get(word)
  return !!lemma && lemma.counts['v.'] > countUses(lemma) / 2
}

/**
 * Only the first part of speech counts; a word outside the lexicon gives an empty string, which
 * matches no class.
 */
function isMainly(word: string, partsOfSpeech: string[], lexicon: Lexicon): boolean {
  return partsOfSpeech.includes(lexicon.get(word)?.parts[0]?.pos ?? '')
}

function countUses({ counts }: WordnetLemma): number {
  return Object.values(counts).reduce((sum, count) => sum + count)
}
