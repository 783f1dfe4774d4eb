/** True when cutting a text at this offset would halve a character of two code units. */
export function isInsideCharacter(text: string, offset: number): boolean {
  return (text.codePointAt(offset - 1) ?? 0) > 0xffff
}
