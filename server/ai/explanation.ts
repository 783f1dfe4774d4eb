import { LONGEST_MEANING } from '../../src/ai/parse/aiAnswerParts'
import { lemmaCandidates } from '../../src/dictionary/lemmaCandidates'
import { isRecord } from '../../src/utils/json'
import { createLabelReader, isChinese, type LabelledRow } from './labelledRows'
import { readModelJson } from './modelJson'

/** What a model has said about a looked-up word; parts that are missing or not usable are empty. */
export interface Explanation {
  pos: string
  meaning: string
  sense: string
  translation: string
}

/** The lines that a model is asked for; notes come unasked. */
type Label = 'PHRASE' | 'POS' | 'MEANING' | 'SENSE' | 'TRANSLATION' | 'NOTE'
type Lines = Partial<Record<Label, string>>

const readLabel = createLabelReader<Label>({
  PHRASE: ['短语', '词组', '固定搭配', '习语'],
  POS: ['part of speech', '词性'],
  MEANING: ['释义', '含义', '意思', '词义', '中文释义'],
  SENSE: ['语境', '语境义', '解释', '说明', '用法'],
  TRANSLATION: ['翻译', '译文', '句子翻译', '整句翻译', '全句翻译'],
  NOTE: ['explanation', '注', '注释', '注意', '备注', '提示'],
})

/** A row this short may yet turn out to be a label. */
const LONGEST_LABEL = 20

const POS_NAMES: Record<string, RegExp> = {
  'n.': /^(?:n|noun|名词)$/,
  'v.': /^(?:v|v[ti]|verb|动词)$/,
  'adj.': /^(?:a|adj|adjective|形容词)$/,
  'adv.': /^(?:adv|adverb|副词)$/,
  'prep.': /^(?:prep|preposition|介词)$/,
  'conj.': /^(?:conj|conjunction|连词)$/,
  'pron.': /^(?:pron|pronoun|代词)$/,
  'det.': /^(?:det|determiner|art|article|限定词|冠词)$/,
  'num.': /^(?:num|numeral|number|数词)$/,
  'int.': /^(?:int|interj|interjection|感叹词)$/,
  'aux.': /^(?:aux|auxiliary|modal|助动词|情态动词)$/,
  'phr.': /^(?:phr|phrase|phrasal|idiom|短语)$/,
}

/** Reads an answer, which may not have ended. `word` is the form that was looked up. */
export function readExplanation(answer: string, word: string, isWhole: boolean): Explanation {
  const lines = readLines(isWhole ? answer : withoutUnfinishedRow(answer), isWhole)
  const chinese = (label: Label) => (isChinese(lines[label] ?? '') ? lines[label]! : '')
  const meaning = shortMeaning(chinese('MEANING'))
  const phrase = phraseWith(word, lines.PHRASE)
  return {
    pos: readPos(lines.POS),
    meaning: meaning && phrase ? joinPhrase(meaning, phrase) : meaning,
    sense: chinese('SENSE'),
    translation: chinese('TRANSLATION'),
  }
}

/** A value runs up to the next label, a blank row or the end of a fence. */
function readLines(answer: string, isWhole: boolean): Lines {
  // Some models copy the form of the question.
  const isJson = /^(?:```\w*\s*)?\{/.test(answer)
  const lines: Lines = {}
  let current: Label | undefined
  for (const row of isJson ? jsonRows(answer, isWhole) : answer.split('\n')) {
    const { label, value }: Partial<LabelledRow<Label>> = readLabel(row) ?? {}
    if (label) current = lines[label] ? undefined : label
    else if (current && lines[current] && !/[\p{L}\p{N}]/u.test(row)) current = undefined
    if (current) lines[current] = joinRows(lines[current], (value ?? row).replace(/[*`]/g, ''))
  }
  return lines
}

function jsonRows(answer: string, isWhole: boolean): string[] {
  const fields = isWhole ? readModelJson(answer) : undefined
  return isRecord(fields)
    ? Object.entries(fields).flatMap(([name, value]) => [`${name}: ${value}`, ''])
    : []
}

function joinRows(above = '', row: string): string {
  return `${above}\n${row}`.trim()
}

/** Only the long values are passed on while they are being written. */
function withoutUnfinishedRow(answer: string): string {
  const start = answer.lastIndexOf('\n') + 1
  const row = answer.slice(start)
  const label = readLabel(row)?.label
  const isFlowing = label
    ? label === 'SENSE' || label === 'TRANSLATION'
    : row.length > LONGEST_LABEL
  return isFlowing ? answer : answer.slice(0, start)
}

function readPos(line = ''): string {
  const name = /\p{L}+/u.exec(line)?.[0].toLowerCase() ?? ''
  return Object.keys(POS_NAMES).find((pos) => POS_NAMES[pos]!.test(name)) ?? ''
}

/** The app shows no longer meaning, and none that ends as a sentence does. */
function shortMeaning(line: string): string {
  const meaning = line.replace(/^[a-z]+\.\s*/, '').replace(/[。.！!？?\s]+$/, '')
  const withoutNotes = meaning.replace(/[（(][^)）]*[)）]?/g, '')
  const [firstOfSeveral = ''] = withoutNotes.split(/[；;，,、\n]/)
  const versions = [meaning, withoutNotes, firstOfSeveral]
  return versions.find(({ length }) => length <= LONGEST_MEANING) ?? ''
}

/** The phrase to which the word belongs; models that have found none say so in many ways. */
function phraseWith(word: string, line = ''): string | undefined {
  const [phrase] = /\p{Script=Latin}+(?:[ '’-]+\p{Script=Latin}+)+/u.exec(line) ?? []
  if (!phrase) return undefined
  const words = phrase.toLowerCase().split(/[ '’-]+/)
  const forms = [word.toLowerCase(), ...lemmaCandidates(word.toLowerCase())]
  return forms.some((form) => words.includes(form)) ? phrase : undefined
}

/** On a card, "忍受" alone would be a wrong answer to "put". */
function joinPhrase(meaning: string, phrase: string): string {
  if (meaning.includes(phrase)) return meaning
  const room = LONGEST_MEANING - meaning.length - '（）'.length
  if (phrase.length <= room) return `${meaning}（${phrase}）`
  const beginning = phrase.slice(0, Math.max(0, phrase.lastIndexOf(' ', room - 1)))
  return beginning ? `${meaning}（${beginning}…）` : meaning
}
