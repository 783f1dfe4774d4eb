import { CORE_POS } from '../utils/text/posText'
import type { DictEntry, ExampleItem } from './worker/protocol'

/** What an entry says about one part of speech. */
export interface PosGroup {
  /** Such as "n."; "other" for lines that name none. */
  pos: string
  posLabel: string
  definitions: string[]
}

/** The same with what a card can show of each sense. */
export interface SenseCandidateGroup extends PosGroup {
  /** One for each definition, without text where the dictionary has none. */
  examples: ExampleItem[]
}

/** The parts of speech in the order of their groups, with the other ways to write them. */
const PARTS_OF_SPEECH: [tag: string, label: string, ...spellings: string[]][] = [
  [CORE_POS, '核心义', CORE_POS],
  ['n.', '名词', 'noun', 'n', 'pl.'],
  ['v.', '动词', 'v.', 'verb', 'v', 'vbl.', 'vbn.', 'vbg.', 'vbs.', 'vbz.'],
  ['vt.', '及物动词', 'vt.', 'vt'],
  ['vi.', '不及物动词', 'vi.', 'vi'],
  ['adj.', '形容词', 'a.', 'adj.', 'adjective', 'adj'],
  ['adv.', '副词', 'adverb', 'adv'],
  ['prep.', '介词', 'preposition', 'prep'],
  ['conj.', '连词', 'conjunction', 'conj'],
  ['pron.', '代词', 'pronoun', 'pron'],
  ['det.', '限定词', 'determiner', 'det'],
  ['aux.', '助动词', 'aux'],
  ['num.', '数词', 'number', 'num'],
  ['int.', '感叹词', 'interjection', 'int'],
  ['abbr.', '缩写', 'abbr'],
  ['art.', '冠词', 'article', 'art'],
]
const OTHER = 'other'

const POS_ORDER = new Map(PARTS_OF_SPEECH.map(([tag], i) => [tag, i]))
const POS_LABELS_ZH = new Map([
  [OTHER, '其他'],
  ...PARTS_OF_SPEECH.map(([tag, label]) => [tag, label]),
] as [string, string][])
const POS_ALIASES = new Map(
  PARTS_OF_SPEECH.flatMap(([tag, , ...spellings]) => spellings.map((spelling) => [spelling, tag])),
)

const POS_PREFIX_RE =
  /^(?:core|vbl|vbn|vbg|vbs|vbz|pl|n|vt|vi|adj|a|adv|prep|pron|num|conj|int|det|abbr|aux|art|v)\.\s*/i

const INFLECTION_NOTE =
  /[的之](?:过去式|过去分词|现在分词|第三人称单数|比较级|最高级|复数|名词复数|所有格)|:Template:/

/** A line of an entry's gloss text. */
export interface GlossLine {
  /** The usual tag, "other" when the line names none. */
  pos: string
  text: string
  /** It only says which form of another word this is, such as "think的过去式". */
  isNote: boolean
}

export function glossLines({ t = '', pos }: DictEntry): GlossLine[] {
  const lines = t.split('\n').flatMap((written) => {
    const line = written.trim()
    const token = POS_PREFIX_RE.exec(line)?.[0] ?? ''
    const text = stripLeadingTags(line.slice(token.length))
    const tag = token ? normalizePosTag(token) : OTHER
    return text ? [{ pos: tag, text, isNote: INFLECTION_NOTE.test(text) }] : []
  })
  const entryTag = normalizePosTag(pos?.trim().split(/\s+/)[0] ?? '')
  if (!entryTag || lines.some((line) => line.pos !== OTHER)) return lines
  return lines.map((line) => ({ ...line, pos: entryTag }))
}

/** One group for each part of speech, in the order of their first lines, with each definition once. */
export function groupLines(lines: GlossLine[]): PosGroup[] {
  return Array.from(new Set(lines.map(({ pos }) => pos)), (pos) => ({
    pos,
    posLabel: POS_LABELS_ZH.get(pos) ?? pos,
    definitions: dedupeDefinitions(
      lines.filter((line) => line.pos === pos).map(({ text }) => text),
    ),
  }))
}

