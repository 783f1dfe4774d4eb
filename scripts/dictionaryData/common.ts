import { fileURLToPath } from 'node:url'

export const NO_RANK = 999_999

/** A path, since some of the packages don't export their data files. */
export function packageFile(path: string): string {
  return fileURLToPath(new URL(`../../node_modules/${path}`, import.meta.url))
}

/** Unlike a locale's order, this one is the same on every machine. */
export function compareText(a: string, b: string): number {
  return Number(a > b) - Number(a < b)
}

export function isSingleWord(headword: string): boolean {
  return !headword.includes(' ')
}
