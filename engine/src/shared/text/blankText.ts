/** True when there is nothing to see in a text; no-break and ideographic spaces are blank too. */
export function isBlank(text: string | null | undefined): boolean {
  return !/\S/.test(text ?? '')
}
