import { sendToHost } from '../../controller/hostEvents'
import type { Commands } from '../../protocol'
import { collectTierTargets } from '../chapterDocuments'
import { tierCounts } from '../debugCounts'
import { scheduleTierPatchPaint } from './patches'
import { isColoring, tiers } from './state'
import { addTierWords } from './words'

/** Most words in one message to the app. */
const QUESTION_CAP = 20_000

/** Asks the app for the tiers of the words that the table lacks, each word once. */
export function requestTierVariants(documents: Document[]): void {
  if (!isColoring()) return
  const tokens: string[] = []
  for (const doc of documents) {
    for (const word of tiers.unknownWords.get(doc) ?? []) {
      if (tokens.length === QUESTION_CAP) break
      if (tiers.askedWords.has(word)) continue
      tiers.askedWords.add(word)
      tokens.push(word)
    }
  }
  if (!tokens.length) return
  tierCounts.variantRequests += 1
  tiers.openQuestions += 1
  sendToHost('tierUnknownTokens', { gen: tiers.generation, tokens })
}

/**
 * Takes the app's answer. It changes only chapters that have the words, and the table's version
 * stays.
 */
export function applyTierVariants({ gen, words }: Commands['tierVariants']): void {
  tiers.openQuestions = Math.max(0, tiers.openQuestions - 1)
  const isWanted = isColoring() && gen === tiers.generation && Array.isArray(words)
  const added = isWanted ? addTierWords(words) : []
  tierCounts.variantWords += added.length
  const documents = added.length ? collectTierTargets().documents : []
  scheduleTierPatchPaint(
    documents.filter((doc) => {
      const unknown = tiers.unknownWords.get(doc)
      return unknown && added.some((word) => unknown.has(word))
    }),
  )
}
