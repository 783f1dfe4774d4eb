import { segmentChinese } from './chineseText'
import type { WordSuggestion, ZhCandidate } from './worker/protocol'

export const SUGGESTION_LIMIT = 8

const GLOSS_LENGTH_LIMIT = 40

export function toWordSuggestion({ word, pos, t }: Omit<ZhCandidate, 'rank'>): WordSuggestion {
  return { word, pos, gloss: firstGlossLine(t) }
}

/** The best answers to a Chinese term first, each word once. */
export function rankZhCandidates(candidates: ZhCandidate[], term: string): ZhCandidate[] {
  const distinct = new Map(candidates.map((candidate) => [candidate.word, candidate]))
  return [...distinct.values()]
    .map((candidate) => ({ candidate, score: scoreCandidate(candidate, term) }))
    .sort((a, b) => (a.score === b.score ? 0 : b.score - a.score))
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

/** Mostly by how much of a gloss line the term fills, then by the word's frequency. */
function scoreCandidate({ word, t, rank }: ZhCandidate, term: string): number {
  const lines = t.split('\n').filter((line) => line.includes(term))
  if (lines.length === 0) return Number.NEGATIVE_INFINITY
  const share = Math.max(...lines.map((line) => shareOfLine(term, line)))
  const affixPenalty = /[-–—]$/.test(word) ? 40 : 0
  const webGlossPenalty = t.trim().startsWith('[网络]') ? 5 : 0
  return share * 1000 + 60 / (1 + Math.log10(rank + 1)) - affixPenalty - webGlossPenalty
}

function shareOfLine(term: string, line: string): number {
  const segments = segmentChinese(line)
  return segments.filter((segment) => segment === term).length / (segments.length || 1)
}
