import { lemmaCandidates } from '../../src/dictionary/lemmaCandidates.ts'
import { capitalize } from '../../src/utils/text/capitalize.ts'
import { foldText } from '../../src/utils/text/foldText.ts'
import { compareText, isSingleWord, NO_RANK } from './common.ts'
import type { EntryRow } from './database.ts'
import { cocaRankOf, type Ecdict, type EcdictWord, emptyRow } from './ecdict.ts'
import type { EverydayTerms } from './everydayTerms.ts'
import { noteOwnForm, noteSourceForm } from './formNotes.ts'
import type { Ranks } from './frequencyTable.ts'
import {
  formatGlosses,
  type GlossedWord,
  layOutGlosses,
  layOutLexiconEntry,
} from './glossLayout.ts'
import { followsSuffixRule, type Inflection, inflectionNote } from './inflections.ts'
import { isWordInCapitals, type Lexicon, type LexiconEntry } from './lexicon.ts'
import { CONTRACTIONS, FREE_COMBINATIONS } from './lists.ts'
import { CMU_WORDS } from './phonetics.ts'
import type { Plainness } from './plainness.ts'
import { explainReferences } from './references.ts'
import { type GlossLine, readGlosses, type SourceGlosses } from './sourceGlosses.ts'
import { WORD_CLASSES, type Wordnet, type WordnetLemma } from './wordnet.ts'

export interface Entry extends EntryRow {
  /** What `t` was made from. */
  lines: GlossLine[]
  rank?: number
  /** The word is this one's plural or a form of this verb, with a meaning of its own. */
  formOf?: string
}

const NAME_FIELDS = ['人名', '地名']
const NAME_GLOSS = /（[^）]*(?:人名|姓|[男女]子名|地名)/

type EntryContent = Pick<Entry, 'lines' | 'pos' | 'x'>

export interface Sources {
  ecdict: Ecdict
  wordnet: Wordnet
  ranks: Ranks
  plainness: Plainness
  lexicon: Lexicon
  everydayTerms: EverydayTerms
  inflections: Map<string, Inflection>
  /** A word's IPA, or an empty text. */
  transcribe: (word: string) => string
}

/** The dictionary's entries in alphabetical order. */
export function buildEntries(sources: Sources): Entry[] {
  const records = new Map(sources.ecdict)
  for (const [word, { place }] of sources.lexicon) {
    // The source has no accents, and lacks words of today such as "power bank" and "WeChat".
    const record = isWordInCapitals(word)
      ? recordWithoutSource(word)
      : (records.get(word) ?? records.get(foldText(word)) ?? recordOfToday(word, sources))
    if (!record) throw new Error(`${place}: the source has no "${word}"`)
    records.set(word, record)
  }
  const entries = new Map<string, Entry>()
  for (const [word, record] of records) {
    const entry = buildEntry(word, record, sources)
    if (entry) entries.set(word, entry)
  }
  explainReferences(entries)
  shareExamplesOfForms(entries, sources.lexicon)
  for (const [spelling, meaning] of CONTRACTIONS) {
    const word = spelling.toLowerCase()
    const t = `abbr. ${meaning.replace('; ', ' 或 ')} 的缩写`
    entries.set(word, { word, spelling, p: sources.transcribe(word), t, lines: [] })
  }
  return [...entries.values()].sort((a, b) => compareText(a.word, b.word))
}

/** "Hand" shows the noun; an example of the mere form "handed" shows how its verb is used. */
function shareExamplesOfForms(entries: Map<string, Entry>, lexicon: Lexicon): void {
  for (const [form, { formOf = '', parts, example }] of lexicon) {
    const base = entries.get(formOf.toLowerCase())
    const [note] = entries.get(form)?.lines ?? []
    const line = base?.lines.find(({ pos }) => pos.startsWith(note!.pos[0]!))
    if (!base || !line || !example || parts.length > 0) continue
    const examples: { pos?: string }[] = JSON.parse(base.x ?? '[]')
    if (examples.some(({ pos }) => pos === line.pos)) continue
    base.x = JSON.stringify([...examples, { pos: line.pos, ...example }])
  }
}

