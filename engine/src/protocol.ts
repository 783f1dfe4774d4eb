/**
 * What the app and the reader page say to each other. They share nothing but window messages of the
 * form { type, data }, with plain data only: one live object in it and the whole message is lost.
 */
import type {
  AnnotationClickData,
  BookmarkItem,
  GlossEntry,
  HighlightItem,
  MarkTheme,
  ReaderLocation,
  ReaderSelection,
  ScreenPoint,
  TierMask,
  TierWordEntry,
  TocEntry,
  TtsSentence,
  TtsSentenceInfo,
  WordMarkEntry,
} from './protocol/payloads'
import type { PageTurnStyle, ReaderStyle } from './protocol/readerStyle'

export type * from './protocol/payloads'
export type * from './protocol/readerStyle'

/**
 * The fragment of a page that is started before the user has chosen a book. It opens the one that
 * its next fragment names.
 */
export const AWAITING_BOOK = '#awaiting-book'

/** Payloads of the commands that the app sends to the page. */
export interface Commands {
  prevPage: undefined
  nextPage: undefined
  goToCfi: string
  goToHref: string
  /** Answered by `onCurrentLocation` once there is a location. */
  getCurrentLocation: undefined
  /** Closes an open footnote. */
  closeNote: undefined
  /** The fields that are there replace the current ones. */
  changeStyle: Partial<ReaderStyle>
  /** Ignored: the page shows its text by itself. */
  showContent: undefined

  /** Replaces all marks of staged words; a bare list stands for its `words`. */
  markWords: { words: WordMarkEntry[]; theme?: MarkTheme } | WordMarkEntry[]
  clearWordMarks: undefined
  /** Adds words to the table of tiers and colours them. */
  markTierColors:
    | { words: TierWordEntry[]; theme?: MarkTheme; mask?: TierMask; simple?: boolean }
    | TierWordEntry[]
  /** Chooses what is shown of the words that are coloured already. */
  setTierGate: { mask?: TierMask; simple?: boolean; theme?: MarkTheme }
  clearTierColors: undefined
  setTierTheme: MarkTheme
  /** Answers `tierUnknownTokens`. */
  tierVariants: { gen: number; words: TierWordEntry[] }
  /** A table of tiers is on its way, and new chapters wait for it. */
  tierIntent: boolean
  /** Answers `glossRequest`. */
  wordGlosses: { gen: number; words: GlossEntry[] }
  setWordwise: { on: boolean; densityMask: TierMask; theme?: MarkTheme }

  clearSelection: undefined
  /** Leaves the selection that the page draws itself. */
  clearNativeSelection: undefined
  /** While the app's lookup card is up, every tap only dismisses it. */
  setCardVisible: boolean
  /** With true, a tapped word is underlined at once, until `hideLookupHighlight`. */
  setTapLookup: boolean
  showLookupHighlight: { cfi: string; color?: string }
  hideLookupHighlight: undefined
  loadHighlights: HighlightItem[]
  addHighlight: HighlightItem
  updateHighlightColor: HighlightItem
  removeHighlight: { cfi: string }
  loadBookmarks: BookmarkItem[]
  addBookmark: BookmarkItem
  removeBookmark: BookmarkItem

  /** Answered by `onSectionText`. */
  getSectionText: undefined
  /** Most read-aloud commands are answered by `onTtsSentence`, without a `reqId` with the id 0. */
  ttsGetSentence: { reqId: number }
  ttsCurrentDetail: { reqId: number }
  ttsSentenceList: { reqId: number }
  /** Reads the next sentence without moving on to it; answered by `onTtsPrepare`. */
  ttsPrepareNext: { reqId: number }
  ttsNextSentence: undefined
  ttsPrevSentence: undefined
  ttsNextSection: undefined
  ttsPrevSection: undefined
  ttsGoToSection: { sectionIndex: number }
  ttsFromCfi: { cfi: string }
  ttsHighlightByCfi: { cfi: string }
  /** Begins at the top of the visible page. */
  ttsHere: undefined
  ttsStop: undefined
}

/** Payloads of the events that the page sends to the app. */
export interface Events {
  /** The page listens; the book may still be opening. */
  readerReady: undefined
  onError: { message?: string }
  /** The book is open and at its place. */
  onLoadEnd: undefined
  onSetToc: TocEntry[]
  onCurrentLocation: ReaderLocation
  onRelocated: ReaderLocation
  /** A restored scroll position has settled. */
  onLocationReady: undefined
  /** Sent two frames after a change of style has reached the page. */
  onStyleApplied: { backgroundColor: string; pageTurnStyle: PageTurnStyle | null }

  /** A word that is being looked up; `onSelectionEnd` follows once its surroundings are measured. */
  onWordTap: { text: string }
  onSelectionEnd: ReaderSelection
  onSelectionCleared: undefined
  /** Where the words now stand that the last report was about; null when they are out of sight. */
  onSelectionMoved: Pick<ReaderSelection, 'pos' | 'sentenceRect'> | null
  onAnnotationClick: AnnotationClickData
  /** A tap on no word, as fractions of the frame's window. */
  onClick: ScreenPoint
  /** The button at the end of an article. */
  articleEndJudge: undefined

  onSectionText: { text: string; href: string }
  /** A page that the reader has rested on. */
  onVisibleText: {
    text: string
    href: string
    sectionIndex: number
    startCfi: string
    unitKey: string
  }

  onTtsSentence: TtsSentenceInfo & { reqId: number }
  onTtsSentenceList: { reqId: number; sectionIndex: number; sentences: TtsSentence[] }
  onTtsPrepare: { reqId: number; text: string }

