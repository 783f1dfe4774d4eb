/**
 * Raises only the first UTF-16 unit; an empty word stays empty.
 */
export function capitalize(word: string): string {
  return word.charAt(0).toUpperCase() + word.slice(1)
}