/** Transcriptions for the inflected forms that have no entry of their own. */
export function buildPronunciations(
  entries: Entry[],
  { transcribe }: Sources,
): [word: string, ipa: string][] {
  const headwords = new Set(entries.map(({ word }) => word))
  const isInflectedForm = (word: string) =>
    !headwords.has(word) && lemmaCandidates(word).some((lemma) => headwords.has(lemma))
  return [...CMU_WORDS.keys()]
    .filter((word) => /^[a-z][a-z'-]*$/.test(word) && isInflectedForm(word))
    .map((word) => [word, transcribe(word)])
}

/** For what the everyday terms ask for, and for a phrase or abbreviation of known words or letters. */
function recordOfToday(term: string, { ecdict, everydayTerms }: Sources): EcdictWord | undefined {
  const words = term.match(/[^ .]+/g)?.map((word) => word.replace(/'s?$/, '')) ?? []
  const isKnown = words.length > 1 && words.every((word) => ecdict.has(word))
  if (!isKnown && !everydayTerms.has(term)) return undefined
  return recordWithoutSource(term)
}

function recordWithoutSource(term: string): EcdictWord {
  return { rows: [emptyRow(term)], cocaRank: NO_RANK, examTags: new Set() }
}

function buildEntry(word: string, record: EcdictWord, sources: Sources): Entry | undefined {
  const { wordnet, ranks, lexicon } = sources
  const own = lexicon.get(word)
  const glosses = readGlosses(word, record, sources.plainness)
  const rank = ranks.get(word) ?? NO_RANK
  const glossed = { word, rank, glosses, lemma: wordnet.lemmas.get(word) }
  const content = own
    ? lexiconContent(own, glossed, sources)
    : sourceContent(record, glossed, sources)
  if (!content || content.lines.length === 0) return undefined
  const formOf = own && lemmaOfOwnForm(own, sources)
  const isSounded = own || isSingleWord(word) || record.rows.some(({ phonetic }) => phonetic)
  return {
    word,
    spelling: own?.spelling ?? sourceSpelling(word, record, content.lines),
    // The sound of most phrases says nothing new.
    p: isSounded ? sources.transcribe(own?.spelling ?? word) : undefined,
    t: formatGlosses(content.lines),
    // "glasses" has no rank of its own, and a Chinese search would put every rarity before it.
    rank: ranks.get(word) ?? ranks.get(formOf ?? ''),
    formOf,
    ...content,
  }
}

function lexiconContent(own: LexiconEntry, glossed: GlossedWord, sources: Sources): EntryContent {
  const {
    parts: [main],
    example,
  } = own
  const { lexicon, everydayTerms } = sources
  const isInCapitals = isWordInCapitals(glossed.word)
  const inCapitals = isInCapitals ? undefined : lexicon.get(capitalize(glossed.word))
  const senses = layOutLexiconEntry(own, glossed, everydayTerms, inCapitals)
  return {
    lines: isInCapitals ? senses : noteOwnForm(own, senses, sources),
    // The screens show the first item of a list with the first sense.
    x: main && example && JSON.stringify([{ pos: main.pos, ...example }]),
  }
}

function sourceContent(
  record: EcdictWord,
  glossed: GlossedWord,
  sources: Sources,
): EntryContent | undefined {
  const { word, glosses, lemma } = glossed
  const isKept = isSingleWord(word)
    ? isWordKept(word, record, glosses, sources)
    : isPhraseKept(word, glosses, sources)
  if (!isKept) return undefined
  const senses = layOutGlosses(glossed, sources.plainness)
  const lines = noteSourceForm(word, senses, sources)
  const isForm = lines[0]?.isNote
  return {
    lines,
    // A suggestion shows `pos` before the first line, which mostly names its own.
    pos: lemma && !isForm && senses.every((line) => !line.pos) ? usualWordClass(lemma) : undefined,
    x: isForm ? undefined : exampleOf(word, senses, sources.wordnet),
  }
}

/** The source writes many names small, and others all in capitals. */
function sourceSpelling(word: string, { rows }: EcdictWord, [line]: GlossLine[]): string {
  const spelling = rows[0].word.trim()
  if (!isSingleWord(word) || /[A-Z].*[a-z]/.test(spelling)) return spelling
  const [sense = ''] = line?.senses ?? []
  const written = /^（(\p{Lu}\p{L}+)）人名/u.exec(sense)?.[1]
  if (written?.toLowerCase() === word) return written
  const isName = NAME_FIELDS.includes(line?.field ?? '') || NAME_GLOSS.test(sense)
  return isName || /^[A-Z]{5,}$/.test(spelling) ? capitalize(word) : spelling
}

function lemmaOfOwnForm({ spelling, parts: [main] }: LexiconEntry, { inflections }: Sources) {
  const inflection = inflections.get(spelling.toLowerCase())
  return inflection && inflectionNote(inflection)?.pos === main?.pos ? inflection.lemma : undefined
}

function isWordKept(word: string, record: EcdictWord, glosses: SourceGlosses, sources: Sources) {
  const { rows, cocaRank, examTags } = record
  const isListed = sources.ranks.has(word) || examTags.size > 0
  const inflection = sources.inflections.get(word)
  // The lemma's entry serves for a regular form.
  if (inflection?.isRegular && !isListed && !rows[0].collins) return false
  if (isListed || cocaRank < NO_RANK || isIrregularForm(word, inflection)) return true
  if (isMachineTranslated(glosses) || isUnnamedForm(word, glosses, sources)) return false
  return sources.wordnet.lemmas.has(word) || (glosses.general.length > 0 && CMU_WORDS.has(word))
}

/** The source doesn't know that "canceled" and "mosquitoes" are mere forms, and explains them badly. */
function isUnnamedForm(word: string, { general }: SourceGlosses, sources: Sources): boolean {
  const { inflections, wordnet, lexicon } = sources
  if (!/(?:s|ed|ing)$/.test(word) || inflections.has(word) || wordnet.lemmas.has(word)) return false
  if (general.some(({ senses }) => senses.some((sense) => NAME_GLOSS.test(sense)))) return false
  return lemmaCandidates(word).some((lemma) => lexicon.has(lemma) && followsSuffixRule(word, lemma))
}

function isPhraseKept(phrase: string, glosses: SourceGlosses, sources: Sources): boolean {
  const { ecdict, wordnet, ranks, inflections } = sources
  if (isMachineTranslated(glosses) || phrase.startsWith('be ')) return false
  if (FREE_COMBINATIONS.has(phrase)) return false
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
  return !!inflection && !inflection.isRegular && lemmaCandidates(word).includes(inflection.lemma)
}

function usualWordClass({ counts, senses }: WordnetLemma): string | undefined {
  return WORD_CLASSES.toSorted(
    (a, b) => counts[b] - counts[a] || (senses[b]?.length ?? 0) - (senses[a]?.length ?? 0),
  )[0]
}

/** Only for a word with one sense: for others nobody knows which of them WordNet's sentence shows. */
function exampleOf(word: string, lines: GlossLine[], wordnet: Wordnet): string | undefined {
  const [line, ...otherLines] = lines
  const classes = WORD_CLASSES.filter((pos) => wordnet.lemmas.get(word)?.senses[pos])
  const senses = classes.flatMap((wordClass) => wordnet.sensesOf(word, wordClass, 2))
  if (senses.length !== 1 || otherLines.length > 0) return undefined
  return JSON.stringify([{ pos: line?.pos || undefined, ...senses[0] }])
}
