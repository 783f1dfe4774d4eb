import { readdirSync, readFileSync } from 'node:fs'
import { lemmaCandidates } from '../../src/dictionary/lemmaCandidates.ts'
import { followsSuffixRule } from './inflections.ts'

/** What the team wrote by hand about a word; it stands before the senses of the source. */
export interface LexiconEntry {
  /** Its file and line, for complaints. */
  place: string
  /** As it is usually written, such as "China" or "I". */
  spelling: string
  /** In books the word is mostly a form of this one, as "went" is of "go"; its own senses come second. */
  formOf?: string
  /** The commonest part of speech first, the rendering that a learner needs first before others. */
  parts: { pos: string; renderings: string[] }[]
  /** Shows the first rendering. */
  example?: { en: string; zh: string }
}

/** By headword in small letters; "US" and "Polish" are beside "us" and "polish" as words of their own. */
export type Lexicon = Map<string, LexiconEntry>

const FOLDER = new URL('lexicon/', import.meta.url)
/** Its words are found by their capitals, and never change how a book's words are counted. */
const WORDS_IN_CAPITALS = 'capitals.txt'
const PARTS_OF_SPEECH = 'n. v. adj. adv. prep. conj. pron. det. num. int. aux. art. abbr.'.split(
  ' ',
)
const HEADWORD = /^\d?\p{Script=Latin}[\p{Script=Latin}\d'. -]*$/u
/** The reader's gloss above a word shows no more characters. */
const LONGEST_RENDERING = 8
const LONGEST_EXAMPLE = 12

export function readLexicon(): Lexicon {
  const lexicon: Lexicon = new Map()
  for (const file of readdirSync(FOLDER).sort()) {
    if (!file.endsWith('.txt')) continue
    for (const [word, entry] of parseLexicon(readFileSync(new URL(file, FOLDER), 'utf8'), file)) {
      if (lexicon.has(word)) throw new Error(`${file}: "${word}" stands in another file too`)
      lexicon.set(word, entry)
    }
  }
  return lexicon
}

/**
 * A line for each headword, and its example on an indented line below it:
 *
 *     duck | n. 鸭子 | v. 低头躲开
 *       A duck is swimming on the pond. 一只鸭子在池塘里游泳。
 *     composed > compose | adj. 镇静的
 *
 * In books "composed" is mostly a form of "compose", whose senses come first. Without the ">", its own
 * senses come first, and those of its base follow.
 *
 * Throws with the file's name and the line's number.
 */
export function parseLexicon(text: string, file: string): Lexicon {
  const lexicon: Lexicon = new Map()
  let latest: LexiconEntry | undefined
  for (const [index, line] of text.split(/\r?\n/).entries()) {
    const place = `${file}:${index + 1}`
    const refuse = (reason: string) => new Error(`${place}: ${reason}: ${line.trim()}`)
    if (!line.trim() || line.startsWith('#')) continue
    if (/^\s/.test(line)) {
      if (!latest || latest.example) throw refuse('an example without a headword')
      latest.example = parseExample(line.trim(), latest.spelling, refuse)
      continue
    }
    latest = { place, ...parseHeadline(line, refuse) }
    const key = keyOf(latest.spelling, file)
    if (lexicon.has(key)) throw refuse('a second entry')
    lexicon.set(key, latest)
  }
  return lexicon
}

/** The app looks for "Polish" and "BSC" beside the small letters, but for no other mixture. */
function keyOf(spelling: string, file: string): string {
  if (file !== WORDS_IN_CAPITALS) return spelling.toLowerCase()
  return /^\p{Lu}\p{Ll}+$/u.test(spelling) ? spelling : spelling.toUpperCase()
}

export function isWordInCapitals(key: string): boolean {
  return key !== key.toLowerCase()
}

function parseHeadline(line: string, refuse: (reason: string) => Error) {
  const [head = '', ...written] = line.split('|').map((part) => part.trim())
  const [spelling = '', formOf] = head.split(/\s*>\s*/)
  if (!HEADWORD.test(spelling)) throw refuse('no headword')
  if (formOf !== undefined && !HEADWORD.test(formOf)) throw refuse('no base form')
  if (written.length === 0 && !formOf) throw refuse('no rendering')
  if (formOf && !lemmaCandidates(spelling).includes(formOf.toLowerCase())) {
    throw refuse(`the app doesn't find "${formOf}" from this form, which needs renderings instead`)
  }
  const parts = written.map((part) => {
    const [pos = '', ...rest] = part.split(' ')
    if (!PARTS_OF_SPEECH.includes(pos)) throw refuse(`"${pos}" is no part of speech`)
    const renderings = rest.join(' ').split('；')
    for (const rendering of renderings) {
      if (!rendering.trim()) throw refuse('an empty rendering')
      if (/[a-z]/i.test(rendering)) throw refuse('Latin letters in a rendering')
      if (rendering.length > LONGEST_RENDERING) throw refuse('a long rendering')
    }
    return { pos, renderings }
  })
  if (new Set(parts.map(({ pos }) => pos)).size < parts.length) {
    throw refuse('the same part of speech twice')
  }
  return { spelling, formOf, parts }
}

function parseExample(line: string, headword: string, refuse: (reason: string) => Error) {
  const [, en = '', zh = ''] = /^([^\p{Script=Han}“《]*[.?!]["']?) (\S.*)$/u.exec(line) ?? []
  if (!/\p{Script=Han}/u.test(zh)) throw refuse('no sentence with its Chinese')
  if (/[a-z]/i.test(zh)) throw refuse('Latin letters in the Chinese')
  const words = en.toLowerCase().match(/\p{L}+(?:['-]\p{L}+)*/gu) ?? []
  if (words.length > LONGEST_EXAMPLE) throw refuse('a long example')
  if (!showsWord(en.toLowerCase(), words, headword.toLowerCase())) {
    throw refuse(`an example without "${headword}"`)
  }
  return { en, zh }
}

function showsWord(sentence: string, words: string[], headword: string): boolean {
  if (/[ .-]/.test(headword)) return sentence.includes(headword)
  const parts = words.flatMap((word) => [word, ...word.split(/['-]/)])
  return parts.some(
    (word) =>
      [word, ...lemmaCandidates(word)].includes(headword) || followsSuffixRule(word, headword),
  )
}
