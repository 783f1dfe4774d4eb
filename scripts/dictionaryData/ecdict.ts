import { readFileSync } from 'node:fs'
import { parse } from 'csv-parse/sync'
import { isSingleWord, NO_RANK, packageFile } from './common.ts'

/** The columns that we use; an absent value is the empty text. */
export interface EcdictRow {
  word: string
  phonetic: string
  translation: string
  /** Set for words that these learners' dictionaries mark as common. */
  collins: string
  oxford: string
  /** Exam lists, such as "cet4 ky". */
  tag: string
  /** Ranks in the British and the American corpus; "0" for none. */
  bnc: string
  frq: string
  /** Inflections, such as "0:go/1:p" for the past tense of "go". */
  exchange: string
}

export interface EcdictWord {
  /** One row for each spelling ("may", "May"), the most common first. */
  rows: [EcdictRow, ...EcdictRow[]]
  cocaRank: number
  examTags: Set<string>
}

/** By lower-case headword. */
export type Ecdict = Map<string, EcdictWord>

export function readEcdict(): Ecdict {
  const csv = readFileSync(packageFile('ecdict/assets/ecdict.csv'))
  const words: Ecdict = new Map()
  for (const row of parse(csv, { columns: true, relax_quotes: true }) as EcdictRow[]) {
    const word = row.word.trim().toLowerCase()
    if (!/^[a-z][a-z' -]*[a-z]$|^[a-z]$/.test(word) || !row.translation.trim()) continue
    const known = words.get(word)
    if (known) known.rows.push(row)
    else words.set(word, { rows: [row], cocaRank: NO_RANK, examTags: new Set() })
  }
  for (const [word, record] of words) {
    record.rows.sort((a, b) => rarity(a) - rarity(b))
    if (isSingleWord(word)) record.cocaRank = Math.min(...record.rows.map(rankOfRow))
    for (const tag of record.rows.flatMap((row) => row.tag.split(' '))) {
      if (tag) record.examTags.add(tag)
    }
  }
  return words
}

export function emptyRow(word: string): EcdictRow {
  const columns = { phonetic: '', translation: '', collins: '', oxford: '', tag: '' }
  return { word, ...columns, bnc: '', frq: '', exchange: '' }
}

export function cocaRankOf(ecdict: Ecdict, word: string): number {
  return ecdict.get(word)?.cocaRank ?? NO_RANK
}

function rankOfRow(row: EcdictRow): number {
  return Number(row.frq) || NO_RANK
}

/** An exam list outweighs a learners' dictionary, that a rank, and that a capital letter. */
function rarity(row: EcdictRow): number {
  return (
    rankOfRow(row) -
    (row.tag ? 1_000_000 : 0) -
    (row.collins || row.oxford ? 500_000 : 0) -
    (/^[a-z]/.test(row.word) ? 1 : 0)
  )
}
