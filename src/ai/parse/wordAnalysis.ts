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
  /** After several failures only the user's own requests are sent for a while. */
  request: (lookup: WordLookup, reason?: RequestReason) => Promise<void>
  /** Forgets everything and cancels the running request. */
  reset: () => void
}

/** A renewal asks again for everything; the former answer stays until a new one has come. */
type RequestReason = 'automatic' | 'tap' | 'renewal'

type Outcome = Partial<WordAnalysisState>

/** What the service is asked for a lookup. */
interface Question {
  lookup: WordLookup
  legs: AiLeg[]
  owner: string
  /** The sentence's translation on the device. */
  known: string
  /** Shown until a new answer has come. */
  former: AiParseResult | null
  reason: RequestReason
}

const FAILED = 'AI 解析失败'
const TEXT_MISSING = 'AI 文本获取失败'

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

  /** Answers from the caches as far as they go. */
  async function request(lookup: WordLookup, reason: RequestReason = 'automatic'): Promise<void> {
    running?.abort()
    const isRenewal = reason === 'renewal'
    const owner = currentAiCacheOwner()
    const cached = isRenewal ? null : getCachedResult(lookup, owner)
    if (cached) return show({ result: cached })

    const { legs } = lookup.request
    const translation = getSentenceTranslation(lookup.cacheKey.sentence, owner) ?? ''
    const known = legs.includes('translate') ? translation : ''
    const missing = known && !isRenewal ? legs.filter((leg) => leg !== 'translate') : legs
    if (missing.length === 0) {
      const answer = { ...EMPTY_AI_RESULT, sentenceTranslation: known }
      return show(acceptAnswer(lookup, answer, owner))
    }
    const former = isRenewal ? state.get().result : null
    await askService({ lookup, legs: missing, owner, known, former, reason })
  }

  async function askService({ lookup, legs, owner, known, former, reason }: Question) {
    const isTranslating = legs.includes('translate')
    const withKnown = <Parts extends AiParseAnswer>(parts: Parts): Parts => ({
      ...parts,
      sentenceTranslation: (isTranslating && parts.sentenceTranslation) || known,
    })
    let arrived = isTranslating ? EMPTY_AI_RESULT : withKnown(EMPTY_AI_RESULT)
    const showFailure = (error: AiServiceError) =>
      show(afterFailure(lookup, error, former, withKnown(arrived)))
    if (reason === 'automatic' && isAiCoolingDown()) {
      return showFailure(new AiServiceError(lastAiFailureMessage() ?? FAILED, true))
    }

    running = new AbortController()
    const { signal } = running
    show({ loading: true, result: former, partial: arrived.sentenceTranslation ? arrived : null })
    const callbacks = collectPartial(arrived, (partial) => {
      arrived = partial
      if (!signal.aborted) state.set({ ...state.get(), partial })
    })
    try {
      const answer = withKnown(await streamAiParse({ ...lookup.request, legs }, callbacks, signal))
      if (signal.aborted) return
      const isRenewed = known && answer.sentenceTranslation !== known
      if (isRenewed) deleteSentenceTranslation(lookup.cacheKey.sentence)
      show(acceptAnswer(lookup, answer, owner))
    } catch (error) {
      if (signal.aborted) return
      const failure = error instanceof AiServiceError ? error : new AiServiceError(FAILED, true)
      recordAiFailure(failure)
      showFailure(failure)
    }
  }

  function reset(): void {
    running?.abort()
    state.set(IDLE)
  }

  return { state, request, reset }
}

/** Another word of the sentence may have had its translation renewed. */
function getCachedResult({ cacheKey }: WordLookup, owner: string): AiParseResult | null {
  const cached = getAiParseCache(cacheKey, owner)
  const translation =
    cached?.sentenceTranslation && getSentenceTranslation(cacheKey.sentence, owner)
  return cached && translation ? { ...cached, sentenceTranslation: translation } : cached
}

/** Caches an answer; one without any content of the AI's own fails. */
function acceptAnswer(lookup: WordLookup, answer: AiParseAnswer, owner: string): Outcome {
  const result = toResult(lookup, answer)
  const { wordSense, sentenceTranslation } = result
  const hasText = Boolean(wordSense || sentenceTranslation)
  if (!hasText && !usableMeaning(answer.meaning)) {
    throw new AiServiceError(result.meaning ? TEXT_MISSING : FAILED, true)
  }
  resetAiFailures()
  putAiParseCache(lookup.cacheKey, result, owner)
  saveSentenceTranslation(lookup.cacheKey.sentence, sentenceTranslation, owner)
  const lacksText = !hasText && lookup.request.legs.some((leg) => leg !== 'brief')
  return { result, textError: lacksText ? TEXT_MISSING : null }
}

/**
 * Keeps the former answer, else what had arrived, else the dictionary's meaning, with the error beside
 * it. None of it is cached.
 */
function afterFailure(
  lookup: WordLookup,
  { message, code }: AiServiceError,
  former: AiParseResult | null,
  arrived: AiStreamPartial,
): Outcome {
  const meaning = arrived.briefReady ? arrived.meaning : ''
  const latest = { ...toResult(lookup, { ...arrived, meaning }), isCut: true }
  const isAnswer = (result: AiParseResult) => hasAiContent(result, lookup.fallbackMeaning)
  const result = former && isAnswer(former) ? former : latest
  const errorCode = code ?? null
  if (isGateErrorCode(code)) {
    return { result: isAnswer(result) ? result : null, errorCode, signInRequired: true }
  }
  return isAnswer(result) || result.meaning
    ? { result, textError: message, errorCode }
    : { error: message, errorCode }
}

/** False when all that a result holds is the dictionary's meaning, which stands in for the AI's. */
export function hasAiContent(
  { meaning, wordSense, sentenceTranslation }: AiParseAnswer,
  fallbackMeaning: string,
): boolean {
  return Boolean(wordSense || sentenceTranslation || meaning !== fallbackMeaning)
}

/** What is sure to be whole: of an answer that is still coming, or broke off, only the meaning. */
export function wholeAnswer({
  result,
  partial,
}: Pick<WordAnalysisState, 'result' | 'partial'>): AiParseAnswer | null {
  if (result && !result.isCut) return result
  const unfinished = result ?? (partial?.briefReady ? partial : null)
  return unfinished && { ...EMPTY_AI_RESULT, pos: unfinished.pos, meaning: unfinished.meaning }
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
