/** The place of a position's chapter in its book, counted from 0; null without a package step. */
export function cfiSpineIndex(cfi: string): number | null {
  const step = /^epubcfi\(\/6\/(\d+)/.exec(cfi)?.[1]
  return step === undefined ? null : Number(step) / 2 - 1
}
