import { compareText, isSingleWord, NO_RANK } from './common.ts'
import type { EntryRow } from './database.ts'
import { cocaRankOf, type Ecdict, type EcdictWord } from './ecdict.ts'
import type { Ranks } from './frequencyTable.ts'
import { chooseMainPos, formatGlosses, layOutGlosses } from './glossLayout.ts'
import { findInflections, type Inflection, inflectionNote, reachableLemmas } from './inflections.ts'
import { CONTRACTIONS, OWN_WORDS } from './lists.ts'
import { CMU_WORDS, choosePhonetic, phonemesToIpa } from './phonetics.ts'
import type { Plainness } from './plainness.ts'
import { type GlossLine, readGlosses, type SourceGlosses } from './sourceGlosses.ts'
import { WORD_CLASSES, type Wordnet, type WordnetLemma } from './wordnet.ts'

export interface Entry extends EntryRow {
  /** What `t` was made from. */
  lines: GlossLine[]
}

export interface Sources {
  ecdict: Ecdict
  wordnet: Wordnet
  ranks: Ranks
  plainness: Plainness
}

interface Context extends Sources {
  inflections: Map<string, Inflection>
}

/** The dictionary's entries in alphabetical order. */
export function buildEntries(sources: Sources): Entry[] {
  const context = { ...sources, inflections: findInflections(sources.ecdict) }
  const entries = new Map<string, Entry>()
  for (const [word, record] of sources.ecdict) {
    const entry = buildEntry(word, record, context)
    if (entry) entries.set(word, entry)
  }
  for (const [word, meaning] of CONTRACTIONS) {
    const t = `abbr. ${meaning.replace('; ', ' 或 ')} 的缩写`
    entries.set(word, { word, p: choosePhonetic(word, ''), t, lines: [] })
  }
  return [...entries.values()].sort((a, b) => compareText(a.word, b.word))
}

/** Transcriptions for the inflected forms that have no entry of their own. */
export function buildPronunciations(entries: Entry[]): [word: string, ipa: string][] {
  const headwords = new Set(entries.map(({ word }) => word))
  const isInflectedForm = (word: string) =>
    !headwords.has(word) && reachableLemmas(word).some((lemma) => headwords.has(lemma))
  return [...CMU_WORDS]
    .filter(([word]) => /^[a-z][a-z'-]*$/.test(word) && isInflectedForm(word))
    .map(([word, phonemes]) => [word, phonemesToIpa(phonemes)])
}

function buildEntry(word: string, record: EcdictWord, context: Context): Entry | undefined {
  const { wordnet, ranks, plainness } = context
  const glosses = readGlosses(word, record, plainness)
  const isKept = isSingleWord(word)
    ? isWordKept(word, record, glosses, context)
    : isPhraseKept(word, glosses, context)
  if (!isKept) return undefined

  const lemma = wordnet.lemmas.get(word)
  const mainPos = chooseMainPos(word, glosses.general, lemma)
  const rank = ranks.get(word) ?? NO_RANK
  const lines = layOutGlosses({ word, rank, mainPos, glosses }, plainness)
  const note = chooseInflectionNote(word, lines.length > 0, context)
  if (note) lines.push(note)
  if (lines.length === 0) return undefined
  return {
    word,
    p: choosePhonetic(word, record.rows.find((row) => row.phonetic)?.phonetic ?? ''),
    t: formatGlosses(lines),
    // A suggestion shows `pos` before the first line, which mostly names its own.
    pos: lemma && lines.every((line) => !line.pos) ? usualWordClass(lemma) : undefined,
    x: examplesOf(word, mainPos, lines, wordnet),
    lines,
  }
}

function isWordKept(word: string, record: EcdictWord, glosses: SourceGlosses, context: Context) {
  const { rows, cocaRank, examTags } = record
  const isListed = context.ranks.has(word) || examTags.size > 0
  const inflection = context.inflections.get(word)
  // The lemma's entry serves for a regular form.
  if (inflection?.isRegular && !isListed && !rows[0].collins) return false
  if (isListed || cocaRank < NO_RANK || isIrregularForm(word, inflection)) return true
  if (isMachineTranslated(glosses)) return false
  return context.wordnet.lemmas.has(word) || (glosses.general.length > 0 && CMU_WORDS.has(word))
}

function isPhraseKept(phrase: string, glosses: SourceGlosses, context: Context): boolean {
  const { ecdict, wordnet, ranks, inflections } = context
  if (isMachineTranslated(glosses) || phrase.startsWith('be ')) return false
  if (wordnet.lemmas.has(phrase)) return true
  const words = phrase.split(' ')
  const isKnown = (word: string) =>
    cocaRankOf(ecdict, word) <= 8000 || ranks.has(word) || inflections.has(word)
  return glosses.general.length > 0 && words.length <= 4 && words.every(isKnown)
}

function isMachineTranslated({ general, technical }: SourceGlosses): boolean {
  return general.length === 0 && technical.every(({ field }) => field === '网络')
}

function isIrregularForm(word: string, inflection: Inflection | undefined): boolean {
  return !!inflection && !inflection.isRegular && reachableLemmas(word).includes(inflection.lemma)
}

/** Only where the lemma is the better answer: for "went" and "running", not for "evening". */
function chooseInflectionNote(word: string, hasSenses: boolean, context: Context) {
  const { inflections, wordnet, ranks } = context
  const inflection = isSingleWord(word) ? inflections.get(word) : undefined
  if (!inflection || !reachableLemmas(word).includes(inflection.lemma)) return undefined
  if (!inflection.isRegular && !hasSenses) return inflectionNote(inflection)

  const counts = wordnet.lemmas.get(word)?.counts
  const usesOfItsOwn = counts ? counts['n.'] + counts['adj.'] : 0
  const isOwnWord = OWN_WORDS.has(word) || (inflection.isRegular && usesOfItsOwn >= 8)
  const isMuchRarer = (ranks.get(word) ?? NO_RANK) > 3 * (ranks.get(inflection.lemma) ?? NO_RANK)
  return isMuchRarer && !isOwnWord ? inflectionNote(inflection) : undefined
}

function usualWordClass({ counts, senses }: WordnetLemma): string | undefined {
  return WORD_CLASSES.toSorted(
    (a, b) => counts[b] - counts[a] || (senses[b]?.length ?? 0) - (senses[a]?.length ?? 0),
  )[0]
}

/**
 * The screens pair a list of examples item by item with the definitions, which is right only for a
 * word with one sense. Other words get their sentences as one text, shown below the senses.
 */
function examplesOf(word: string, mainPos: string, lines: GlossLine[], wordnet: Wordnet) {
  const classes = WORD_CLASSES.filter((pos) => wordnet.lemmas.get(word)?.senses[pos])
  const wordClass = WORD_CLASSES.find((pos) => pos === mainPos) ?? classes[0]
  const senses = wordClass ? wordnet.sensesOf(word, wordClass, 6) : []
  const [line] = lines
  if (senses.length === 1 && lines.length === 1 && classes.length === 1 && !line?.isNote) {
    return JSON.stringify([{ pos: line?.pos || undefined, ...senses[0] }])
  }
  if (!isSingleWord(word)) return undefined
  const sentences = senses.map(({ en }) => en).filter((sentence) => sentence?.includes(' '))
  return [...new Set(sentences)].slice(0, 3).join(' | ')
}
