import { isInflectionOnly } from '../glossLines'
import { lemmaCandidates } from '../lemmaCandidates'
import type { DictHeadwordEntry, LookupAnswer } from './protocol'
import type { DictionaryQueries } from './queries'

/** A lower-case word, then the headwords that it may be a form of. */
export function wordForms(word: string): string[] {
  return [...new Set([word, ...lemmaCandidates(word)])]
}

export function lookupEntries(queries: DictionaryQueries, word: string): LookupAnswer {
  const key = word.trim().toLowerCase().replace(/[‘’]/g, "'")
  let allEntries = entriesOfForms(queries, key)
  // A tap selects "mother's" whole, and no lemma candidate drops that ending.
  if (allEntries.length === 0 && key.endsWith("'s")) {
    allEntries = entriesOfForms(queries, key.slice(0, -2))
  }
  const primary = allEntries.find(({ entry }) => !isInflectionOnly(entry)) ?? allEntries[0]

  const pronByHeadword: Record<string, string> = {}
  for (const form of new Set([key, ...allEntries.map(({ headword }) => headword)])) {
    try {
      const pronunciation = queries.pronunciationOf(form)
      if (pronunciation) pronByHeadword[form] = pronunciation
    } catch {
      // The entries are worth showing without it.
    }
  }
  return { entry: primary?.entry ?? null, allEntries, pronByHeadword }
}

/** For each token, itself when it is a headword, else its first lemma candidate that is one. */
export function headwordLemmas(queries: DictionaryQueries, tokens: string[]): (string | null)[] {
  const forms = tokens.map((token) => token.trim().toLowerCase())
  const candidatesByForm = new Map(
    Array.from(queries.missingHeadwords(forms), (form) => [form, lemmaCandidates(form)]),
  )
  const missing = queries.missingHeadwords([...candidatesByForm.values()].flat())
  return forms.map((form) => {
    const candidates = candidatesByForm.get(form)
    return candidates ? (candidates.find((lemma) => !missing.has(lemma)) ?? null) : form
  })
}

/** The distinct headwords of a text, in the order of their first occurrence. */
export function sectionLemmas(queries: DictionaryQueries, text: string): string[] {
  const tokens = new Set(text.match(/[A-Za-z][A-Za-z'-]+/g))
  const lemmas = headwordLemmas(queries, [...tokens])
  return [...new Set(lemmas.filter((lemma) => lemma !== null))]
}

function entriesOfForms(queries: DictionaryQueries, word: string): DictHeadwordEntry[] {
  return wordForms(word).flatMap((headword) => {
    const entry = queries.entryOf(headword)
    return entry ? [{ headword, entry }] : []
  })
}
