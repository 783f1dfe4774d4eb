import { readFileSync } from 'node:fs'

/** The lines of a hand-made list in `lists/`, without its comments. */
function readLines(name: string): string[] {
  const text = readFileSync(new URL(`lists/${name}.txt`, import.meta.url), 'utf8')
  return text.split(/\r?\n/).filter((line) => line && !line.startsWith('#'))
}

/** A key on each line, then a blank and its value. */
function readList(name: string): Map<string, string> {
  return new Map(
    readLines(name).map((line) => {
      const [key = '', ...value] = line.split(' ')
      return [key, value.join(' ')]
    }),
  )
}

export const CONTRACTIONS = readList('contractions')
export const FREE_COMBINATIONS = new Set(readLines('freeCombinations'))
export const IRREGULAR_FORMS = readList('irregularForms')
export const OWN_WORDS = new Set(readLines('ownWords'))
export const PHONEMES = readList('phonemes')
export const PHONETICS = readList('phonetics')
