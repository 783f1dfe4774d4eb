import { isSingleWord } from './common.ts'
import type { EverydayTerms } from './everydayTerms.ts'
import type { LexiconEntry } from './lexicon.ts'
import type { Plainness } from './plainness.ts'
import {
  COARSE_SENSE,
  DATED_SENSE,
  type GlossLine,
  newSenses,
  PLAIN_ENOUGH,
  type SourceGlosses,
} from './sourceGlosses.ts'
import { WORD_CLASSES, type WordClass, type WordnetLemma } from './wordnet.ts'

export interface GlossedWord {
  word: string
  rank: number
  glosses: SourceGlosses
  lemma?: WordnetLemma
}

const SENSES_PER_LINE = 8
const FURTHER_SENSES = 4
const MOST_PLAIN_LINES = 6
const EVERYDAY_FIELDS = ['计', '法', '经']
/** The order in which the screens show the groups. */
const DISPLAY_ORDER =
  'n. v. vt. vi. adj. adv. prep. conj. pron. det. aux. num. int. abbr. art.'.split(' ')

/**
 * Each of the lexicon's renderings has a line of its own: the first is the reader's short gloss, a
 * suggestion's line and the best match of a Chinese search, and each can be chosen for a card. What
 * else the source knows about a part of speech stands behind them in one line, but not what it says
 * of the word with a capital, such as "Polish".
 */
export function layOutLexiconEntry(
  { parts }: LexiconEntry,
  glossed: GlossedWord,
  everydayTerms: EverydayTerms,
  inCapitals?: LexiconEntry,
): GlossLine[] {
  const lines = parts.flatMap(({ pos, renderings }) =>
    renderings.map((rendering): GlossLine => ({ pos, senses: [rendering] })),
  )
  const [main] = lines
  if (!main) return []
  // All terms lead here, but 括 says no more than 包括, and many would bury the first senses.
  for (const { pos, term } of everydayTerms.get(glossed.word) ?? []) {
    const isKnown = term.length < 2 || lines.some(({ senses }) => repeats(senses[0]!, term))
    if (!isKnown && lines.length < MOST_PLAIN_LINES) lines.push({ pos, senses: [term] })
  }
  const saidInCapitals = inCapitals?.parts.flatMap(({ renderings }) => renderings) ?? []
  for (const pos of WORD_CLASSES) {
    const senses = furtherSenses(pos, lines, glossed).filter((sense) =>
      saidInCapitals.every((other) => !repeats(sense, other)),
    )
    if (senses.length > 0) lines.push({ pos, senses })
  }
  return isShownFirst(main.pos, lines) ? lines : [{ ...main, pos: 'core.' }, ...lines]
}

/** One line for each part of speech of the source, the usual one first. */
export function layOutGlosses(glossed: GlossedWord, plainness: Plainness): GlossLine[] {
  const { word, rank, glosses, lemma } = glossed
  const mainPos = chooseMainPos(glosses.general, lemma)
  const lines = mergeByPos(glosses.general).sort(
    (a, b) => Number(posFamily(b.pos) === mainPos) - Number(posFamily(a.pos) === mainPos),
  )
  lines.push(...technicalLine(glossed, lines))
  const [first] = lines
  if (!first || first.field) return lines

  // As in the lexicon, the first sense stands alone where it is sure to be the plainest.
  const isPlain = plainness(word, first.senses[0]!) >= PLAIN_ENOUGH
  if (rank <= 20_000 && first.pos && !isShownFirst(mainPos, lines)) {
    lines.unshift({ pos: 'core.', senses: first.senses.slice(0, isPlain ? 1 : 2) })
  } else if (isPlain && first.senses.length > 1) {
    lines.unshift({ pos: first.pos, senses: first.senses.splice(0, 1) })
  }
  return lines
}

export function formatGlosses(lines: GlossLine[]): string {
  return lines
    .map(({ pos, field, senses }) =>
      [pos, field && `[${field}]`, senses.join('；')].filter(Boolean).join(' '),
    )
    .join('\n')
}

/**
 * What the source adds to the lexicon's lines about a part of speech. Where WordNet has no more
 * senses than the lexicon, that can only be other wordings; and a part of speech that the lexicon
 * leaves out counts when WordNet has met it in running text.
 */
function furtherSenses(pos: WordClass, lines: GlossLine[], { glosses, lemma }: GlossedWord) {
  const renderings = lines.filter((line) => line.pos === pos).flatMap(({ senses }) => senses)
  const room = (lemma?.senses[pos]?.length ?? 0) - renderings.length
  if (room <= 0 || (renderings.length === 0 && !lemma?.counts[pos])) return []
  const further: string[] = []
  for (const line of glosses.general.filter((written) => posFamily(written.pos) === pos)) {
    for (const sense of line.senses) {
      const isKnown = [...renderings, ...further].some((other) => repeats(sense, other))
      if (!isKnown && !COARSE_SENSE.test(sense) && !DATED_SENSE.test(sense)) further.push(sense)
    }
  }
  return further.slice(0, Math.min(room, FURTHER_SENSES))
}

/** Whether one of two senses only words the other one a little differently. */
function repeats(a: string, b: string): boolean {
  const [shorter = '', longer = ''] = [bareSense(a), bareSense(b)].sort(
    (x, y) => x.length - y.length,
  )
  const isClose = longer.length - shorter.length < 2 || shorter.length > 1
  return isClose && [...shorter].every((character) => longer.includes(character))
}

function bareSense(sense: string): string {
  return sense.replace(/（[^）]*）|[…的地使]/g, '')
}

function mergeByPos(lines: GlossLine[]): GlossLine[] {
  const merged = [...new Set(lines.map(({ pos }) => pos))].map((pos) => {
    const senses = lines.filter((line) => line.pos === pos).flatMap((line) => line.senses)
    return { pos, senses: [...new Set(senses)].slice(0, SENSES_PER_LINE) }
  })
  return merged.length > 1 ? merged.filter(({ pos }) => pos) : merged
}

/** For a word without general senses, or a rare one with few. */
function technicalLine({ word, rank, glosses }: GlossedWord, general: GlossLine[]): GlossLine[] {
  const { technical } = glosses
  let line = technical.find(({ field = '' }) => EVERYDAY_FIELDS.includes(field))
  if (general.length === 0) line ??= technical.find(({ field }) => field !== '网络') ?? technical[0]
  else if (rank <= 8000 || general.length >= 3 || !isSingleWord(word)) return []
  const senses = line ? newSenses(line, general).slice(0, 3) : []
  return line && senses.length > 0 ? [{ ...line, senses }] : []
}

/** The part of speech that WordNet has met most; "v." also for "vt." and "vi.". */
function chooseMainPos(lines: GlossLine[], lemma?: WordnetLemma): string {
  const present = lines.map(({ pos }) => posFamily(pos))
  const [mostTagged] = WORD_CLASSES.filter(
    (pos) => present.includes(pos) && lemma?.counts[pos],
  ).sort((a, b) => lemma!.counts[b] - lemma!.counts[a])
  return mostTagged ?? present[0] ?? ''
}

function isShownFirst(mainPos: string, lines: GlossLine[]): boolean {
  const shownFirst = DISPLAY_ORDER.find((pos) => lines.some((line) => line.pos === pos)) ?? ''
  return posFamily(shownFirst) === mainPos
}

function posFamily(pos: string): string {
  return pos === 'vt.' || pos === 'vi.' ? 'v.' : pos
}
