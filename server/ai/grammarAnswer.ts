import {
  type GrammarNode,
  type GrammarRole,
  normalizeGrammarTree,
} from '../../src/ai/grammar/grammarTree'
import { containsHan } from '../../src/utils/text/containsHan'
import { findPassage } from '../../src/utils/text/findPassage'
import { answerRows } from './answerRows'
import { createLabelReader } from './labelledRows'

interface GrammarAnswer {
  summary: string
  translation: string
  tree: GrammarNode
  /** How many constituents the model has named, the sentence itself included. */
  nodes: number
}

/** A constituent in its place. */
interface Part {
  type: string
  role: GrammarRole
  label: string | null
  text: string
  start: number
  end: number
  children: Part[]
}

type NamedWords = Pick<Part, 'type' | 'role' | 'label'> & { words: string }

/** "主语 形式主语 | It", also as a row of a table or with a colon. */
const PART_ROW = /^[^\p{L}]*(\p{L}[^|｜:：]*)[|｜:：](.+)$/u
const HAN = /\p{Script=Han}+/gu
/** Some models write everything in one row: "[主语 It] [谓语 is]". */
const PART_WITHIN_ROW =
  /(?<=\p{Script=Latin}[^\n]*)[\s,;，；。|[\]]+(?=\p{Script=Han}*(?:[主谓宾表定状补]|同位|插入)语[^\p{L}\n]+\p{Script=Latin})/gu
/** Longer ones stand in a sentence about the structure. */
const LONGEST_ROLE_NAME = 8

const readLabel = createLabelReader({
  SUMMARY: ['结构', '句子结构', '分析', '概括', '总结'],
  TRANSLATION: ['翻译', '译文', '中文翻译', '句子翻译'],
})

/** Models name the roles in English too, or only the finer name. The first that fits counts. */
const ROLE_NAMES: [GrammarRole, RegExp][] = [
  ['同位语', /同位|apposi/],
  ['插入语', /插入|呼语|感叹语|parenthe|insert|interject|vocative/],
  ['表语', /表语|predicative|subject complement/],
  ['补语', /补语|补足语|complement/],
  ['定语', /定语|attribut|adjectiv|relative/],
  ['状语', /状语|adverb/],
  ['宾语', /宾语|object/],
  ['主语', /主语|subject/],
  ['谓语', /谓语|动词|predicate|verb/],
]

/** Undefined when no constituent of the sentence can be found in the answer. */
export function readGrammarAnswer(answer: string, sentence: string): GrammarAnswer | undefined {
  const texts = { SUMMARY: '', TRANSLATION: '' }
  const parts: Part[] = []
  let nodes = 1
  for (const row of answerRows(answer.replace(PART_WITHIN_ROW, '\n'))) {
    const labelled = readLabel(row)
    if (labelled && containsHan(labelled.value)) texts[labelled.label] ||= labelled.value.trim()
    const named = labelled ? undefined : readRow(row)
    if (!named) continue
    nodes += 1
    addPart(parts, sentence, named, /^[^\p{L}]*-/u.test(row))
  }
  const children = parts.sort((a, b) => a.start - b.start)
  const tree = normalizeGrammarTree(sentence, { type: 'MAIN', children })
  if (tree.children.length === 0) return undefined
  return { summary: texts.SUMMARY, translation: texts.TRANSLATION, tree, nodes }
}

/** The role and the words of a row; without a mark between them, they differ in their script. */
function readRow(row: string): NamedWords | undefined {
  const [, name = '', marked = ''] = PART_ROW.exec(row) ?? []
  const [firstName = ''] = row.match(HAN) ?? []
  const readings = [
    [name, marked],
    [firstName.length <= LONGEST_ROLE_NAME ? firstName : '', row],
    [marked, name],
  ] as const
  for (const [named, rest] of readings) {
    const role = readRole(named)
    // A model may add what the words mean.
    const words = rest.replace(HAN, ' ')
    if (role && /\p{L}/u.test(words)) return { ...role, words }
  }
  return undefined
}

/** In "adverbial 否定副词" only the English word tells the role, and the Chinese one is the finer name. */
function readRole(name: string): Pick<Part, 'type' | 'role' | 'label'> | undefined {
  const [first = '', second] = name.match(HAN) ?? []
  const general = roleIn(first)
  const role = general ?? roleIn(name.toLowerCase())
  if (!role) return undefined
  const label = (general && second) ?? (first && first !== role ? first : null)
  const type = role === '插入语' ? 'INSERT' : 'PIECE'
  return { role, label, type: label?.includes('从句') ? 'CLAUSE' : type }
}

function roleIn(name: string): GrammarRole | undefined {
  return ROLE_NAMES.find(([, pattern]) => pattern.test(name))?.[0]
}

/** Looks behind the last part first, and for a part of a part inside that. */
function addPart(
  parts: Part[],
  sentence: string,
  { words, ...name }: NamedWords,
  isNested: boolean,
): void {
  const last = parts.at(-1)
  const find = (start: number, end = sentence.length) =>
    findPassage(sentence, words, { start, end })
  const first = find(0)
  const isFree = parts.every(({ start, end }) => !first || first.end <= start || first.start >= end)

  const inside = last && {
    siblings: last.children,
    place: find(last.children.at(-1)?.end ?? last.start, last.end),
  }
  const behind = { siblings: parts, place: find(last?.end ?? 0) }
  const before = { siblings: parts, place: isFree ? first : undefined }
  const ways = isNested ? [inside, behind, before] : [behind, before, inside]
  const { siblings, place } = ways.find((way) => way?.place) ?? {}
  if (!place) return
  siblings?.push({
    ...name,
    ...place,
    text: sentence.slice(place.start, place.end),
    children: [],
  })
}
