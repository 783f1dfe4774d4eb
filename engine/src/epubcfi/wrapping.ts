/** Matches a whole text that is a wrapped CFI. */
export const isCFI = /^epubcfi\((.*)\)$/

export function wrap(text: string): string {
  return isCFI.test(text) ? text : `epubcfi(${text})`
}

export function unwrap(text: string): string {
  return isCFI.exec(text)?.[1] ?? text
}

/** Joins CFIs level by level: a section's own CFI first, then the place inside its document. */
export function joinIndir(...cfis: string[]): string {
  return wrap(cfis.map(unwrap).join('!'))
}
