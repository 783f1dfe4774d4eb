import type { LookupAiProps } from '../lookupPanelProps'

/** What the state of the AI analysis means for the screen. */
export interface AiDisplay {
  shown: boolean
  /** Takes the place of the dictionary's first sense; empty when there is none. */
  meaning: string
  /** A meaning is on its way by itself. */
  meaningPending: boolean
  regenerating: boolean
  streaming: boolean
  wordSense: string
  translation: string
}

const SHORTEST_STREAMED_MEANING = 2

export function deriveAiDisplay(ai: LookupAiProps, firstSenseText: string | undefined): AiDisplay {
  const { aiResult: result, aiStream: stream, panelConfig } = ai
  const shown = panelConfig?.aiVisible !== false && Boolean(ai.aiConfigured)
  const awaitsMeaning = shown && !ai.aiOnly && panelConfig?.autoAi !== false && !result

  let meaning = ''
  if (shown && result && !ai.hideMeaning && result.meaning !== firstSenseText) {
    meaning = result.meaning
  } else if (awaitsMeaning && stream) {
    const isReadable = stream.briefReady || stream.meaning.length >= SHORTEST_STREAMED_MEANING
    if (isReadable) meaning = stream.meaning
  }

  // Nothing comes for a signed-out user, however automatic the request was.
  const hasFailed = ai.aiError || ai.aiSignInRequired
  return {
    shown,
    meaning,
    meaningPending:
      awaitsMeaning && !hasFailed && Boolean(ai.aiAutoPending || ai.aiLoading || stream),
    regenerating: Boolean(ai.aiLoading && result),
    streaming: Boolean(!result && stream),
    wordSense: result?.wordSense || stream?.wordSense || '',
    translation: result?.sentenceTranslation || stream?.sentenceTranslation || '',
  }
}
