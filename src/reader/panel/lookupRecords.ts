import type { GrammarPanelProps } from '../../ai/grammar/GrammarPanel'
import type { AiWordAnalysis } from '../../ai/parse/useAiWordAnalysis'
import type { StagedWord } from '../../db/database'
import type { DictEntry } from '../../dictionary/dictionaryClient'
import type { SenseCandidateGroup } from '../../dictionary/glossLines'
import type { MdictInfo } from '../../dictionary/mdict/mdictProtocol'
import type { SelectionBox } from './handleHoles'
import type { PlacementRule, SentenceBox } from './panelPlacement'

/** What the panel must leave in view. */
export interface LookupPlace {
  frame: HTMLIFrameElement | null
  sentenceRect?: SentenceBox | null
  pos?: SelectionBox | null
  rule: PlacementRule
}

/** The selection, what the dictionary has on it, and what the user has made of it. */
export interface LookupWord {
  /** The headword, or the selected text when the dictionary has none. */
  word: string
  /** The selected form of the word. */
  inflection: string
  /** The sentence that it was selected in. */
  sentence: string
  /** The selection has several words: no dictionary, only the translation. */
  isPhrase: boolean
  loading: boolean
  /** Given when the dictionary could not answer. */
  retry?: () => void
  entry: DictEntry | null
  posGroups: readonly SenseCandidateGroup[]
  phonetic: string
  mdictInfo: MdictInfo | null
  examples: LookupExamples
  /** Null while no card can be made. */
  card: QuickCardControl | null
}

/** The user's earlier sentences with the word, newest first. */
export interface LookupExamples {
  records: readonly StagedWord[]
  /** Only the open book's sentences lead to their place. */
  bookId: number
  onJump: (record: StagedWord) => void
}

/** The star that makes a card of the word. */
export interface QuickCardControl {
  pending: boolean
  cardified: boolean
  onTrigger: () => void
  /** Given for as long as the last card can be taken back. */
  undo: QuickCardUndo | null
}

export interface QuickCardUndo {
  remainingMs: number
  totalMs: number
  onUndo: () => void
}

/** What is found out about the selection in its sentence. */
export interface LookupAnalysis {
  ai: LookupAi
  /** Phrases that contain the word, or that stand in a selection of several words. */
  phrases: readonly PhraseItem[]
  /** Null when the user has hidden it. */
  grammar: Omit<GrammarPanelProps, 'hideSourceSentence' | 'panelEntered'> | null
}

export interface LookupAi extends AiWordAnalysis {
  /** The user wants the AI in the panel, and there is one. */
  shown: boolean
  /** It is asked without a tap. */
  asksByItself: boolean
  /** An automatic request is expected, though it may not have started. */
  autoPending: boolean
}

/** A phrase with its text, its Chinese gloss and its kind. */
export interface PhraseItem {
  entry: { w: string; t?: string; ty?: string }
}
