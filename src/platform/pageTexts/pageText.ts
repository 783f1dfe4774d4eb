/** Texts by which the server replaces built-in ones; every part may be missing or odd. */
export interface PageTextConfig {
  version: number
  /** Page name, then key, to a text or to a map of texts. */
  pages?: Record<string, Record<string, unknown> | undefined>
}

type PlaceholderValues = Record<string, string | number>

/** Names that texts may use as "{name}"; no screen offers any yet. */
const PLACEHOLDER_ALLOW_LIST: ReadonlySet<string> = new Set()
const PLACEHOLDERS = /\{([A-Za-z]+)\}/g

/** A screen's text: the server's where that can be shown, else the built-in one. */
export function pageText(
  config: PageTextConfig | null,
  page: string,
  key: string,
  defaultText: string,
  values: PlaceholderValues = {},
): string {
  const replacement = replacementOf(config, page, key, defaultText)
  return (
    (replacement === null ? null : fillPlaceholders(replacement, values)) ??
    fillPlaceholders(defaultText, values) ??
    defaultText
  )
}

/** For a text that gives way to something more telling unless the server really replaced it. */
export function pageTextOverride<Fallback>(
  config: PageTextConfig | null,
  page: string,
  key: string,
  defaultText: string,
  fallbackValue: Fallback,
  values: PlaceholderValues = {},
): string | Fallback {
  const replacement = replacementOf(config, page, key, defaultText)
  return (replacement === null ? null : fillPlaceholders(replacement, values)) ?? fallbackValue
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

/** Null when the text asks for a value that is not allowed or not given. */
function fillPlaceholders(text: string, values: PlaceholderValues): string | null {
  const names = [...text.matchAll(PLACEHOLDERS)].map(([, name]) => name!)
  const known = names.every(
    (name) => PLACEHOLDER_ALLOW_LIST.has(name) && Object.hasOwn(values, name),
  )
  return known ? text.replace(PLACEHOLDERS, (_, name: string) => String(values[name])) : null
}

function replacementOf(
  config: PageTextConfig | null,
  page: string,
  key: string,
  defaultText: string,
): string | null {
  const text = config?.pages?.[page]?.[key]
  return typeof text === 'string' && text !== defaultText ? text : null
}
