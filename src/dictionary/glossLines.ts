import { CORE_POS } from '../utils/text/posText'
import type { DictEntry, DictHeadwordEntry } from './worker/protocol'

/** What an entry says about one part of speech. */
export interface PosGroup {
  /** Such as "n."; "other" for lines that name none. */
  pos: string
  posLabel: string
  definitions: string[]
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

/**
 * An entry's glosses by part of speech, each definition once. That "closed" is a form of "close" stays
 * behind what it means itself, or before it, as in the entry.
 */
export function definitionsByPos(entry: DictEntry): PosGroup[] {
  const groups = groupLines(entry)
  const [first] = groups
  const placeIn = (group: PosGroup) => {
    if (!group.definitions.every(isInflectionNote)) return placeOf(group.pos)
    return group === first ? -1 : Number.POSITIVE_INFINITY
  }
  return groups.toSorted((a, b) => placeIn(a) - placeIn(b))
}

/**
 * The groups as a reader and a card need them: the entry's usual part of speech comes first and
 * begins with the core sense, which has no group of its own.
 */
export function mainSensesFirst(entry: DictEntry): PosGroup[] {
  const groups = groupLines(entry)
  const [core, main, ...others] = groups
  if (core?.pos !== CORE_POS || !main) return groups
  const [sense = ''] = core.definitions
  // Not the start of another word, as 看 is of 看起来.
  const further = main.definitions.map((text) =>
    `${text}；`.startsWith(`${sense}；`) ? text.slice(sense.length + 1) : text,
  )
  return [{ ...main, definitions: [sense, ...further.filter(Boolean)] }, ...others]
}

/** An entry as a form such as "lapped" needs it: "lap" is a noun first, and its examples show that. */
export function verbSensesFirst(entry: DictEntry): DictEntry {
  const lines = entry.t?.split('\n').filter((line) => !line.startsWith(CORE_POS)) ?? []
  const isVerb = (text = '') => /^v[it]?\./.test(text)
  const verbLines = lines.filter(isVerb)
  if (verbLines.length === 0 || isVerb(lines[0])) return entry
  const t = [...verbLines, ...lines.filter((line) => !isVerb(line))].join('\n')
  const x = Array.isArray(entry.x) ? entry.x.filter(({ pos }) => isVerb(pos)) : entry.x
  return { ...entry, t, x }
}

/**
 * Entries as a word needs them that a text writes small: "smith" is a craftsman there before it is a
 * surname, and "aids" comes from "aid", not from the disease.
 */
export function entriesAsWritten(
  entries: DictHeadwordEntry[],
  written: string,
): DictHeadwordEntry[] {
  const [name, ...others] = entries
  const isName = name && name.headword !== written && name.headword.toLowerCase() === written
  if (!isName) return entries
  const [nameLine = '', ...senses] = name.entry.t?.split('\n') ?? []
  if (senses.length === 0 || nameLine.startsWith(CORE_POS)) return [...others, name]
  // Its examples show the name.
  const entry = { ...name.entry, t: [...senses, nameLine].join('\n'), x: undefined }
  return [{ headword: written, entry }, ...others]
}

function groupLines({ t = '', pos }: DictEntry): PosGroup[] {
  const groups = new Map<string, string[]>()
  for (const line of t.split('\n').map((text) => text.trim())) {
    const token = POS_PREFIX_RE.exec(line)?.[0] ?? ''
    const tag = token ? normalizePosTag(token) : OTHER
    const definition = stripLeadingTags(line.slice(token.length))
    if (!definition) continue
    const group = groups.get(tag)
    if (group) group.push(definition)
    else groups.set(tag, [definition])
  }

  const unnamed = groups.get(OTHER)
  const entryTag = normalizePosTag(pos?.trim().split(/\s+/)[0] ?? '')
  if (unnamed && groups.size === 1 && entryTag) {
    groups.clear()
    groups.set(entryTag, unnamed)
  }
  return Array.from(groups, ([tag, definitions]) => ({
    pos: tag,
    posLabel: POS_LABELS_ZH.get(tag) ?? tag,
    definitions: dedupeDefinitions(definitions),
  }))
}

/** Whether an entry only says which form of another word it is. */
export function isInflectionOnly({ t = '' }: DictEntry): boolean {
  return isInflectionNote(t)
}

function isInflectionNote(text: string): boolean {
  return INFLECTION_NOTE.test(text)
}

/**
 * What a card for this very spelling says: "accounting" has senses of its own, and "felt" is a cloth
 * besides a form of the base "feel". A mere form such as "went" has only what its base says.
 */
export function sensesOfForm(entry: DictEntry, base: DictEntry | null): DictEntry | null {
  const lines = entry.t?.split('\n') ?? []
  const senses = lines.filter((line) => !isInflectionNote(line))
  const note = lines.find(isInflectionNote)
  if (!note) return entry
  // An entry begins with what is most common.
  if (senses.length === 0 || (base && note === lines[0])) return base
  const [pos = ''] = note.split(' ')
  const baseSenses = base?.t?.split('\n').filter((line) => line.startsWith(pos)) ?? []
  return { ...entry, t: [...senses, ...baseSenses].join('\n') }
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
