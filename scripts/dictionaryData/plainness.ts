import { pathToFileURL } from 'node:url'
import { packageFile } from './common.ts'

/** How plainly a Chinese gloss means a word: 1 when that is its first meaning, less further on. */
export type Plainness = (word: string, gloss: string) => number

type CedictRow = [
  traditional: string,
  simplified: string,
  pinyin: string,
  english: string | string[],
]

/** CC-CEDICT only decides the order of glosses; none of its text reaches the app. */
export async function loadPlainness(): Promise<Plainness> {
  const cedict = await import(pathToFileURL(packageFile('cc-cedict/data/all.js')).href)
  const meaningsByTerm = new Map<string, string[]>()
  for (const [, term, , english] of cedict.default.all as CedictRow[]) {
    const meanings = [english]
      .flat()
      .flatMap((text) => text.split('; '))
      .map(toBareMeaning)
    meaningsByTerm.set(term, [...(meaningsByTerm.get(term) ?? []), ...meanings.filter(Boolean)])
  }

  return (word, gloss) => {
    const bare = gloss.replace(/（[^）]*）/g, '').replace(/^使/, '')
    const scores = [bare, bare.replace(/[的地]$/, ''), bare.replace(/的$/, '地')].map((term) => {
      const place = meaningsByTerm.get(term)?.indexOf(word) ?? -1
      return place < 0 ? 0 : 1 / (1 + place) + (term.length < 3 ? 0.01 : 0)
    })
    return Math.max(...scores)
  }
}

function toBareMeaning(text: string): string {
  const withoutRemarks = text.toLowerCase().replace(/\([^)]*\)/g, '')
  return withoutRemarks.trim().replace(/^to /, '')
}
