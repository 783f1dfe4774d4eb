/**
 * Describes the fonts a reader can choose and finds one by its stored key. Fonts shipped with the
 * app get their file paths from the family name, so a family and its files have to be named alike.
 */
interface ReaderFont {
  key: ReaderFontKey
  label: string
  /** "book" keeps the book's own fonts. */
  family: string
  path: string | null
  /**
   * Null where there is no italic file of its own.
   */
  italicPath: string | null
  serif: boolean
}

type ReaderFontKey =
  'book' | 'inter' | 'literata' | 'lora' | 'garamond' | 'sourceserif' | 'atkinson' | 'lexend'

const INTER = shipped('inter', 'Inter', 'Inter', false)

/** In the order of the font picker. */
export const READER_FONTS: readonly ReaderFont[] = [
  { key: 'book', label: 'Original', family: 'book', path: null, italicPath: null, serif: true },
  INTER,
  shipped('literata', 'Literata', 'Literata', true),
  shipped('lora', 'Lora', 'Lora', true),
  shipped('garamond', 'EB Garamond', 'EB Garamond', true),
  shipped('sourceserif', 'Source Serif 4', 'Source Serif 4', true),
  shipped('atkinson', 'Atkinson', 'Atkinson Hyperlegible Next', false),
  { ...shipped('lexend', 'Lexend', 'Lexend', false), italicPath: null },
]

/** Former versions stored "serif". */
export const READER_FONT_KEYS: readonly string[] = [...READER_FONTS.map(({ key }) => key), 'serif']

/**
 * A key that is not in the list gives Inter, so a stored setting can't leave the page without a
 * font.
 */
export function readerFontByKey(key: string): ReaderFont {
  const wanted = key === 'serif' ? 'sourceserif' : key
  return READER_FONTS.find((font) => font.key === wanted) ?? INTER
}

/**
 * "Source Serif 4" loses its spaces and gives `/fonts/SourceSerif4-Regular.woff2`.
 */
function shipped(key: ReaderFontKey, label: string, family: string, serif: boolean): ReaderFont {
  const file = `/fonts/${family.replaceAll(' ', '')}`
  const paths = { path: `${file}-Regular.woff2`, italicPath: `${file}-Italic.woff2` }
  return { key, label, family, ...paths, serif }
}
