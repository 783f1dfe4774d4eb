export const READER_THEMES = ['light', 'dark', 'sepia'] as const
export type ReaderTheme = (typeof READER_THEMES)[number]

interface PageTheme {
  bg: string
  text: string
  selectionHighlight: string
}

/**
 * The colours of the book's page. The controls around it take theirs from `ui/styles/readerPapers.css`.
 * The backgrounds must differ: the page reports only its background when it has applied a theme.
 */
export const READER_PAGE_THEMES: Record<ReaderTheme, PageTheme> = {
  light: { bg: '#ffffff', text: '#000000', selectionHighlight: 'rgba(255, 193, 7, 0.35)' },
  dark: { bg: '#1a1a1a', text: '#d4d4d4', selectionHighlight: 'rgba(212, 167, 44, 0.45)' },
  sepia: { bg: '#f4ecd8', text: '#5b4636', selectionHighlight: 'rgba(196, 145, 50, 0.40)' },
}

export function themeOfBackground(color: string): ReaderTheme | undefined {
  return READER_THEMES.find((theme) => READER_PAGE_THEMES[theme].bg === color)
}
