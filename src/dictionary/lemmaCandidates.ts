import lemmatizer from 'wink-lemmatizer'

/** Such as "hat" or "quit": its last letter is doubled before "-ed" and "-ing". */
const DOUBLING_STEM = /^(?:qu|[^aeiou])*[aeiouy][^aeiouwxy]$/
/** Only after these is "-es" the ending; elsewhere the e belongs to the word. */
const STEM_BEFORE_ES = /(?:[osxz]|[cs]h)$/

/** The headwords that a word form may belong to, best guesses first. */
export function lemmaCandidates(form: string): string[] {
  const word = form.trim().toLowerCase()
  const stems = [verbLemma(word), lemmatizer.noun(word), lemmatizer.adjective(word)]
  // The library only finds plurals that are longer than their singular.
  if (word.length > 4 && word.endsWith('men')) stems.push(`${word.slice(0, -2)}an`)
  if (word.length > 4 && word.endsWith('ly')) stems.push(word.slice(0, -2))
  if (word.length > 5 && word.endsWith('ily')) stems.push(`${word.slice(0, -3)}y`)
  return [...new Set([...stems, word])].filter((stem) => word.length > 1 && stem.length > 1)
}

/**
 * The verb that a form may belong to. The library would take "hating" for a form of "hat", and "dames"
 * for one of "dam".
 */
export function verbLemma(form: string): string {
  const lemma = lemmatizer.verb(form)
  if (form === `${lemma}es` && !STEM_BEFORE_ES.test(lemma)) return form
  const hasLostE = [`${lemma}ed`, `${lemma}ing`].includes(form) && DOUBLING_STEM.test(lemma)
  return hasLostE ? lemmatizer.verb(`${lemma}es`) : lemma
}

/** Whether a word is a verb in its base form, as "found" is besides a form of "find". */
export function isVerb(word: string): boolean {
  return lemmatizer.verb(`${word}s`) === word
}

/** In the singular or plural. */
export function canBeNoun(word: string): boolean {
  // "Axes" leads to "ax", and "believes" to "belief".
  return lemmatizer.noun(word) !== word || word.startsWith(lemmatizer.noun(`${word}s`))
}

export function canBeAdjective(word: string): boolean {
  return lemmatizer.adjective(`${word}est`) === word
}
