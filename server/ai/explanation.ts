import { LONGEST_MEANING } from '../../src/ai/parse/aiAnswerParts'
import { lemmaCandidates } from '../../src/dictionary/lemmaCandidates'
import { containsHan } from '../../src/utils/text/containsHan'
import { answerRows } from './answerRows'
import { createLabelReader, type LabelledRow } from './labelledRows'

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
  SENSE: ['语境', '语境义', '语境含义', '语境解释', '上下文', '解释', '说明', '用法'],
  TRANSLATION: ['翻译', '译文', '句子翻译', '整句翻译', '全句翻译'],
  NOTE: ['explanation', 'example', '注', '注释', '注意', '备注', '提示', '例句'],
})

/** Some models write everything in one row. */
const LABEL_WITHIN_ROW =
  /(?<=\p{L}[^\n]*)[ ,;，；|*]+(?=(?:PHRASE|POS|MEANING|SENSE|TRANSLATION)\s*[:：])/gu

/** Unasked Markdown, and the brackets around the word in the question. */
const MARKUP = /[*`⟦⟧]/g

/** These may fill several rows, and are passed on while they are being written. */
const LONG_TEXTS: ReadonlySet<Label | undefined> = new Set(['SENSE', 'TRANSLATION'])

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

interface Reading {
  /** The form that was looked up. */
  word: string
  /** The answer has ended. */
  isWhole: boolean
  /** What an answer without any label is taken for. */
  bareText?: 'SENSE' | 'TRANSLATION'
}

export function readExplanation(written: string, reading: Reading): Explanation {
  const { word, isWhole, bareText } = reading
  const answer = written.replace(MARKUP, '')
  const lines = readLines(isWhole ? answer : withoutUnfinishedRow(answer))
  if (isWhole && bareText && Object.keys(lines).length === 0 && !answer.includes('{')) {
    lines[bareText] = answer.split(/\n\s*\n/)[0]!.trim()
  }
  const chinese = (label: Label) => {
    const text = lines[label] ?? ''
    return containsHan(text) ? text.replace(/^"([^"]*)",?$/, '$1') : ''
  }
  const meaning = shortMeaning(chinese('MEANING'))
  const phrase = phraseWith(word, lines.PHRASE)
  return {
    pos: readPos(lines.POS),
    meaning: meaning && phrase ? joinPhrase(meaning, phrase.text, phrase.word) : meaning,
    sense: chinese('SENSE'),
    translation: chinese('TRANSLATION'),
  }
}

/** A long text runs up to the next label, a blank row or the end of a fence. */
function readLines(answer: string): Lines {
  const lines: Lines = {}
  let current: Label | undefined
  for (const row of answerRows(answer.replace(LABEL_WITHIN_ROW, '\n'))) {
    const { label, value }: Partial<LabelledRow<Label>> = readLabel(row) ?? {}
    const goesOn = LONG_TEXTS.has(current) && /[\p{L}\p{N}]/u.test(row)
    if (label) current = lines[label] ? undefined : label
    else if (current && lines[current] && !goesOn) current = undefined
    if (current) lines[current] = joinRows(lines[current], value ?? row)
  }
  return lines
}

function joinRows(above = '', row: string): string {
  return `${above}\n${row}`.trim()
}

function withoutUnfinishedRow(answer: string): string {
  const start = answer.lastIndexOf('\n') + 1
  const row = answer.slice(start)
  const label = readLabel(row)?.label
  const isLongText = label ? LONG_TEXTS.has(label) : row.length > LONGEST_LABEL
  return isLongText ? answer : answer.slice(0, start)
}

function readPos(line = ''): string {
  const name = /\p{L}+/u.exec(line)?.[0].toLowerCase() ?? ''
  return Object.keys(POS_NAMES).find((pos) => POS_NAMES[pos]!.test(name)) ?? ''
}

/** The app hides a meaning that is longer than its limit or ends like a sentence. */
function shortMeaning(line: string): string {
  const meaning = line.replace(/^[a-z]+\.\s*|["“”]|[。.！!？?\s]+["”]?$/g, '')
  const plain = withoutNotes(meaning)
  const [firstOfSeveral = ''] = plain.split(/[；;，,、\n]/)
  const versions = [meaning, plain, firstOfSeveral]
  return versions.find(({ length }) => length <= LONGEST_MEANING) ?? ''
}

/** The phrase to which the word belongs; models that have found none say so in many ways. */
function phraseWith(form: string, line = ''): { text: string; word: string } | undefined {
  const [text] = /\p{Script=Latin}+(?:[ '’-]+\p{Script=Latin}+)+/u.exec(line) ?? []
  if (!text) return undefined
  const forms = [form.toLowerCase(), ...lemmaCandidates(form)]
  const word = text.split(/[ '’-]+/).find((part) => forms.includes(part.toLowerCase()))
  return word === undefined ? undefined : { text, word }
}

/** On a card, "忍受" alone would be a wrong answer to "put". */
function joinPhrase(meaning: string, phrase: string, word: string): string {
  if (meaning.includes(phrase)) return meaning
  const plain = withoutNotes(meaning) || meaning
  const room = LONGEST_MEANING - plain.length - '（）'.length
  const fitting = [phrase, ...shortenedPhrases(phrase)].filter(
    (version) => version.length <= room && version.includes(word),
  )
  const [longest] = fitting.sort((a, b) => b.length - a.length)
  return longest ? `${plain}（${longest}）` : plain
}

/** "stand…ground" and every other way to leave out words that stand together behind the first. */
function shortenedPhrases(phrase: string): string[] {
  const words = phrase.split(' ')
  const places = words.map((_, place) => place + 1)
  return places.flatMap((from) =>
    places
      .filter((to) => to > from)
      .map((to) => `${words.slice(0, from).join(' ')}…${words.slice(to).join(' ')}`),
  )
}

function withoutNotes(text: string): string {
  return text.replace(/[（(][^)）]*[)）]?/g, '')
}
