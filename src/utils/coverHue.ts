import { fnv1a } from './text/fnv1a'

const COVER_HUES = [8, 28, 158, 185, 210, 255, 290, 330] as const

/** The hue of a cover without a picture; the same name always gets the same one. */
export function deckCoverHue(name?: string | null): number {
  // FNV's low bits barely differ between similar names, so MurmurHash3's finaliser mixes them.
  let hash = fnv1a(name ?? '')
  hash = Math.imul(hash ^ (hash >>> 16), 2246822507)
  hash = Math.imul(hash ^ (hash >>> 13), 3266489909)
  hash = (hash ^ (hash >>> 16)) >>> 0
  return COVER_HUES[hash % COVER_HUES.length]!
}
