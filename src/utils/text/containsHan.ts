/**
 * One Han character anywhere is enough; an empty text has none.
 */
export function containsHan(text: string): boolean {
  return /\p{Script=Han}/u.test(text)
}
