/** Invisible, except where a line breaks at it. It stays in the chapter, whose positions count it. */
export const SOFT_HYPHEN = '\u00ad'

/** The text as it is read, looked up and sent to the app. */
export function withoutSoftHyphens(text: string): string {
  return text.replaceAll(SOFT_HYPHEN, '')
}

/** The character at an index, or the first one beyond the soft hyphens that stand there. */
export function characterPastSoftHyphens(text: string, index: number, step: 1 | -1): string {
  let at = index
  while (text[at] === SOFT_HYPHEN) at += step
  return text.charAt(at)
}
