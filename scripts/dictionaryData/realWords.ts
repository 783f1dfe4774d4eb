import { readFileSync } from 'node:fs'
import { packageFile } from './common.ts'
import type { Ecdict } from './ecdict.ts'
import { CMU_WORDS } from './phonetics.ts'

/** What the vocabulary test must not offer as an invented word; those have 4 to 10 letters. */
export function buildRealWords(ecdict: Ecdict): string[] {
  const file = packageFile('an-array-of-english-words/index.json')
  const listed: string[] = JSON.parse(readFileSync(file, 'utf8'))
  const words = new Set([...listed, ...ecdict.keys(), ...CMU_WORDS.keys()])
  return [...words].filter((word) => /^[a-z]{4,10}$/.test(word)).sort()
}
