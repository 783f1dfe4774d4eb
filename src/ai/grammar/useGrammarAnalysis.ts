import { useLayoutEffect, useRef, useState } from 'react'
import { singleFlight } from '../../utils/async'
import { AiServiceError, isAiEnabled, isGateErrorCode } from '../aiService'
import { createFailureBreaker } from '../failureBreaker'
import { currentAiCacheOwner } from '../parse/aiCaches'
import { readGrammarCache, withCachedTranslation, writeGrammarCache } from './grammarCache'
import { GRAMMAR_NEEDS_AI, requestGrammarAnalysis } from './grammarRequest'
import type { GrammarAnalysis } from './grammarTree'

export interface GrammarState {
  /** "empty" is an analysis that found no structure; "paused" holds requests back after failures. */
  status: 'idle' | 'loading' | 'done' | 'empty' | 'error' | 'paused'
  result: GrammarAnalysis | null
  error: string | null
  errorCode: string | null
}

const IDLE: GrammarState = { status: 'idle', result: null, error: null, errorCode: null }
const PAUSED: GrammarState = { ...IDLE, status: 'paused', error: '稍后再试', errorCode: 'PAUSED' }

const breaker = createFailureBreaker()

/** The constituents of one sentence, asked for on request and cached on the device. */
export function useGrammarAnalysis({ sentence }: { sentence: string }) {
  const [shown, setShown] = useState({ sentence, state: IDLE })
  if (shown.sentence !== sentence) setShown({ sentence, state: IDLE })

  const generation = useRef(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another sentence outdates the running request
  useLayoutEffect(() => () => void generation.current++, [sentence])

  async function request(): Promise<void> {
    const text = sentence.trim()
    if (!text) return
    const own = ++generation.current
    const show = (state: GrammarState) => setShown({ sentence, state })
    if (!isAiEnabled()) return show(failed(GRAMMAR_NEEDS_AI, 'AI_DISABLED'))
    const owner = currentAiCacheOwner()
    const cached = readGrammarCache(text, owner)
    if (cached) return show(finished(text, cached, owner))
    if (breaker.isOpen()) return show(PAUSED)

    show({ ...IDLE, status: 'loading' })
    try {
      // Its translation is kept for word lookups, whether anybody still waits or not.
      const answered = finished(text, await obtainAnalysis(text, owner), owner)
      if (own === generation.current) show(answered)
    } catch (error) {
      if (own === generation.current) show(acceptFailure(error))
    }
  }

  return { ...shown.state, configured: isAiEnabled(), request, retry: request }
}

/** Stores the answer even when the panel has closed, and shares the request with one that opens again. */
const obtainAnalysis = singleFlight(
  async (sentence: string, owner: string) => {
    const analysis = await requestGrammarAnalysis(sentence)
    breaker.reset()
    writeGrammarCache(sentence, analysis, owner)
    return analysis
  },
  (sentence, owner) => `${owner}\0${sentence}`,
)

/** Whether a refusal is the server's decision rather than a fault, so that trying again can't help. */
export function isFinalGrammarError(code: string | null | undefined): boolean {
  return code === 'BUDGET_EXHAUSTED' || code === 'AI_DISABLED' || isGateErrorCode(code)
}

function acceptFailure(error: unknown): GrammarState {
  const { message, code, isNetworkFault } =
    error instanceof AiServiceError ? error : new AiServiceError('语法分析失败，请重试', true)
  if (!isFinalGrammarError(code) && !isNetworkFault) breaker.recordFailure()
  return breaker.isOpen() ? PAUSED : failed(message, code)
}

function finished(sentence: string, analysis: GrammarAnalysis, owner: string): GrammarState {
  const status = analysis.tree.children.length > 0 ? 'done' : 'empty'
  return { ...IDLE, status, result: withCachedTranslation(sentence, analysis, owner) }
}

function failed(error: string, code?: string): GrammarState {
  return { ...IDLE, status: 'error', error, errorCode: code ?? null }
}
