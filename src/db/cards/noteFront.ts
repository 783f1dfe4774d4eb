import { fillGaps } from '../../utils/markup/gaps'
import { LINE_BREAK, withoutSoundsAndLinks, withoutTags } from './cardWords'

const NO_WORD_FIELD =
  /list|audio|sound|phonetic|pronunciation|pron|definition|example|translation|meaning|sentence|解释|释义|例句|音标|列表/i
const WORD_FIELD =
  /word|front|term|lemma|vocab|expression|phrase|spelling|单词|词汇|词条|正面|拼写/i

/** Nobody reads more of it in a list. */
const LONGEST_FRONT = 1000

const CHARACTERS = new Map([
  ['nbsp', ' '],
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
])

/** The front text of an imported note: its word field, else the first shown one, else any with text. */
export function frontTextFromNoteFields(
  names: string[] | null | undefined,
  values: string[],
  shownOnFront: string[] = [],
): string {
  const wordFields = values.filter((_, i) => isWordFieldName(names?.[i] ?? ''))
  for (const value of [...wordFields, ...shownOnFront, ...values]) {
    const text = frontPlainText(value)
    if (text) return text
  }
  return ''
}

function isWordFieldName(name: string): boolean {
  return WORD_FIELD.test(name) && !NO_WORD_FIELD.test(name)
}

/** The first line of a field as plain text, without phonetics and remarks in brackets. */
export function frontPlainText(html: string): string {
  const lines = withoutSoundsAndLinks(fillGaps(html)).replace(LINE_BREAK, '\n')
  return decodeReferences(withoutTags(lines))
    .trim()
    .slice(0, LONGEST_FRONT)
    .replace(/\s*\/[^/\n]*\//g, ' ')
    .replace(/\s*\[[^\]\n]*\]/g, ' ')
    .trim()
    .split('\n')[0]!
    .trim()
}

function decodeReferences(text: string): string {
  return text.replace(/&(?:#(\d+)|(nbsp|amp|lt|gt|quot|apos));/g, (reference, code, name) => {
    if (name) return CHARACTERS.get(name)!
    // No character has a larger code.
    return Number(code) <= 0x10ffff ? String.fromCodePoint(Number(code)) : reference
  })
}
