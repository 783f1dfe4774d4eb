/*
 * Turns the reader's settings into the complete style that the engine takes. The layout kind first
 * decides the reading mode, the mode then decides margins and page turning, and theme and font key
 * are looked up in their tables. For an article, a fixed profile is laid over the result at the
 * end.
 */
import type { PageTurnStyle, ReaderStyle } from '../../../engine/src/protocol'
import { READER_PAGE_THEMES } from './pageThemes'
import { readerFontByKey } from './readerFonts'
import type { ReaderSettingValues, ReadingMode } from './readerSettings'

export type LayoutKind = 'book' | 'article'

/** Height of the classic bar's keys, which the page leaves free. */
const CLASSIC_KEY_HEIGHT_PX = 64

/** Without a status bar above it, a page's first line would touch the edge of the window. */
const MIN_TOP_MARGIN_PX = 24

export const PAGE_TURN_STYLES: Record<ReadingMode, PageTurnStyle> = {
  scrolled: 'scroll',
  paginated: 'slide',
  card: 'card',
  classic: 'noAnimation',
}

/** Articles are always set alike, whatever the user chose for books. */
const ARTICLE_STYLE_PROFILE = {
  fontSize: 18 / 16,
  spacing: 1.6,
  paragraphSpacing: 1,
  letterSpacing: 0,
  sideMargin: 20,
  textIndent: 0,
  textAlign: 'start',
  justify: false,
  hyphenate: false,
} satisfies Partial<ReaderStyle>

/**
 * Articles scroll even if the user reads books in pages.
 */
export function effectiveReadingMode(kind: LayoutKind, mode: ReadingMode): ReadingMode {
  return kind === 'article' ? 'scrolled' : mode
}

/**
 * `safeTop` and `safeBottom` are the insets of the window in pixels. In classic mode, insets of 30
 * and 20 give margins of 30 and 64 + 20 = 84; without a top inset the top margin is 24. Scrolled
 * pages have no top margin.
 */
export function readerStyleFromSettings(
  settings: ReaderSettingValues,
  safeTop: number,
  safeBottom: number,
  kind: LayoutKind = 'book',
): ReaderStyle {
  const colors = READER_PAGE_THEMES[settings.theme]
  const mode = effectiveReadingMode(kind, settings.readingMode)
  // The order matters: the article profile comes last to override size, spacing and alignment. It
  // names neither font nor colours, so those still follow the settings. For a book the spread of
  // `false` adds nothing.
  return {
    fontSize: settings.fontSize / 16,
    fontColor: colors.text,
    backgroundColor: colors.bg,
    selectionHighlight: colors.selectionHighlight,
    topMargin: mode === 'scrolled' ? 0 : Math.max(safeTop, MIN_TOP_MARGIN_PX),
    bottomMargin: mode === 'classic' ? CLASSIC_KEY_HEIGHT_PX + safeBottom : 48,
    sideMargin: settings.sideMargin,
    pageTurnStyle: PAGE_TURN_STYLES[mode],
    maxColumnCount: 0,
    columnThreshold: 720,
    writingMode: 'horizontal-tb',
    textAlign: 'justify',
    letterSpacing: settings.letterSpacing,
    spacing: settings.spacing,
    paragraphSpacing: settings.paragraphSpacing,
    textIndent: 2,
    fontWeight: 400,
    headingFontSize: 1,
    codeHighlightTheme: 'off',
    customCSS: '',
    customCSSEnabled: false,
    useBookStyles: false,
    justify: true,
    hyphenate: true,
    backgroundImage: null,
    bgimgBlur: 10,
    bgimgOpacity: 100,
    bgimgFit: 'cover',
    ...fontFieldsOf(settings.fontName),
    ...(kind === 'article' && ARTICLE_STYLE_PROFILE),
  }
}

function fontFieldsOf(key: string) {
  const { family, path, italicPath } = readerFontByKey(key)
  return { fontName: family, fontPath: path, fontPathItalic: italicPath }
}
