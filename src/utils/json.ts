/** The value that a stored text holds, undefined when there is none or the text is damaged. */
export function parseJson(text: string | null | undefined): unknown {
  if (!text) return undefined
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** As `parseJson`, for a text that should hold an object; lists and plain values don't count. */
export function parseJsonRecord(
  text: string | null | undefined,
): Record<string, unknown> | undefined {
  const value = parseJson(text)
  return isRecord(value) ? value : undefined
}

/** Whether a parsed value is an object; lists don't count. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** A parsed value that should be text; anything else counts as empty. */
export function textOrEmpty(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

/** As `textOrEmpty`, trimmed and cut to `maxLength`. */
export function clipTrimmed(value: unknown, maxLength: number): string {
  return textOrEmpty(value).trim().slice(0, maxLength)
}

/** The objects of a parsed list; anything else holds none. */
export function recordsIn(value: unknown): Record<string, unknown>[] {
  return Array.isArray(value) ? value.filter(isRecord) : []
}

export function isText(value: unknown): value is string {
  return typeof value === 'string'
}

export function numberOrZero(value: unknown): number {
  return Number.isFinite(value) ? (value as number) : 0
}
