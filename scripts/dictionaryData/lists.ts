import { readFileSync } from 'node:fs'

/** The hand-made lists in `lists/`: a key on each line, then a blank and its value. */
function readList(name: string): Map<string, string> {
  const text = readFileSync(new URL(`lists/${name}.txt`, import.meta.url), 'utf8')
  const lines = text.split(/\r?\n/).filter((line) => line && !line.startsWith('#'))
  return new Map(
    lines.map((line) => {
      const [key = '', ...value] = line.split(' ')
      return [key, value.join(' ')]
    }),
  )
}

export const CONTRACTIONS = readList('contractions')
export const IRREGULAR_FORMS = readList('irregularForms')
export const PHONEMES = readList('phonemes')
export const PHONETICS = readList('phonetics')
export const TABOO_WORDS = readList('tabooWords')
