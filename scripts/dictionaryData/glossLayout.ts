import { isSingleWord } from './common.ts'
import { FIRST_SENSES, MAIN_POS } from './lists.ts'
import type { Plainness } from './plainness.ts'
import { type GlossLine, newSenses, PLAIN_ENOUGH, type SourceGlosses } from './sourceGlosses.ts'
import { WORD_CLASSES, type WordnetLemma } from './wordnet.ts'

export interface GlossedWord {
  word: string
  rank: number
  /** The usual part of speech; "v." also for "vt." and "vi.". */
  mainPos: string
  glosses: SourceGlosses
}

const SENSES_PER_LINE = 8
const EVERYDAY_FIELDS = ['计', '法', '经']
/** The order in which the screens show the groups. */
const DISPLAY_ORDER =
  'n. v. vt. vi. adj. adv. prep. conj. pron. det. aux. num. int. abbr. art.'.split(' ')

export function chooseMainPos(word: string, lines: GlossLine[], lemma?: WordnetLemma): string {
  const present = lines.map(({ pos }) => posFamily(pos))
  const listed = MAIN_POS.get(word)
  if (listed && present.includes(listed)) return listed
  const [mostTagged] = WORD_CLASSES.filter(
    (pos) => present.includes(pos) && lemma?.counts[pos],
  ).sort((a, b) => lemma!.counts[b] - lemma!.counts[a])
  return mostTagged ?? present[0] ?? ''
}

/** One line for each part of speech, the usual one first. */
export function layOutGlosses(glossed: GlossedWord, plainness: Plainness): GlossLine[] {
  const { word, mainPos, glosses } = glossed
  const lines = mergeByPos(glosses.general).sort(
    (a, b) => Number(posFamily(b.pos) === mainPos) - Number(posFamily(a.pos) === mainPos),
  )
  lines.push(...technicalLine(glossed, lines))
  const [first] = lines
  if (!first) return []
  first.pos ||= MAIN_POS.get(word) ?? ''
  first.senses = [...new Set([...(FIRST_SENSES.get(word)?.split('；') ?? []), ...first.senses])]
  if (first.field) return lines

  // The plainest sense gets a line of its own: it is the reader's short gloss, a suggestion's line
  // and the best match of a Chinese search. Where the screens would sort it behind another part of
  // speech, that is a "core." line.
  const isPlain = FIRST_SENSES.has(word) || plainness(word, first.senses[0]!) >= PLAIN_ENOUGH
  const shownFirst = DISPLAY_ORDER.find((pos) => lines.some((line) => line.pos === pos)) ?? ''
  if (glossed.rank <= 20_000 && first.pos && posFamily(shownFirst) !== mainPos) {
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

function posFamily(pos: string): string {
  return pos === 'vt.' || pos === 'vi.' ? 'v.' : pos
}
