import { lemmaCandidates } from '../../src/dictionary/lemmaCandidates.ts'
import { isSingleWord, NO_RANK } from './common.ts'
import type { Sources } from './entries.ts'
import { type Inflection, inflectionNote, regularInflection } from './inflections.ts'
import type { LexiconEntry } from './lexicon.ts'
import { OWN_WORDS } from './lists.ts'
import type { GlossLine } from './sourceGlosses.ts'

/** A "gardener" is no comparative. */
const REGULAR_FORM = /(?:[^s]s|ed|ing|est)$/

/**
 * An entry's lines with the note that names its lemma, such as "v. go的过去式". The note comes first
 * where the word is mostly a form in books, as the lexicon says, and else behind its own senses.
 */
export function noteOwnForm(
  { spelling, formOf, place }: LexiconEntry,
  senses: GlossLine[],
  sources: Sources,
): GlossLine[] {
  const form = spelling.toLowerCase()
  const inflection = formOf
    ? namedInflection(form, formOf.toLowerCase(), sources)
    : findInflection(form, sources)
  if (formOf && !inflection) {
    throw new Error(
      `${place}: irregularForms.txt has to say which form "${form}" is of "${formOf}"`,
    )
  }
  return addNote(inflection, senses, !!formOf)
}

/**
 * The same for a word that the lexicon leaves to the source. Without senses, only a form that the source
 * names becomes a headword: more of them would change how the words of every analysed book are counted.
 */
export function noteSourceForm(word: string, senses: GlossLine[], sources: Sources): GlossLine[] {
  const hasSenses = senses.length > 0
  const inflection = findInflection(word, sources)
  const isForm = !!inflection && isMostlyForm(word, inflection, hasSenses, sources)
  if (!hasSenses && !(isForm && sources.inflections.get(word) === inflection)) return []
  // Trades have "got" for an enzyme; their terms name no part of speech.
  const isVerbForm = isForm && inflectionNote(inflection)?.pos === 'v.'
  return addNote(inflection, isVerbForm ? senses.filter(({ pos }) => pos) : senses, isForm)
}

function addNote(inflection: Inflection | undefined, senses: GlossLine[], isMostlyForm: boolean) {
  const note = inflection && inflectionNote(inflection)
  if (!note) return senses
  return isMostlyForm ? [note, ...senses] : [...senses, note]
}

function namedInflection(form: string, lemma: string, { inflections }: Sources) {
  const known = inflections.get(form)
  return known?.lemma === lemma ? known : regularInflection(form, lemma)
}

function findInflection(form: string, { inflections, lexicon }: Sources): Inflection | undefined {
  if (!isSingleWord(form) || OWN_WORDS.has(form)) return undefined
  const lemmas = lemmaCandidates(form).filter((lemma) => lemma !== form)
  const known = inflections.get(form)
  if (known && lemmas.includes(known.lemma)) return known
  if (!REGULAR_FORM.test(form)) return undefined
  return lemmas
    .filter((lemma) => lexicon.has(lemma))
    .map((lemma) => regularInflection(form, lemma))
    .find(Boolean)
}

function isMostlyForm(
  word: string,
  inflection: Inflection,
  hasSenses: boolean,
  { wordnet, ranks, lexicon }: Sources,
): boolean {
  const { lemma, isRegular } = inflection
  if (!isRegular && !hasSenses) return true

  // A common form with a meaning of its own would stand in the lexicon too, but for some plurals.
  const pos = inflectionNote(inflection)?.pos
  const lemmaParts = lexicon.get(lemma)?.parts ?? []
  if (pos !== 'n.' && lemmaParts.some((part) => part.pos === pos)) return true

  const counts = wordnet.lemmas.get(word)?.counts
  const usesOfItsOwn = counts ? counts['n.'] + counts['adj.'] : 0
  const isOwnWord = isRegular && usesOfItsOwn >= 8
  const isMuchRarer = (ranks.get(word) ?? NO_RANK) > 3 * (ranks.get(lemma) ?? NO_RANK)
  return isMuchRarer && !isOwnWord
}
