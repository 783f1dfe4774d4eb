/** Texts by which the server replaces built-in ones; every part may be missing or odd. */
export interface PageTextConfig {
  version: number
  /** Page name, then key, to a text or to a map of texts. */
  pages?: Record<string, Record<string, unknown> | undefined>
}

/** Stands for a value in a server's text. No screen offers one, so such a text can't be shown. */
const PLACEHOLDER = /\{[A-Za-z]+\}/

/** A screen's text: the server's where that can be shown, else the built-in one. */
export function pageText(
  config: PageTextConfig | null,
  page: string,
  key: string,
  defaultText: string,
): string {
  return pageTextOverride(config, page, key, defaultText, defaultText)
}

/** For a text that gives way to something more telling unless the server really replaced it. */
export function pageTextOverride<Fallback>(
  config: PageTextConfig | null,
  page: string,
  key: string,
  defaultText: string,
  fallbackValue: Fallback,
): string | Fallback {
  const text = config?.pages?.[page]?.[key]
  const isReplaced = typeof text === 'string' && text !== defaultText && !PLACEHOLDER.test(text)
  return isReplaced ? text : fallbackValue
}

/** One text of a map of texts. */
export function pageTextMapEntry(
  config: PageTextConfig | null,
  page: string,
  key: string,
  subKey: string,
  fallback: string,
): string {
  const texts = config?.pages?.[page]?.[key]
  if (typeof texts !== 'object' || texts === null || !Object.hasOwn(texts, subKey)) return fallback
  const text = (texts as Record<string, unknown>)[subKey]
  return typeof text === 'string' ? text : fallback
}
