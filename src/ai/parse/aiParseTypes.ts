import type { ContextSnapshot } from '../../utils/markup/contextSnapshot'
import type { AiLeg } from '../aiService'

export interface AiParseRequest {
  /** The looked-up word, or the selected phrase. */
  lemma: string
  sentence: string
  /** The form as it stands in the text. */
  inflection: string | null
  selection?: string
  mode?: 'phrase'
  legs?: readonly AiLeg[]
  snapshot: ContextSnapshot | null
}

/** What the service says; parts that it left out are empty. */
export interface AiParseAnswer {
  pos: string
  meaning: string
  /** Why the word has that meaning in this sentence. */
  wordSense: string
  sentenceTranslation: string
}

/** A finished analysis, as it is shown and cached. */
export interface AiParseResult extends AiParseAnswer {
  posLabel: string
  confidence: number | null
  /** The answer broke off, so that its longer texts may end anywhere. */
  isCut?: boolean
}

/** The answer while it streams. */
export interface AiStreamPartial extends AiParseAnswer {
  /** Whether the meaning is final enough to show. */
  briefReady: boolean
}

/** The legs whose answer is one text. */
export type AiTextLeg = Exclude<AiLeg, 'word'>

export interface AiStreamCallbacks {
  onStart?: (legs: AiLeg[]) => void
  /** `text` is the part's whole value so far. */
  onWordDelta?: (part: 'pos' | 'meaning' | 'sense', text: string) => void
  /** `text` is to be appended. */
  onDelta?: (leg: AiTextLeg, text: string) => void
  onWordDone?: (pos: string, meaning: string, sense: string) => void
  onLegDone?: (leg: AiTextLeg, text: string) => void
  onLegError?: (leg: AiLeg, code: string, message: string) => void
}
