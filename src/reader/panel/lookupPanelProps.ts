import type { GrammarPanelProps } from '../../ai/grammar/GrammarPanel'
import type { AiParseResult, AiStreamPartial } from '../../ai/parse/aiParseTypes'
import type { StagedWord } from '../../db/database'
import type { DictEntry } from '../../dictionary/dictionaryClient'
import type { PosGroup } from '../../dictionary/glossLines'
import type { MdictInfo } from '../../dictionary/mdict/mdictProtocol'
import type { LookupPanelConfig } from './config/lookupPanelConfig'
import type { SelectionBox } from './handleHoles'
import type { PlacementRule, SentenceBox } from './panelPlacement'

/** What the panel shows of a phrase: its text, its Chinese gloss and its kind. */
export interface PhraseItem {
  entry: { w: string; t?: string; ty?: string }
}

/** The star that makes a card of the word. */
export interface QuickCardControl {
  enabled: boolean
  pending: boolean
  cardified: boolean
  onTrigger: () => void
}

/** The time in which the last quick card can be taken back. */
export interface QuickCardUndo {
  active: boolean
  remainingMs: number
  totalMs: number
  onUndo: () => void
}

/** Where the panel stands, and how it comes and goes. */
export interface LookupFrameProps {
  open: boolean
  /** Grows with every new selection; a change closes the open chip. */
  selectionNonce?: number
  onClose?: () => void
  /** Called once the panel is off the screen. */
  onExited?: () => void
  sentenceRect?: SentenceBox | null
  pos?: SelectionBox | null
  placement?: PlacementRule
  iframeEl?: HTMLIFrameElement | null
  /** The colour that the panel's background is mixed from. */
  pageBg?: string
  /** The place in the book that is highlighted while the panel is open. */
  cfi?: string | null
  highlightColor?: string
  showLookupHighlight?: (cfi: string, color?: string) => void
  hideLookupHighlight?: () => void
  clearNativeSelection?: () => void
}

export interface LookupAiProps {
  aiConfigured?: boolean
  aiCanRequest?: boolean
  /** An automatic request is expected, though it may not have started. */
  aiAutoPending?: boolean
  aiLoading?: boolean
  aiError?: string | null
  /** Why an answer came with parts missing. */
  aiTextError?: string | null
  aiResult?: AiParseResult | null
  aiStream?: AiStreamPartial | null
  /** The service wants a signed-in user; the panel then offers the way there. */
  aiSignInRequired?: boolean
  onAiRequest?: () => void
  onAiRetry?: () => void
  /** The selection reads as a sentence, so it has no short meaning. */
  hideMeaning?: boolean
  /** The selection has several words: no dictionary, only the translation. */
  aiOnly?: boolean
  panelConfig?: LookupPanelConfig | null
}

export interface LookupContentProps extends LookupAiProps {
  /** The headword; in AI-only mode the selected text. */
  word?: string
  /** Shown in the head instead of `word`. */
  headwordOverride?: string
  hideSpeaker?: boolean
  entry?: DictEntry | null
  /** Used when the entry has no phonetic. */
  phoneticOverride?: string | null
  loading?: boolean
  notFound?: boolean
  isPhrase?: boolean
  posGroups?: readonly PosGroup[]
  /** The selected form of the word. */
  inflection?: string
  selectedSentence?: string
  /** The user's earlier sentences with this word, newest first. */
  historyRecords?: readonly StagedWord[]
  currentBookId?: number | null
  onJumpToExample?: (record: StagedWord) => void
  primaryCard?: QuickCardControl | null
  undo?: QuickCardUndo | null
  /** Phrases that contain the word. */
  phraseItems?: readonly PhraseItem[]
  /** Phrases that match a selection of several words. */
  selectionPhraseItems?: readonly PhraseItem[]
  grammar?: Omit<GrammarPanelProps, 'hideSourceSentence' | 'panelEntered'> | null
  mdictInfo?: MdictInfo | null
}

export type LookupPanelProps = LookupFrameProps & LookupContentProps
