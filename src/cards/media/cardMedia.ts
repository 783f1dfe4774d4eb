import { type Card, getMediaUrl, getPronunciationUrl, onMediaForgotten } from '../../db/database'
import { collectImageRefs, collectSoundRefs } from '../../utils/markup/mediaNames'
import { createEmitter } from '../../utils/store'
import { loadMediaMap, mediaFileName } from './mediaMap'

const PRELOAD_BATCH = 6

/** A face with many sounds starts only so many downloads at once. */
const RENDER_AUDIO_BATCH = 3

/** URLs of sounds by file name, so that a face is complete on its first paint. */
export const cardAudioCache = new Map<string, string>()

/** URLs of pictures by file name. */
export const preloadImageCache = new Map<string, string>()

const audioReady = createEmitter<[filename: string]>((error) => {
  console.error('[cardMedia]', error)
})

onMediaForgotten((filename) => {
  cardAudioCache.delete(filename)
  preloadImageCache.delete(filename)
})

/** Notifies of every sound that gets a URL, except by preloading. */
export function onCardAudioReady(listener: (filename: string) => void): () => void {
  return audioReady.subscribe(listener)
}

export function setCardAudioUrl(filename: string, url: string): void {
  if (!filename || cardAudioCache.get(filename) === url) return
  cardAudioCache.set(filename, url)
  audioReady.emit(filename)
}

/** The URL of a sound file, or else of the pronunciation of the word that it is named after. */
export async function findCardSound(filename: string): Promise<string | null> {
  return (await getMediaUrl(filename)) ?? getPronunciationUrl(filename.replace(/\.mp3$/i, ''))
}

/** Works on a few items at a time; a failure ends it after the batch. */
export async function runInBatches<Item>(
  items: Item[],
  run: (item: Item) => Promise<unknown>,
  size = PRELOAD_BATCH,
): Promise<void> {
  for (let start = 0; start < items.length; start += size) {
    await Promise.all(items.slice(start, start + size).map(run))
  }
}

/** Looks up the sounds and pictures of cards ahead of use; what fails is loaded with its card. */
export async function preloadCardMedia(cards: Card[]): Promise<void> {
  await Promise.allSettled([
    preloadCardAudio(collectSoundRefs(cards)),
    preloadCardImages(collectImageRefs(cards)),
  ])
}

/** Looks up stored sounds ahead of use; downloads nothing. */
export function preloadCardAudio(filenames: string[]): Promise<void> {
  return runInBatches(filenames, (filename) => cacheStored(cardAudioCache, filename))
}

/** Looks up stored pictures ahead of use. */
export async function preloadCardImages(names: string[]): Promise<void> {
  const map = await loadMediaMap()
  await runInBatches(names, (name) => cacheStored(preloadImageCache, mediaFileName(name, map)))
}

/**
 * Gets the sounds that a face lacks, downloading them if need be, until the signal aborts.
 * `onFound` is called for sounds that a preload has stored meanwhile; all others reach the
 * listeners.
 */
export function loadFaceSounds(
  missing: string[],
  signal: AbortSignal,
  onFound: () => void,
): Promise<void> {
  const load = async (filename: string) => {
    if (signal.aborted) return
    const url = await findCardSound(filename).catch(() => null)
    if (!url || signal.aborted) return
    if (cardAudioCache.get(filename) === url) onFound()
    else setCardAudioUrl(filename, url)
  }
  return runInBatches(missing, load, RENDER_AUDIO_BATCH)
}

/** Gets the stored pictures that a face lacks, one after the other; true when there was any. */
export async function loadFaceImages(missing: string[], signal: AbortSignal): Promise<boolean> {
  for (const filename of missing) {
    if (signal.aborted) return false
    await cacheStored(preloadImageCache, filename).catch(() => {})
  }
  return !signal.aborted && missing.some((filename) => preloadImageCache.has(filename))
}

async function cacheStored(cache: Map<string, string>, filename: string): Promise<void> {
  if (cache.has(filename)) return
  const url = await getMediaUrl(filename)
  if (url) cache.set(filename, url)
}
