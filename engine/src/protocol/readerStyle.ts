/** How a book is set and how its pages turn. The app always sends the whole record. */
export interface ReaderStyle {
  /** In em of the page. */
  fontSize: number
  /** A family, "system", or "book" for the book's own fonts. */
  fontName: string
  /** URLs of the font's files; a font without them must be installed. */
  fontPath: string | null
  fontPathItalic: string | null
  fontWeight: number
  fontColor: string
  backgroundColor: string
  selectionHighlight: string
  /** In pixels. */
  topMargin: number
  bottomMargin: number
  /** In percent of the page's width. */
  sideMargin: number
  pageTurnStyle: PageTurnStyle
  /** 0 lets the width decide. */
  maxColumnCount: number
  /** Width in pixels from which two columns fit. */
  columnThreshold: number
  /** A CSS writing mode, or "auto" for the book's. */
  writingMode: string
  /** A CSS alignment, or "auto" to let `justify` decide. */
  textAlign: string
  justify: boolean
  hyphenate: boolean
  /** In em; a negative value leaves the book's own. */
  textIndent: number
  /** In em. */
  letterSpacing: number
  /** Line height as a factor of the font size. */
  spacing: number
  /** In em, half of it on each side of a paragraph. */
  paragraphSpacing: number
  headingFontSize: number
  /** Leaves the type to the book's own style sheets. */
  useBookStyles: boolean
  customCSS: string
  customCSSEnabled: boolean
  codeHighlightTheme: string
  backgroundImage: string | null
  bgimgBlur: number
  bgimgOpacity: number
  bgimgFit: string
}

export type PageTurnStyle = 'slide' | 'scroll' | 'card' | 'noAnimation'

/** Changes to the text itself; fixed for the life of a page. */
export interface ReadingRules {
  convertChineseMode?: string
  bionicReadingMode?: boolean
}

/**
 * The query of the reader page, each value as JSON text. The book is an object URL of the app or
 * a path of its site; the two scroll positions count only in scrolled flow, the pixels before the
 * fraction of the chapter.
 */
export interface ReaderQuery {
  bookUrl: string
  initialCfi?: string | null
  initialFraction?: number | null
  initialScrollTop?: number | null
  /** Names the book's saved page counts; without it the book's own identifier does. */
  pageCountKey?: string
  style?: Partial<ReaderStyle>
  readingRules?: ReadingRules
  /** Only reads the book's metadata and cover, which `onMetadata` brings. */
  importing?: boolean
}