/**
 * An entry as the dictionary has it, in the usual order of the parts of speech. That "closed" is a form
 * of "close" stays behind what it means itself, or before it, as in the entry.
 */
export function definitionsByPos(entry: DictEntry): SenseCandidateGroup[] {
  const lines = glossLines(entry)
  const groups = groupLines(lines)
  const placeIn = ({ pos }: PosGroup) => {
    if (!lines.every((line) => line.pos !== pos || line.isNote)) return placeOf(pos)
    return pos === groups[0]?.pos ? -1 : Number.POSITIVE_INFINITY
  }
  const examples = Array.isArray(entry.x) ? entry.x.values() : [].values()
  return groups
    .toSorted((a, b) => placeIn(a) - placeIn(b))
    .map((group) => ({
      ...group,
      examples: group.definitions.map((text) =>
        INFLECTION_NOTE.test(text) ? {} : (examples.next().value ?? {}),
      ),
    }))
}

/** Whether an entry says which form of another word it is, beside or without senses of its own. */
export function isInflectionOnly({ t = '' }: DictEntry): boolean {
  return INFLECTION_NOTE.test(t)
}

/** The usual tag for a part of speech, however a dictionary writes it. */
export function normalizePosTag(token: string): string {
  const written = token.trim().toLowerCase()
  const parts = [written, ...written.split(/[/\s]+/).map((part) => part.replace(/:\d+$/, ''))]
  for (const part of parts) {
    const tag = POS_ALIASES.get(part)
    if (tag) return tag
  }
  return written
}

/** Takes away subject tags such as "[网络]" from the start of a gloss. */
export function stripLeadingTags(text: string): string {
  return text.replace(/^(?:\[[^\]]{1,20}\]\s*)+/, '').trim()
}

/** Splits a gloss at its commas and semicolons, but not inside brackets. */
export function splitDefinitionParts(text: string): string[] {
  const parts = ['']
  let depth = 0
  for (const character of text) {
    if ('(（[【'.includes(character)) depth += 1
    else if (')）]】'.includes(character)) depth = Math.max(0, depth - 1)
    if (depth === 0 && ',，;；、'.includes(character)) parts.push('')
    else parts[parts.length - 1] += character
  }
  return parts.map((part) => part.trim()).filter(Boolean)
}

/** Leaves out every definition whose parts another one has too. */
function dedupeDefinitions(definitions: string[]): string[] {
  const distinct = [...new Set(definitions)]
  const parts = distinct.map((definition) => new Set(splitDefinitionParts(definition)))
  return distinct.filter((_, i) => {
    const own = parts[i]!
    return !parts.some((other, j) => {
      const isCovered = j !== i && [...own].every((part) => other.has(part))
      return isCovered && (other.size > own.size || j < i)
    })
  })
}

/** Reads examples stored as one text: an ideographic space ends the English, " | " the item. */
export function splitTextExamples(text: string): { en: string; zh: string }[] {
  return text.split(' | ').map((item) => {
    const [english = '', ...translation] = item.split('\u3000')
    return { en: english.trim(), zh: translation.join('\u3000').trim() }
  })
}

/** A phonetic without the slashes that dictionaries put around it. */
export function cleanPhonetic(value?: string | null): string {
  return (value ?? '').replace(/^\/+|\/+$/g, '').trim()
}

/**
 * The word that a selection in a text names, without the punctuation around it. An apostrophe before
 * it stays: "'cause" and "'twas" are not what follows it.
 */
export function firstSelectedWord(text: string): string {
  const [first = ''] = text.trim().split(/\s+/)
  return /['’]?[\p{L}\p{N}](?:.*[\p{L}\p{M}\p{N}])?/u.exec(first)?.[0] ?? ''
}

function placeOf(tag: string): number {
  return tag === OTHER ? 100 : (POS_ORDER.get(tag) ?? 99)
}
