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
  const isRecord = typeof value === 'object' && value !== null && !Array.isArray(value)
  return isRecord ? (value as Record<string, unknown>) : undefined
}
