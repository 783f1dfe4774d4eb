import type { ContextSnapshot } from '../shared/text/contextSnapshot'

/** Why the reader is at a new place; the app saves only what the reader did. */
export type NavigationOrigin = 'load' | 'restore' | 'navigation' | 'user'

/** A reading position. */
export interface ReaderLocation {
  /** Of the visible text. */
  cfi: string
  /** The place to open the book at next time; a page of another shape may begin before it. */
  returnCfi?: string
  /** Fraction of the whole book. */
  percentage: number
  /** Missing from the answer to `getCurrentLocation`. */
  sectionIndex?: number
  /** Both only in scrolled flow: the place within the chapter as a fraction and in pixels. */
  chapterFraction: number | null
  scrollTop: number | null
  chapterTitle: string
  /** Of the contents entry, when there is one. */
  chapterHref?: string
  chapterCurrentPage: number
  chapterTotalPages: number
  bookCurrentPage: number
  bookTotalPages: number
  /** Only in `onRelocated`, and not in fixed layout. */
  writingMode?: string
  origin: NavigationOrigin
}

export interface TocEntry {
  label: string
  href: string
  /** Position in the whole table, depth first. */
  id?: number
  /** 1 for the top level. */
  level: number
  /** Fraction of the book at which the entry begins, null while unknown, and the page estimated from it. */
  startPercentage: number | null
  startPage: number
  subitems?: TocEntry[]
}

/** A box as fractions of the frame's window. */
export interface SelectionPosition {
  left: number
  top: number
  right: number
  bottom: number
  /** Middle of the column that holds the box, on a page of two. */
  columnCenter?: number
  /** Centres of the two selection handles, where there are any. */
  startAnchor?: ScreenPoint
  endAnchor?: ScreenPoint
}

export interface ScreenPoint {
  x: number
  y: number
}

/** The visible part of a sentence, as high as its lines and as wide as the text column. */
export interface SentenceViewportRect {
  left: number
  top: number
  right: number
  bottom: number
  /** In pixels; the gap is the half leading by which the box is larger than its letters. */
  lineHeight: number
  gap: number
  /** Edges of the lines around the sentence, ascending: a panel that ends there cuts no line. */
  lineBounds?: number[]
}

/** What the reader has tapped or selected. Its snapshot fields are all there or all missing. */
export interface ReaderSelection extends Partial<ContextSnapshot> {
  /** Section index. */
  index: number
  lang: string
  cfi: string
  pos: SelectionPosition
  sentenceRect: SentenceViewportRect | null
  /** As it stands in the book: "whale’s", with the typographic apostrophe and the ending. */
  text: string
  /** The sentence around the selection. */
  contextText: string
  source: SelectionSource
  /** False on pages of a fixed size, which show no highlights. */
  canHighlight: boolean
  /** Made in an open footnote. */
  footnote: boolean
}

export type SelectionSource = 'tap' | 'drag'

export type HighlightColor = 'blue' | 'amber' | 'green' | 'rose'

/** A tapped highlight, and the word under the tap when there is one. */
export interface AnnotationClickData {
  cfi: string
  color: HighlightColor
  pos: SelectionPosition
  word?: string
  wordPos?: SelectionPosition
  /** The highlighted text. */
  contextText?: string
  sentenceRect?: SentenceViewportRect
}

export interface HighlightItem {
  cfi: string
  /** A colour that is not known shows as blue. */
  color?: HighlightColor | (string & {})
}

export interface BookmarkItem {
  cfi: string
}

/** The sentence being read aloud. */
export interface TtsSentenceInfo {
  /** Empty when there is none, as at the end of the book. */
  text: string
  cfi: string | null
  sectionIndex: number
  /** Position within the section, −1 when it is not known. */
  sentenceIndex: number
}

export type TtsSentence = Pick<TtsSentenceInfo, 'text' | 'cfi'>

/** A word saved from this book. All words in these tables are in lower case, with either apostrophe. */
export interface WordMarkEntry {
  word: string
  /** How often it was looked up in this book. */
  count?: number
  /** Where it was saved. */
  cfis?: string[]
}

export interface TierWordEntry {
  word: string
  /** Vocabulary tier, 0 to 7. */
  tier: number
  /** Only in tier 7: 0 for its more frequent words, 2 for the rarest. */
  segment?: number
  /** Belongs to the simple layer. */
  faded?: boolean
}

export interface GlossEntry {
  word: string
  /** Empty when the word has no gloss. */
  gloss?: string
  /** The dictionary could not answer this time; the word may be asked for again. */
  retry?: boolean
}

/** Bit n stands for tier n, from 1 to 7. */
export type TierMask = number

/** Page colours that the marks of words follow; the dark one is the default. */
export type MarkTheme = 'light' | 'dark' | 'sepia'
