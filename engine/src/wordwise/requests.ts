import type { GlossEntry } from '../protocol'

/** Most words in one message to the app. */
export const GLOSS_REQUEST_CAP = 200

export function chunkGlossRequests(words: string[], cap = GLOSS_REQUEST_CAP): string[][] {
  const size = Number.isInteger(cap) && cap > 0 ? cap : GLOSS_REQUEST_CAP
  const chunks: string[][] = []
  for (let start = 0; start < words.length; start += size) {
    chunks.push(words.slice(start, start + size))
  }
  return chunks
}

/** Adds the app's answers and returns how many glosses are new; the first gloss of a word stays. */
export function mergeGlossPatches(
  glossMap: Map<string, string>,
  miss: Set<string>,
  requested: Set<string>,
  entries: GlossEntry[],
): number {
  let added = 0
  for (const entry of entries) {
    const word = textOf(entry?.word).toLowerCase()
    if (!word) continue
    if (entry.retry) {
      requested.delete(word)
    } else if (!glossMap.has(word)) {
      const gloss = textOf(entry.gloss)
      if (gloss) {
        glossMap.set(word, gloss)
        added += 1
      } else {
        miss.add(word)
      }
    }
  }
  return added
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}
