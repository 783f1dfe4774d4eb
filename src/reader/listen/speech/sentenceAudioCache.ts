import {
  deleteOldestMediaByPrefix,
  getMediaUrl,
  readSetting,
  storeMedia,
  sumMediaBytesByPrefix,
  touchMediaAccess,
  writeSetting,
} from '../../../db/database'
import { createDatabaseCache } from '../../../db/databaseCache'
import { SETTINGS } from '../../../db/settingKeys'
import { singleFlight } from '../../../utils/async'
import { fnv1a } from '../../../utils/text/fnv1a'
import { type CloudVoice, synthesizeCloudSentence } from './cloudSpeech'

const FILE_PREFIX = 'tts_sentence_'
const SENTENCE_CACHE_LIMIT_BYTES = 200 * 1024 * 1024
const SENTENCE_CACHE_TRIM_RATIO = 0.8
const CACHE_TOTAL_WRITE_INTERVAL_MS = 30_000

/** The size of all cached sentences: an estimate that spares a recount for each new one. */
const cache = createDatabaseCache<{ total?: { bytes: number; writtenAt: number } }>(() => ({}))

/**
 * The URL of a sentence's audio, fetched and stored first when it is new; null for a blank one.
 * Rejects with a `CloudTtsError` when the cloud doesn't deliver.
 */
export async function getOrCreateSentenceAudio(
  text: string,
  voice: CloudVoice,
): Promise<string | null> {
  const sentence = normalizeSentenceText(text)
  if (!sentence) return null
  return findOrFetch(await sentenceFileName(sentence, voice), sentence, voice)
}

/** The URL of a sentence's audio if it is stored; nothing is fetched. */
export async function findSentenceAudio(text: string, voice: CloudVoice): Promise<string | null> {
  return findStored(await sentenceFileName(normalizeSentenceText(text), voice))
}

export function prefetchSentence(text: string, voice: CloudVoice): void {
  // A failure shows again when the sentence's turn comes.
  getOrCreateSentenceAudio(text, voice).catch(() => {})
}

export async function getSentenceCacheStats(): Promise<{ usedBytes: number; limitBytes: number }> {
  return { usedBytes: (await loadCacheTotal()).bytes, limitBytes: SENTENCE_CACHE_LIMIT_BYTES }
}

/** Resolves with the number of sentences deleted. */
export async function clearSentenceAudioCache(): Promise<number> {
  const { deleted } = await deleteOldestMediaByPrefix(FILE_PREFIX, Number.POSITIVE_INFINITY)
  await persistCacheTotal(0)
  return deleted
}

/** A prefetch and the playing of the same sentence share one request. */
const findOrFetch = singleFlight(
  async (filename: string, sentence: string, voice: CloudVoice) => {
    const stored = await findStored(filename)
    if (stored) return stored
    // The total is loaded before the file is stored, or a recount would include it already.
    const [audio] = await Promise.all([synthesizeCloudSentence(sentence, voice), loadCacheTotal()])
    await storeMedia(filename, audio, 'audio/mpeg')
    addCacheBytes(audio.size).catch((error) => console.warn('[TTS] cache not trimmed:', error))
    return getMediaUrl(filename)
  },
  (filename) => filename,
)

async function findStored(filename: string): Promise<string | null> {
  const url = await getMediaUrl(filename)
  if (url) touchMediaAccess(filename)
  return url
}

function normalizeSentenceText(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

async function sentenceFileName(sentence: string, voice: CloudVoice): Promise<string> {
  return `${FILE_PREFIX}${await sentenceCacheKey(sentence, voice)}.mp3`
}

/** Pages that are not served securely have no digest service. */
async function sentenceCacheKey(sentence: string, voice: CloudVoice): Promise<string> {
  const keyed = `${sentence}\0${voice}`
  try {
    const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(keyed))
    return Array.from(new Uint8Array(digest), (byte) => hex(byte, 2)).join('')
  } catch {
    return fnvSentenceKey(keyed)
  }
}

function fnvSentenceKey(keyed: string): string {
  return `fnv${hex(fnv1a(keyed), 8)}${hex(keyed.length, 1)}`
}

function hex(value: number, digits: number): string {
  return value.toString(16).padStart(digits, '0')
}

async function addCacheBytes(bytes: number): Promise<void> {
  const current = await loadCacheTotal()
  current.bytes += bytes
  if (current.bytes > SENTENCE_CACHE_LIMIT_BYTES) await trimSentenceAudioCache()
  else if (Date.now() - current.writtenAt >= CACHE_TOTAL_WRITE_INTERVAL_MS) {
    await persistCacheTotal(current.bytes)
  }
}

/** Goes well below the limit, so that not every further sentence trims again. */
const trimSentenceAudioCache = singleFlight(async () => {
  const target = Math.floor(SENTENCE_CACHE_LIMIT_BYTES * SENTENCE_CACHE_TRIM_RATIO)
  await deleteOldestMediaByPrefix(FILE_PREFIX, (await loadCacheTotal()).bytes - target)
  await persistCacheTotal(await sumMediaBytesByPrefix(FILE_PREFIX))
})

/** Counts anew when nothing usable is stored, as after a restored backup. */
async function loadCacheTotal() {
  const { contents } = cache
  if (contents.total) return contents.total
  const stored = await readSetting(SETTINGS.sentenceAudioBytes).catch(() => null)
  const isUsable = stored !== null && stored >= 0
  const bytes = isUsable ? stored : await sumMediaBytesByPrefix(FILE_PREFIX)
  contents.total ??= { bytes, writtenAt: 0 }
  return contents.total
}

async function persistCacheTotal(bytes: number): Promise<void> {
  cache.contents.total = { bytes, writtenAt: Date.now() }
  await writeSetting(SETTINGS.sentenceAudioBytes, bytes).catch((error) =>
    console.warn('[TTS] cache size not stored:', error),
  )
}
