import type { EcdictRow, EcdictWord } from './ecdict.ts'
import type { Plainness } from './plainness.ts'

export interface GlossLine {
  /** Such as "n."; empty when the line names none. */
  pos: string
  /** A subject field, such as "计". */
  field?: string
  senses: string[]
  /** The line only says which form of another word this is. */
  isNote?: boolean
}

export interface SourceGlosses {
  general: GlossLine[]
  technical: GlossLine[]
}

/** From this score on, a gloss is what a learner would answer. */
export const PLAIN_ENOUGH = 0.3

const LONGEST_SENSE = 40
const INFLECTION_NOTE =
  /过去式|过去分词|现在分词|第三人称单数|比较级|最高级|复数|所有格|现在式第三人称/
export const COARSE_SENSE = /粗俗|粗鄙|下流|忌>|侮辱|性交|阴茎|阴道|女阴|杂种|黑鬼|先天愚型|拉屎/
export const DATED_SENSE = /[<（](?:古|旧|废|罕|诗|方|俚)/
/** An English word says nothing as a sense, as in "姐妹（等于sister）" and "促进（advantage的三单形式）". */
const SYNONYM = /（等于[^）]*）|（[a-z' -]+的?[^）]{0,3}(?:变形|形式)）|^等于[a-z -]+$/gi
const POS_TOKEN =
  /^(vt|vi|v|n|adj|a|adv|ad|prep|pron|num|conj|interj|int|det|abbr|aux|art|pl|vbl)\.(?:\s*(?:&|,|\/)\s*[a-z]+\.)?\s*/i
const POS_NAMES: Record<string, string> = { a: 'adj', ad: 'adv', interj: 'int', vbl: 'v', pl: 'n' }

/** The glosses of a word's usual spelling, and those of another that is common too ("May"). */
export function readGlosses(word: string, { rows }: EcdictWord, plainness: Plainness) {
  const [usual, ...others] = rows
  const glosses = parseRow(word, usual, plainness)
  for (const row of others) {
    const more = parseRow(word, row, plainness)
    const isWanted = row.tag || Number(row.frq) || row.collins || glosses.general.length === 0
    for (const line of isWanted ? more.general : []) {
      const senses = newSenses(line, glosses.general)
      if (senses.length > 0) glosses.general.push({ ...line, senses })
    }
    if (glosses.general.length + glosses.technical.length === 0) glosses.technical = more.technical
  }
  return glosses
}

/** The senses of a line that none of the others has. */
export function newSenses(line: GlossLine, others: GlossLine[]): string[] {
  return line.senses.filter((sense) => !others.some((other) => other.senses.includes(sense)))
}

/**
 * The source's inflection notes are dropped: one anywhere in an entry makes it a stub, and the
 * source notes even "run" as a form of "run". The right ones are written anew later.
 */
function parseRow(word: string, row: EcdictRow, plainness: Plainness): SourceGlosses {
  const glosses: SourceGlosses = { general: [], technical: [] }
  for (const written of row.translation.split(/\\r\\n|\\n|\\r|\r?\n/)) {
    const line = written.trim().replace(/^(?:un|na)\.\s*/, '')
    if (INFLECTION_NOTE.test(line) && !/[;；,，]/.test(line)) continue
    const token = POS_TOKEN.exec(line)?.[1]?.toLowerCase()
    const body = line.replace(POS_TOKEN, '')
    const [fieldTag = '', field] = /^\[([^\]]{1,20})\]\s*/.exec(body) ?? []
    const senses = [...new Set(splitSenses(body.slice(fieldTag.length)).map(tidySense))]
      .filter((sense) => !INFLECTION_NOTE.test(sense) && sense.length <= LONGEST_SENSE)
      .map((sense) => sense.replace(SYNONYM, ''))
      .filter(Boolean)
      .sort((a, b) => Number(COARSE_SENSE.test(a)) - Number(COARSE_SENSE.test(b)))
    if (senses.length === 0) continue
    if (field && (!token || Number(row.frq) > 0)) {
      glosses.technical.push({ pos: '', field, senses })
    } else {
      const pos = token ? `${POS_NAMES[token] ?? token}.` : ''
      glosses.general.push({ pos, senses: plainestFirst(word, senses, plainness) })
    }
  }
  return glosses
}

function plainestFirst(word: string, senses: string[], plainness: Plainness): string[] {
  const scores = senses.map((sense) => plainness(word, sense))
  const best = Math.max(...scores)
  return best < PLAIN_ENOUGH ? senses : [...new Set([senses[scores.indexOf(best)]!, ...senses])]
}

/** At semicolons when there are any, else at commas. */
function splitSenses(text: string): string[] {
  const bySemicolon = splitOutsideBrackets(text, ';；')
  return bySemicolon.length > 1 ? bySemicolon : splitOutsideBrackets(text, ',，、')
}

function splitOutsideBrackets(text: string, separators: string): string[] {
  const parts = ['']
  let depth = 0
  for (const character of text) {
    if ('(（[【<《'.includes(character)) depth += 1
    if (')）]】>》'.includes(character)) depth = Math.max(0, depth - 1)
    if (depth === 0 && separators.includes(character)) parts.push('')
    else parts[parts.length - 1] += character
  }
  return parts.map((part) => part.trim()).filter(Boolean)
}

function tidySense(sense: string): string {
  return sense
    .replace(/\.\.\.|…+/g, '…')
    .replaceAll('(', '（')
    .replaceAll(')', '）')
    .replace(/\s*([（）…])\s*/g, '$1')
    .trim()
}