  /** Words of the text that the table of tiers lacks; `gen` comes back with the answer. */
  tierUnknownTokens: { gen: number; tokens: string[] }
  glossRequest: { gen: number; words: string[] }
}

/** Events for other hosts of the page; the app listens to none of these. */
export interface ExtraEvents {
  onMetadata: Record<string, unknown> & { cover: string | null }
  renderAnnotations: undefined
  onPushState: { canGoBack: boolean; canGoForward: boolean }
  /** The picture as a data URL. */
  onImageClick: string
  onExternalLink: string
  onFootnoteClose: undefined
  onPullUp: undefined
  /** `process` tells how far a search has come; anything else is what it has found. */
  onSearch: object
  translateText: string
}

export type CommandMessage = Messages<Commands>
export type IframeMessage = Messages<Events>

type Messages<Payloads> = {
  [Type in keyof Payloads]: undefined extends Payloads[Type]
    ? { type: Type; data?: undefined }
    : { type: Type; data: Payloads[Type] }
}[keyof Payloads]

type UpperSnake<Name extends string> = Name extends `${infer Letter}${infer Rest}`
  ? `${Letter extends Lowercase<Letter> ? '' : '_'}${Uppercase<Letter>}${UpperSnake<Rest>}`
  : ''

/** Holds every name exactly once, or the table below does not compile. */
type MessageTable = {
  readonly [Name in keyof Commands | keyof Events as UpperSnake<Name>]: Name
}

export const MSG: MessageTable = {
  ADD_BOOKMARK: 'addBookmark',
  ADD_HIGHLIGHT: 'addHighlight',
  ARTICLE_END_JUDGE: 'articleEndJudge',
  CHANGE_STYLE: 'changeStyle',
  CLEAR_NATIVE_SELECTION: 'clearNativeSelection',
  CLEAR_SELECTION: 'clearSelection',
  CLEAR_TIER_COLORS: 'clearTierColors',
  CLEAR_WORD_MARKS: 'clearWordMarks',
  CLOSE_NOTE: 'closeNote',
  GET_CURRENT_LOCATION: 'getCurrentLocation',
  GET_SECTION_TEXT: 'getSectionText',
  GLOSS_REQUEST: 'glossRequest',
  GO_TO_CFI: 'goToCfi',
  GO_TO_HREF: 'goToHref',
  HIDE_LOOKUP_HIGHLIGHT: 'hideLookupHighlight',
  LOAD_BOOKMARKS: 'loadBookmarks',
  LOAD_HIGHLIGHTS: 'loadHighlights',
  MARK_TIER_COLORS: 'markTierColors',
  MARK_WORDS: 'markWords',
  NEXT_PAGE: 'nextPage',
  ON_ANNOTATION_CLICK: 'onAnnotationClick',
  ON_CLICK: 'onClick',
  ON_CURRENT_LOCATION: 'onCurrentLocation',
  ON_ERROR: 'onError',
  ON_LOAD_END: 'onLoadEnd',
  ON_LOCATION_READY: 'onLocationReady',
  ON_RELOCATED: 'onRelocated',
  ON_SECTION_TEXT: 'onSectionText',
  ON_SELECTION_CLEARED: 'onSelectionCleared',
  ON_SELECTION_END: 'onSelectionEnd',
  ON_SELECTION_MOVED: 'onSelectionMoved',
  ON_SET_TOC: 'onSetToc',
  ON_STYLE_APPLIED: 'onStyleApplied',
  ON_TTS_PREPARE: 'onTtsPrepare',
  ON_TTS_SENTENCE: 'onTtsSentence',
  ON_TTS_SENTENCE_LIST: 'onTtsSentenceList',
  ON_VISIBLE_TEXT: 'onVisibleText',
  ON_WORD_TAP: 'onWordTap',
  PREV_PAGE: 'prevPage',
  READER_READY: 'readerReady',
  REMOVE_BOOKMARK: 'removeBookmark',
  REMOVE_HIGHLIGHT: 'removeHighlight',
  SET_CARD_VISIBLE: 'setCardVisible',
  SET_TAP_LOOKUP: 'setTapLookup',
  SET_TIER_GATE: 'setTierGate',
  SET_TIER_THEME: 'setTierTheme',
  SET_WORDWISE: 'setWordwise',
  SHOW_CONTENT: 'showContent',
  SHOW_LOOKUP_HIGHLIGHT: 'showLookupHighlight',
  TIER_INTENT: 'tierIntent',
  TIER_UNKNOWN_TOKENS: 'tierUnknownTokens',
  TIER_VARIANTS: 'tierVariants',
  TTS_CURRENT_DETAIL: 'ttsCurrentDetail',
  TTS_FROM_CFI: 'ttsFromCfi',
  TTS_GET_SENTENCE: 'ttsGetSentence',
  TTS_GO_TO_SECTION: 'ttsGoToSection',
  TTS_HERE: 'ttsHere',
  TTS_HIGHLIGHT_BY_CFI: 'ttsHighlightByCfi',
  TTS_NEXT_SECTION: 'ttsNextSection',
  TTS_NEXT_SENTENCE: 'ttsNextSentence',
  TTS_PREPARE_NEXT: 'ttsPrepareNext',
  TTS_PREV_SECTION: 'ttsPrevSection',
  TTS_PREV_SENTENCE: 'ttsPrevSentence',
  TTS_SENTENCE_LIST: 'ttsSentenceList',
  TTS_STOP: 'ttsStop',
  UPDATE_HIGHLIGHT_COLOR: 'updateHighlightColor',
  WORD_GLOSSES: 'wordGlosses',
}
