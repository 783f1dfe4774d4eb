import { createStore, type Store } from '../../utils/store'
import { type AiLeg, AiServiceError, isGateErrorCode } from '../aiService'
import {
  collectPartial,
  EMPTY_AI_RESULT,
  normalizeAiPos,
  posLabelZh,
  usableMeaning,
} from './aiAnswerParts'
import {
  type AiParseCacheKey,
  currentAiCacheOwner,
  deleteAiParseCache,
  deleteSentenceTranslation,
  getAiParseCache,
  getSentenceTranslation,
  putAiParseCache,
  saveSentenceTranslation,
} from './aiCaches'
import {
  isAiCoolingDown,
  lastAiFailureMessage,
  recordAiFailure,
  resetAiFailures,
} from './aiCooldown'
import { streamAiParse } from './aiParseStream'
import type { AiParseAnswer, AiParseRequest, AiParseResult, AiStreamPartial } from './aiParseTypes'

/** One lookup, ready to be asked. */
export interface WordLookup {
  request: AiParseRequest & { legs: AiLeg[] }
  cacheKey: AiParseCacheKey
  /** The dictionary's first meaning, which stands in where the AI has none. */
  fallbackMeaning: string
}

export interface WordAnalysisState {
  loading: boolean
  /** A failure with nothing to show. */
  error: string | null
  /** Shown beside a result that lacks its AI part. */
  textError: string | null
  errorCode: string | null
  signInRequired: boolean
  result: AiParseResult | null
  /** What has arrived of the running request. */
  partial: AiStreamPartial | null
}

export interface WordAnalysis {
  state: Store<WordAnalysisState>
  request: (lookup: WordLookup) => Promise<void>
  /** Drops the cached answer and asks again. */
  retry: (lookup: WordLookup) => Promise<void>
  /** Forgets everything and cancels the running request. */
  reset: () => void
}

type Outcome = Partial<WordAnalysisState>

const FAILED = 'AI 解析失败'

const IDLE: WordAnalysisState = {
  loading: false,
  error: null,
  textError: null,
  errorCode: null,
  signInRequired: false,
  result: null,
  partial: null,
}

/** Answers one lookup at a time: from the caches, else from the service, else from the dictionary. */
export function createWordAnalysis(): WordAnalysis {
  const state = createStore(IDLE)
  const show = (outcome: Outcome) => state.set({ ...IDLE, ...outcome })
  let running: AbortController | undefined

  async function request(lookup: WordLookup): Promise<void> {
    running?.abort()
    const { cacheKey } = lookup
    const owner = currentAiCacheOwner()
    const cached = getAiParseCache(cacheKey, owner)
    if (cached) return show({ result: cached })
    if (isAiCoolingDown()) return show(fallBack(lookup, lastAiFailureMessage() ?? FAILED))

    const wantsTranslation = lookup.request.legs.includes('translate')
    const known = (wantsTranslation && getSentenceTranslation(cacheKey.sentence, owner)) || ''
    const legs = lookup.request.legs.filter((leg) => leg !== 'translate' || !known)
    if (legs.length === 0) {
      return show(acceptAnswer(lookup, { ...EMPTY_AI_RESULT, sentenceTranslation: known }, owner))
    }

    running = new AbortController()
    const { signal } = running
    // While an answer is generated anew, the former one stays.
    show({ loading: true, result: state.get().result })
    const callbacks = collectPartial((partial) => {
      if (!signal.aborted) state.set({ ...state.get(), partial })
    })
    try {
      const answer = await streamAiParse({ ...lookup.request, legs }, callbacks, signal)
      const sentenceTranslation = answer.sentenceTranslation || known
      if (!signal.aborted) show(acceptAnswer(lookup, { ...answer, sentenceTranslation }, owner))
    } catch (error) {
      if (!signal.aborted) show(acceptFailure(lookup, error, state.get()))
    }
  }

  function retry(lookup: WordLookup): Promise<void> {
    deleteAiParseCache(lookup.cacheKey)
    // A phrase's translation is its whole answer; a sentence's is shared with other lookups and stays.
    if (lookup.request.mode === 'phrase') deleteSentenceTranslation(lookup.cacheKey.sentence)
    return request(lookup)
  }

  function reset(): void {
    running?.abort()
    state.set(IDLE)
  }

  return { state, request, retry, reset }
}

/** Caches an answer that has AI content, and counts one without as a failure. */
function acceptAnswer(lookup: WordLookup, answer: AiParseAnswer, owner: string): Outcome {
  const { legs } = lookup.request
  const result = toResult(lookup, answer)
  const { meaning, wordSense, sentenceTranslation } = result
  const contentOf: Record<AiLeg, string> = {
    word: meaning || wordSense,
    brief: meaning,
    sense: wordSense,
    translate: sentenceTranslation,
  }
  if (!legs.some((leg) => contentOf[leg])) {
    recordAiFailure(FAILED)
    return { error: FAILED }
  }

  const hasText = Boolean(wordSense || sentenceTranslation)
  if (hasText || usableMeaning(answer.meaning)) {
    resetAiFailures()
    putAiParseCache(lookup.cacheKey, result, owner)
    saveSentenceTranslation(lookup.cacheKey.sentence, sentenceTranslation, owner)
  } else {
    recordAiFailure(FAILED)
  }
  const lacksText = !hasText && legs.some((leg) => leg !== 'brief')
  return { result, textError: lacksText ? 'AI 文本获取失败' : null }
}

/** Keeps what had arrived before the failure; none of it is cached. */
function acceptFailure(
  lookup: WordLookup,
  error: unknown,
  { result, partial }: WordAnalysisState,
): Outcome {
  const { message, code } =
    error instanceof AiServiceError ? error : new AiServiceError(FAILED, true)
  recordAiFailure(message, code)
  const errorCode = code ?? null
  if (isGateErrorCode(code)) return { result, errorCode, signInRequired: true }
  if (!partial || !(partial.meaning || partial.wordSense || partial.sentenceTranslation)) {
    return { ...fallBack(lookup, message), errorCode }
  }
  const meaning = partial.briefReady ? partial.meaning : ''
  return { result: toResult(lookup, { ...partial, meaning }), textError: message, errorCode }
}

function fallBack(lookup: WordLookup, message: string): Outcome {
  if (!lookup.fallbackMeaning) return { error: message }
  return { result: toResult(lookup, EMPTY_AI_RESULT), textError: message }
}

function toResult({ request, fallbackMeaning }: WordLookup, answer: AiParseAnswer): AiParseResult {
  const pos = normalizeAiPos(answer.pos, request.lemma, request.mode === 'phrase')
  return {
    pos,
    posLabel: posLabelZh(pos),
    meaning: usableMeaning(answer.meaning) || fallbackMeaning,
    confidence: null,
    wordSense: answer.wordSense,
    sentenceTranslation: answer.sentenceTranslation,
  }
}
