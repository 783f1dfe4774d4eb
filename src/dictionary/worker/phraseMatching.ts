import { clamp } from '../../utils/clamp'
import { wordForms } from './lookup'
import { comparePhraseEntries, MAX_PHRASE_WORDS, type PhraseIndex, phraseKey } from './phraseIndex'
import type { PhraseEntry, PhraseMatch, PhraseQuery } from './protocol'

interface Token {
  lower: string
  /** Offsets in the searched text. */
  start: number
  end: number
}

/** These may stand inside a phrase without belonging to it: "picked it up". */
const OBJECT_PRONOUNS = new Set(['it', 'them', 'him', 'her', 'me', 'us', 'you'])

/** How much of a selection a phrase must span to be what was selected. */
const COVERING_SHARE = 0.8

const formsByWord = new Map<string, string[]>()

export function findPhrases(index: PhraseIndex, query: PhraseQuery): PhraseMatch[] {
  const selection = query.selection.trim()
  const limitTo = (most: number) => clamp(query.limit ?? most, 1, most)
  if (query.mode === 'word') {
    return wordPhrases(index, selection, query.sentence?.trim() ?? '').slice(0, limitTo(3))
  }
  if (query.mode === 'sentence') return sentencePhrases(index, selection).slice(0, limitTo(5))
  return bestCoveringPhrase(index, selection)
}

/** The phrases of a sentence that hold the selected word, the best first. */
function wordPhrases(index: PhraseIndex, selection: string, sentence: string): PhraseMatch[] {
  const [selected] = tokenizePhraseText(selection)
  if (!selected || OBJECT_PRONOUNS.has(selected.lower)) return []
  const selectedForms = cachedForms(selected.lower)
  const tokens = tokenizePhraseText(sentence)
  const isSelected = ({ lower }: Token) =>
    cachedForms(lower).some((form) => selectedForms.includes(form))

  const matches = bestOfEachPhrase(
    matchSpans(index, sentence, tokens).filter(({ start, end }) =>
      tokens.slice(start, end).some(isSelected),
    ),
  )
  const isOutdone = (match: PhraseMatch) =>
    !match.droppedPronoun &&
    matches.some(
      (other) => other.droppedPronoun && other.start === match.start && other.end === match.end,
    )
  return matches.filter((match) => !isOutdone(match))
}

/** The best phrases of a text that don't overlap, in reading order. */
function sentencePhrases(index: PhraseIndex, text: string): PhraseMatch[] {
  const taken: PhraseMatch[] = []
  for (const match of bestOfEachPhrase(matchSpans(index, text, tokenizePhraseText(text)))) {
    if (taken.every(({ start, end }) => end <= match.start || match.end <= start)) taken.push(match)
  }
  return taken.sort((a, b) => a.start - b.start)
}

function bestCoveringPhrase(index: PhraseIndex, selection: string): PhraseMatch[] {
  const tokens = tokenizePhraseText(selection)
  return matchSpans(index, selection, tokens)
    .filter(({ start, end }) => (end - start) / tokens.length >= COVERING_SHARE)
    .sort(comparePhraseMatches)
    .slice(0, 1)
}

/** One match for each phrase that is offered while reading, the best first. */
function bestOfEachPhrase(matches: PhraseMatch[]): PhraseMatch[] {
  const best = new Map<string, PhraseMatch>()
  const offered = matches.filter(({ entry }) => entry.tier === 'A').sort(comparePhraseMatches)
  for (const match of offered) {
    if (!best.has(match.entry.w)) best.set(match.entry.w, match)
  }
  return [...best.values()]
}

function comparePhraseMatches(a: PhraseMatch, b: PhraseMatch): number {
  return (
    b.end - b.start - (a.end - a.start) ||
    Number(b.droppedPronoun) - Number(a.droppedPronoun) ||
    comparePhraseEntries(a.entry, b.entry)
  )
}

/** Every listed phrase in every run of two to four tokens, with and without its pronouns. */
function matchSpans(index: PhraseIndex, text: string, tokens: Token[]): PhraseMatch[] {
  const matches: PhraseMatch[] = []
  for (const [start, first] of tokens.entries()) {
    const lastEnd = Math.min(tokens.length, start + MAX_PHRASE_WORDS)
    for (let end = start + 2; end <= lastEnd; end++) {
      const words = tokens.slice(start, end).map(({ lower }) => lower)
      const withoutPronouns = words.filter((word) => !OBJECT_PRONOUNS.has(word))
      const surface = text.slice(first.start, tokens[end - 1]!.end)
      const keys = withoutPronouns.length < words.length ? [words, withoutPronouns] : [words]
      for (const key of keys) {
        for (const entry of entriesOfWords(index, key)) {
          if (entry.isFixed && phraseKey(entry) !== key.join(' ')) continue
          matches.push({ entry, start, end, surface, droppedPronoun: key !== words })
        }
      }
    }
  }
  return matches
}

/** Follows the trie along every form of each word. */
function entriesOfWords(index: PhraseIndex, words: string[]): PhraseEntry[] {
  let nodes = [index]
  for (const word of words) {
    nodes = nodes.flatMap(({ children }) =>
      cachedForms(word).flatMap((form) => children?.get(form) ?? []),
    )
  }
  return nodes.flatMap(({ entry }) => entry ?? [])
}

function tokenizePhraseText(text: string): Token[] {
  const runs = text.replaceAll('’', "'").matchAll(/[A-Za-z](?:[A-Za-z'-]*[A-Za-z])?/g)
  return Array.from(runs, ({ 0: run, index }) => ({
    lower: run.toLowerCase(),
    start: index,
    end: index + run.length,
  }))
}

function cachedForms(word: string): string[] {
  // "Likely that" is no "like that".
  const forms = formsByWord.get(word) ?? (word.endsWith('ly') ? [word] : wordForms(word))
  formsByWord.set(word, forms)
  return forms
}
