/*
 * Keeps finished analyses and sentence translations across restarts. Loading the module reads both
 * maps from local storage and drops entries whose version or field types do not fit; after that,
 * lookups use the maps alone, and `save` writes a whole map back. The order of a map stands for
 * age, oldest first. Every entry names its owner, and the two getters return nothing to another
 * one.
 */
import { getSession } from '../../platform/account/session'
import { isRecord } from '../../utils/json'
import { readCachedJson, writeCachedJson } from '../../utils/network/cachedJson'
import { getDeviceId } from '../../utils/network/deviceId'
import { collapseSpaces } from '../../utils/text/collapseSpaces'
import type { AiParseResult } from './aiParseTypes'

type StoredAnalysis = AiParseResult & { v: typeof ANALYSIS_VERSION; owner: string }

interface StoredTranslation {
  v: typeof TRANSLATION_VERSION
  translation: string
  savedAt: number
  owner: string
}

/** What names one analysis in the cache. */
export interface AiParseCacheKey {
  word: string
  sentence: string
  legsKey: string
}

const ANALYSIS_KEY_PREFIX = 'nuvik_ai_parse_cache_'
const ANALYSIS_KEY = `${ANALYSIS_KEY_PREFIX}v11`
const ANALYSIS_VERSION = 10
const ANALYSIS_TEXTS = ['pos', 'posLabel', 'meaning', 'wordSense', 'sentenceTranslation', 'owner']
const TRANSLATION_VERSION = 2

/**
 * This runs while the module loads, so the constants it uses must stand above it.
 */
const analyses = loadStoredMap<StoredAnalysis>(
  ANALYSIS_KEY,
  300,
  (record) =>
    record.v === ANALYSIS_VERSION &&
    ANALYSIS_TEXTS.every((field) => typeof record[field] === 'string') &&
    (record.confidence === null || typeof record.confidence === 'number'),
)
const translations = loadStoredMap<StoredTranslation>(
  'nuvik_sentence_translation_cache_v2',
  200,
  ({ v, translation, savedAt, owner }) =>
    v === TRANSLATION_VERSION &&
    typeof translation === 'string' &&
    typeof savedAt === 'number' &&
    typeof owner === 'string',
)
removeFormerAnalysisCaches()

/** Every cached answer is given only to the account, or signed-out device, that it was stored for. */
export function currentAiCacheOwner(): string {
  const session = getSession()
  // The prefixes keep an account id from ever matching a device id.
  return session ? `u:${session.user.id}` : `d:${getDeviceId()}`
}

export function getAiParseCache(key: AiParseCacheKey, owner: string): AiParseResult | null {
  const stored = analyses.entries.get(analysisKey(key))
  // A missing entry ends here too, as its owner is `undefined`.
  if (stored?.owner !== owner) return null
  const { v: _version, owner: _owner, ...result } = stored
  return result
}

export function putAiParseCache(key: AiParseCacheKey, result: AiParseResult, owner: string): void {
  if (!key.word || !key.sentence.trim()) return
  // The key does not hold the owner, so an answer for one owner replaces another's.
  analyses.entries.set(analysisKey(key), { ...result, v: ANALYSIS_VERSION, owner })
  analyses.save()
}

export function getSentenceTranslation(sentence: string, owner: string): string | null {
  const key = collapseSpaces(sentence)
  const stored = translations.entries.get(key)
  if (stored?.owner !== owner) return null
  // Moves it to the newest place.
  translations.entries.delete(key)
  translations.entries.set(key, stored)
  // The new place reaches storage only with the next `save`.
  return stored.translation
}

/** An account's first translation of a sentence stays, so that it reads the same wherever it is shown. */
export function saveSentenceTranslation(sentence: string, text: string, owner: string): void {
  const key = collapseSpaces(sentence)
  const translation = text.trim()
  // Another owner's translation is replaced; to replace one's own, `deleteSentenceTranslation` has
  // to come first.
  if (!key || !translation || translations.entries.get(key)?.owner === owner) return
  translations.entries.delete(key)
  translations.entries.set(key, { v: TRANSLATION_VERSION, translation, savedAt: Date.now(), owner })
  translations.save()
}

export function deleteSentenceTranslation(sentence: string): void {
  if (translations.entries.delete(collapseSpaces(sentence))) translations.save()
}

function analysisKey({ word, sentence, legsKey }: AiParseCacheKey): string {
  // For example `bank\0On the bank.\0word|translate`; the NUL keeps the parts from running
  // together.
  return [word.toLowerCase(), sentence.trim(), ...(legsKey ? [legsKey] : [])].join('\0')
}

/** A map that is read from local storage once; saving drops its oldest entries beyond `limit`. */
function loadStoredMap<Value>(
  storageKey: string,
  limit: number,
  isValid: (record: Record<string, unknown>) => boolean,
) {
  const stored = readCachedJson(storageKey)
  const pairs = Object.entries(isRecord(stored) ? stored : {})
  // `isValid` is all that backs the cast to `Value`, so it has to test each field that callers
  // read.
  const entries = new Map(
    pairs.filter((pair): pair is [string, Value] => isRecord(pair[1]) && isValid(pair[1])),
  )
  const save = () => {
    // With a limit of 300, 301 entries lose the first and 300 lose none.
    for (const key of [...entries.keys()].slice(0, -limit)) entries.delete(key)
    writeCachedJson(storageKey, Object.fromEntries(entries))
  }
  return { entries, save }
}

function removeFormerAnalysisCaches(): void {
  try {
    // `Object.keys` makes a list first, so removing keys does not upset the loop.
    for (const key of Object.keys(localStorage)) {
      if (key.startsWith(ANALYSIS_KEY_PREFIX) && key !== ANALYSIS_KEY) localStorage.removeItem(key)
    }
  } catch {
    // Without storage there is nothing to remove.
  }
}
