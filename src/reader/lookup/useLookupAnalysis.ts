import { useEffect, useEffectEvent, useState } from 'react'
import { isAiEnabled, isGateErrorCode } from '../../ai/aiService'
import { splitSentences } from '../../ai/grammar/splitSentences'
import { useGrammarAnalysis } from '../../ai/grammar/useGrammarAnalysis'
import { isMultiWord, isSentenceLike } from '../../ai/parse/selectionKind'
import { useAiWordAnalysis } from '../../ai/parse/useAiWordAnalysis'
import { useAuth } from '../../platform/account/AuthProvider'
import { getSession } from '../../platform/account/session'
import { aiLegsForSelection, type LookupPanelConfig } from '../panel/config/lookupPanelConfig'
import type { LookupAnalysis } from '../panel/lookupRecords'
import type { ShownEntry } from './shownEntry'
import type { SelectedText } from './useSelection'
import { useSelectionPhrases } from './useSelectionPhrases'

interface AnalysisOptions {
  selected: SelectedText
  nonce: number
  config: LookupPanelConfig
  candidates: ShownEntry['candidates']
  /** The AI waits for the dictionary, whose senses it is given. */
  isDictionaryLoading: boolean
}

/** What the lookup panel shows beyond the dictionary entry: the AI's explanation, phrases and grammar. */
export function useLookupAnalysis(options: AnalysisOptions): LookupAnalysis {
  const { selected, nonce, config, candidates, isDictionaryLoading } = options
  const { text, contextText } = selected
  const isPhrase = isMultiWord(text)
  const showsAi = isAiEnabled() && config.aiVisible
  const asksByItself = showsAi && (config.autoAi || isPhrase)

  const ai = useAiWordAnalysis({
    lemma: text,
    inflection: text,
    sentence: contextText,
    snapshot: selected.snapshot ?? null,
    candidates,
    legs: aiLegsForSelection(config, isSentenceLike(text), isPhrase),
    autoRequest: asksByItself && !isDictionaryLoading,
  })
  const phrases = useSelectionPhrases({
    selection: text,
    sentence: contextText,
    nonce,
    enabled: showsAi,
  })
  const isUnanswered = !ai.result && !ai.error && !ai.signInRequired
  const autoPending =
    asksByItself && isUnanswered && (isDictionaryLoading || ai.loading || ai.canRequest)
  // Signed out, the service's answer is known, and a placeholder for it would only make the panel jump.
  const signInRequired = ai.signInRequired || (autoPending && !getSession())
  const grammar = useGrammar(selected, nonce)

  // The user may sign in from another tab, and must not be asked to do so afterwards.
  const isSignedIn = useAuth().status === 'authenticated'
  const repeatRefused = useEffectEvent(() => {
    if (ai.signInRequired) ai.request()
    if (isGateErrorCode(grammar.errorCode)) grammar.onRequest()
  })
  useEffect(() => {
    if (isSignedIn) repeatRefused()
  }, [isSignedIn])

  return {
    ai: { ...ai, signInRequired, shown: showsAi, asksByItself, autoPending },
    phrases,
    grammar: config.grammarVisible ? grammar : null,
  }
}

/** Of a selection with several sentences the user picks the one to analyse. */
function useGrammar({ text, contextText }: SelectedText, nonce: number) {
  const [chosen, setChosen] = useState({ nonce, index: 0 })
  const sentences = splitSentences(text)
  const count = sentences.length
  const index = chosen.nonce === nonce ? chosen.index : 0
  const sentence = count > 1 ? sentences[index]! : contextText
  const { request, retry, ...state } = useGrammarAnalysis({ sentence })
  const onSelect = (index: number) => setChosen({ nonce, index })
  return {
    ...state,
    sentence,
    sentenceOptions: count > 1 ? { count, index, onSelect } : null,
    onRequest: request,
    onRetry: retry,
  }
}
