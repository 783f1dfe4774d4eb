import { useCallback, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import type { ContextSnapshot } from '../../utils/markup/contextSnapshot'
import { useStore } from '../../utils/useStore'
import { isAiEnabled, normalizeAiSections } from '../aiService'
import { isMultiWord } from './selectionKind'
import { createWordAnalysis, type WordAnalysisState, type WordLookup } from './wordAnalysis'

interface AiWordAnalysisInput {
  lemma: string
  inflection: string | null
  sentence: string
  snapshot: ContextSnapshot | null
  /** Asks by itself, once for each lookup. */
  autoRequest?: boolean
  legs?: readonly string[]
  /** The dictionary's senses; the first stands in when the AI gives no meaning. */
  candidates?: readonly { meaning: string }[]
}

export interface AiWordAnalysis extends WordAnalysisState {
  configured: boolean
  canRequest: boolean
  request: () => void
  /** Asks again for everything; the former answer stays until a new one has come. */
  retry: () => void
  reset: () => void
}

/** The AI's explanation of a looked-up word, phrase or sentence. */
export function useAiWordAnalysis(input: AiWordAnalysisInput): AiWordAnalysis {
  const [analysis] = useState(createWordAnalysis)
  const state = useStore(analysis.state)
  const lookup = describeLookup(input)
  const { lemma, sentence, legs } = lookup.request
  const configured = isAiEnabled()
  const canRequest = configured && lemma !== '' && sentence !== '' && legs.length > 0

  const lastAutoKey = useRef<string | null>(null)
  const request = () => {
    if (canRequest) analysis.request(lookup, 'tap')
  }
  const retry = () => {
    if (canRequest) analysis.request(lookup, 'renewal')
  }
  const reset = useCallback(() => {
    lastAutoKey.current = null
    analysis.reset()
  }, [analysis])

  // Layout effects, so that a new word is never painted with the former word's answer.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another word or sentence ends the lookup
  useLayoutEffect(() => reset, [reset, lemma, sentence])

  const autoKey = input.autoRequest && canRequest ? JSON.stringify(lookup.cacheKey) : null
  const requestOnce = useEffectEvent(() => {
    if (autoKey === null || autoKey === lastAutoKey.current) return
    lastAutoKey.current = autoKey
    analysis.request(lookup)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same phrase in another sentence has the same key, but was reset
  useLayoutEffect(() => requestOnce(), [autoKey, lemma, sentence])

  return { ...state, configured, canRequest, request, retry, reset }
}

function describeLookup(input: AiWordAnalysisInput): WordLookup {
  const { lemma, inflection, snapshot } = input
  const legs = normalizeAiSections(input.legs)
  const isPhrase = isMultiWord(lemma)
  const sentence = input.sentence.trim() || (isPhrase ? lemma.trim() : '')
  return {
    request: {
      lemma,
      inflection: inflection || null,
      sentence,
      snapshot,
      legs,
      ...(isPhrase && { mode: 'phrase', selection: lemma }),
    },
    cacheKey: {
      word: isPhrase ? `phrase:${lemma}` : lemma,
      sentence: isPhrase ? `sel:${lemma.trim()}` : sentence,
      legsKey: legs.join('|'),
    },
    fallbackMeaning: input.candidates?.[0]?.meaning ?? '',
  }
}
