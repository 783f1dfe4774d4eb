export interface LanguageInfo {
  /** The canonical tag. */
  canonical?: string
  locale?: Intl.Locale
  isCJK?: boolean
  /** Where the platform knows it. */
  direction?: string
}

/** Text directions, as older and newer engines report them; the standard library knows neither yet. */
type LocaleText = { textInfo?: { direction?: string }; getTextInfo?(): { direction?: string } }

/** What the book's language means for its documents; nothing when the tag is not a language. */
export function languageInfo(language: string | string[] | null | undefined): LanguageInfo {
  if (!language) return {}
  try {
    const canonical = Intl.getCanonicalLocales(language)[0] ?? 'en'
    const locale = new Intl.Locale(canonical)
    const { direction } = readTextInfo(locale as LocaleText) ?? {}
    return { canonical, locale, isCJK: ['zh', 'ja', 'ko'].includes(locale.language), direction }
  } catch (error) {
    console.warn(error)
    return {}
  }
}

function readTextInfo(locale: LocaleText): { direction?: string } | undefined {
  return locale.getTextInfo?.() ?? locale.textInfo
}
