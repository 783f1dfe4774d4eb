import { gunzipSync } from 'fflate'
import { joinBytes } from '../../../engine/src/shared/files/joinBytes'
import { fetchWithTimeout, readLongBody } from '../../utils/network/request'
import { collapseSpaces } from '../../utils/text/collapseSpaces'
import { createTimeSlicer } from '../../utils/yieldToMain'
import type { PhraseEntry } from './protocol'

/** A trie over lower-case words. A node keeps the best of the entries whose key ends there. */
export interface PhraseIndex {
  children?: Map<string, PhraseIndex>
  entry?: PhraseEntry
}

export const MAX_PHRASE_WORDS = 4

export async function loadPhraseIndex(): Promise<PhraseIndex> {
  const response = await fetchWithTimeout('/dictionaries/phrases.bin', { cache: 'no-store' })
  if (!response.ok) throw new Error(`phrases fetch failed: ${response.status}`)
  return buildPhraseIndex(await decodePhrasesAsset(joinBytes(await readLongBody(response))))
}

/** In short steps: the worker looks up tapped words meanwhile. */
export async function buildPhraseIndex(entries: PhraseEntry[]): Promise<PhraseIndex> {
  const pause = createTimeSlicer()
  const root: PhraseIndex = {}
  for (const entry of entries) {
    await pause()
    const words = phraseKey(entry).split(' ')
    if (words.length < 2 || words.length > MAX_PHRASE_WORDS) continue
    let node = root
    for (const word of words) {
      node.children ??= new Map()
      const child = node.children.get(word) ?? {}
      node.children.set(word, child)
      node = child
    }
    if (!node.entry || comparePhraseEntries(entry, node.entry) < 0) node.entry = entry
  }
  return root
}

/** The words to match, in lower case. */
export function phraseKey({ k, w }: PhraseEntry): string {
  return collapseSpaces(k || w).toLowerCase()
}

/** Tier "A" first; within a tier the lower rank, then the alphabet. */
export function comparePhraseEntries(a: PhraseEntry, b: PhraseEntry): number {
  if (a.tier !== b.tier) return Number(b.tier === 'A') - Number(a.tier === 'A')
  return a.r - b.r || a.w.localeCompare(b.w)
}

async function decodePhrasesAsset(bytes: Uint8Array<ArrayBuffer>): Promise<PhraseEntry[]> {
  const isGzip = bytes.length > 2 && bytes[0] === 0x1f && bytes[1] === 0x8b
  const { entries } = JSON.parse(isGzip ? await gunzipText(bytes) : new TextDecoder().decode(bytes))
  if (!Array.isArray(entries) || entries.length === 0) {
    throw new Error('phrases asset has no entries')
  }
  return entries
}

/** The platform unpacks beside the worker's own thread, but older web views can't. */
async function gunzipText(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  if (!('DecompressionStream' in globalThis)) return new TextDecoder().decode(gunzipSync(bytes))
  const unpacked = new Blob([bytes]).stream().pipeThrough(new DecompressionStream('gzip'))
  return new Response(unpacked).text()
}
