import type { WordMarkEntry } from '../protocol'
import { SOFT_HYPHEN, withoutSoftHyphens } from '../shared/text/softHyphens'
import { touchesWord, WORD_CHARACTER, wordKey } from '../shared/text/words'

/** A staged word or phrase found in a text. */
export interface StagedWordMatch {
  start: number
  end: number
  level: number
}

interface StagedWord {
  text: string
  level: number
  /** Where its first run of letters stands in it. */
  runStart: number
}

/** How often a word must have been looked up for the levels 2 to 5. */
const LEVELS = [3, 6, 10, 15]
const LETTER_RUN = new RegExp(`(?:${WORD_CHARACTER.source})+`, 'gu')

/**
 * Looks for all staged words at once. Every run of letters leads straight to the words that contain it,
 * because one pattern for thousands of words would take seconds. At one place the first word wins.
 */
export class StagedWords {
  readonly #byRun = new Map<string, StagedWord[]>()

  constructor(entries: WordMarkEntry[]) {
    for (const [text, level] of levelsOf(entries)) {
      const [run] = text.matchAll(LETTER_RUN)
      if (!run) continue
      const words = this.#byRun.get(run[0]) ?? []
      words.push({ text, level, runStart: run.index })
      this.#byRun.set(run[0], words)
    }
  }

  get isEmpty(): boolean {
    return this.#byRun.size === 0
  }

  matchesIn(text: string): StagedWordMatch[] {
    if (!text.includes(SOFT_HYPHEN)) return this.#matchesInPlain(text)
    const places = text.split('').flatMap((unit, place) => (unit === SOFT_HYPHEN ? [] : place))
    return this.#matchesInPlain(withoutSoftHyphens(text)).map(({ start, end, level }) => ({
      start: places[start]!,
      end: places[end - 1]! + 1,
      level,
    }))
  }

  #matchesInPlain(text: string): StagedWordMatch[] {
    const matches: StagedWordMatch[] = []
    let position = 0
    for (const { 0: run, index } of text.matchAll(LETTER_RUN)) {
      const words = this.#byRun.get(run.toLowerCase()) ?? []
      for (const { text: word, level, runStart } of words) {
        const start = index - runStart
        const end = start + word.length
        if (start < position || wordKey(text.slice(start, end)) !== word) continue
        if (touchesWord(text, start, end)) continue
        matches.push({ start, end, level })
        position = end
        break
      }
    }
    return matches
  }
}

function levelsOf(entries: WordMarkEntry[]): Map<string, number> {
  const levels = new Map<string, number>()
  for (const { word, count = 0 } of entries) {
    const key = wordKey(word)
    const level = 1 + LEVELS.filter((least) => count >= least).length
    if (key) levels.set(key, Math.max(level, levels.get(key) ?? 0))
  }
  return levels
}
