import { segmentChinese } from './chineseText'
import type { WordSuggestion, ZhCandidate } from './worker/protocol'

export const SUGGESTION_LIMIT = 8

const GLOSS_LENGTH_LIMIT = 40

export function toWordSuggestion({ word, pos, t }: ZhCandidate): WordSuggestion {
  return { word, pos, gloss: firstGlossLine(t) }
}

/**
 * The best answers to a Chinese term first, each word once: those that the team lists for it, then by
 * how much of a gloss line the term fills, then in the order given.
 */
export function rankZhCandidates(candidates: ZhCandidate[], term: string): ZhCandidate[] {
  const isFirst = ({ word }: ZhCandidate, index: number) =>
    candidates.findIndex((other) => other.word === word) === index
  return candidates
    .filter(isFirst)
    .map((candidate) => ({ candidate, score: scoreCandidate(candidate, term) }))
    .sort((a, b) => b.score - a.score)
    .map(({ candidate }) => candidate)
}

function firstGlossLine(text: string): string | undefined {
  const line = text
    .split('\n', 1)[0]
    ?.replace(/^core\./, '')
    .trim()
  if (!line) return undefined
  return line.length > GLOSS_LENGTH_LIMIT ? `${line.slice(0, GLOSS_LENGTH_LIMIT)}…` : line
}

function scoreCandidate({ word, t, isListed }: ZhCandidate, term: string): number {
  if (isListed) return 2
  const shares = t.split('\n').map((line) => (line.includes(term) ? shareOfLine(term, line) : -1))
  const affixPenalty = /[-–—]$/.test(word) ? 0.04 : 0
  const webGlossPenalty = t.trim().startsWith('[网络]') ? 0.005 : 0
  return Math.max(...shares) - affixPenalty - webGlossPenalty
}

function shareOfLine(term: string, line: string): number {
  // The platform splits some words, such as 打车.
  if (line.replace(/^[a-z]+\. /, '') === term) return 1
  const segments = segmentChinese(line)
  return segments.filter((segment) => segment === term).length / (segments.length || 1)
}
