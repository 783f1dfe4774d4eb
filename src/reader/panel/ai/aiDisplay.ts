import type { LookupAi } from '../lookupRecords'

/** What the state of the AI analysis means for the screen. */
export interface AiDisplay {
  /** Takes the place of the dictionary's first sense; empty when there is none. */
  meaning: string
  /** A meaning is on its way by itself. */
  meaningPending: boolean
  streaming: boolean
  wordSense: string
  translation: string
}

const SHORTEST_STREAMED_MEANING = 2

export function deriveAiDisplay(ai: LookupAi, firstSenseText: string | undefined): AiDisplay {
  const { shown, asksByItself, loading, result, partial } = ai
  const awaitsMeaning = asksByItself && !result

  let meaning = ''
  if (shown && result && result.meaning !== firstSenseText) {
    meaning = result.meaning
  } else if (awaitsMeaning && partial) {
    const isReadable = partial.briefReady || partial.meaning.length >= SHORTEST_STREAMED_MEANING
    if (isReadable) meaning = partial.meaning
  }

  // Nothing comes for a signed-out user, however automatic the request was.
  const hasFailed = ai.error || ai.signInRequired
  return {
    meaning,
    meaningPending: awaitsMeaning && !hasFailed && (ai.autoPending || loading || partial !== null),
    streaming: !result && partial !== null,
    wordSense: result?.wordSense || partial?.wordSense || '',
    translation: result?.sentenceTranslation || partial?.sentenceTranslation || '',
  }
}
