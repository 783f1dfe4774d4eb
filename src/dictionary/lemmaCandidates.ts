import lemmatizer from 'wink-lemmatizer'

/** The headwords that a word form may belong to, best guesses first. */
export function lemmaCandidates(form: string): string[] {
  const word = form.trim().toLowerCase()
  const stems = [lemmatizer.verb(word), lemmatizer.noun(word), lemmatizer.adjective(word)]
  if (word.length > 4 && word.endsWith('ly')) stems.push(word.slice(0, -2))
  if (word.length > 5 && word.endsWith('ily')) stems.push(`${word.slice(0, -3)}y`)
  return [...new Set([...stems, word])].filter((stem) => word.length > 1 && stem.length > 1)
}
