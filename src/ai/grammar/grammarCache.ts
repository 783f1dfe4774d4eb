/*
 * Keeps grammar analyses in one stored JSON record, keyed by a hash of the sentence. A read counts
 * only if prompt version, owner and full sentence all match, and otherwise gives null. Writes load
 * the whole record, replace one entry and store it again, keeping at most 200 entries.
 */
import { isRecord } from '../../utils/json'
import { readCachedJson, writeCachedJson } from '../../utils/network/cachedJson'
import { getSentenceTranslation, saveSentenceTranslation } from '../parse/aiCaches'
import { GRAMMAR_PROMPT_VERSION, type GrammarAnalysis, normalizeGrammarTree } from './grammarTree'

interface Entry {
  promptVersion: number
  result?: GrammarAnalysis
  owner: string
}

const STORAGE_KEY = 'nuvik_grammar_cache_v3'
const GRAMMAR_CACHE_MAX = 200

export function readGrammarCache(sentence: string, owner: string): GrammarAnalysis | null {
  const entry = readEntries()[grammarCacheKey(sentence)]
  if (entry?.promptVersion !== GRAMMAR_PROMPT_VERSION || entry.owner !== owner) return null
  // Two sentences may share a key.
  if (entry.result?.tree?.text !== sentence) return null
  // Stored data is only cast to `Entry`, so the tree is checked and placed afresh.
  return { ...entry.result, tree: normalizeGrammarTree(sentence, entry.result.tree) }
}

export function writeGrammarCache(sentence: string, result: GrammarAnalysis, owner: string): void {
  const entries = readEntries()
  entries[grammarCacheKey(sentence)] = { promptVersion: result.promptVersion, result, owner }
  writeCachedJson(
    STORAGE_KEY,
    Object.fromEntries(Object.entries(entries).slice(-GRAMMAR_CACHE_MAX)),
  )
}

/** The analysis with whichever translation of its sentence was obtained first. */
export function withCachedTranslation(
  sentence: string,
  analysis: GrammarAnalysis,
  owner: string,
): GrammarAnalysis {
  saveSentenceTranslation(sentence, analysis.translation, owner)
  return {
    ...analysis,
    translation: getSentenceTranslation(sentence, owner) ?? analysis.translation,
  }
}

function readEntries() {
  const stored = readCachedJson(STORAGE_KEY)
  return (isRecord(stored) ? stored : {}) as Record<string, Entry | null>
}

/**
 * The leading "g" keeps a key from being all digits, which objects would list ahead of insertion
 * order and so upset the trimming.
 */
function grammarCacheKey(sentence: string): string {
  let hash = 5381
  // The hash wraps at 32 bits. "ab" goes from 5381 to 177670 and then 5863208; "bA" gets there by
  // way of 177671.
  for (let i = 0; i < sentence.length; i++) hash = (hash * 33 + sentence.charCodeAt(i)) | 0
  return `g${(hash >>> 0).toString(36)}`
}
