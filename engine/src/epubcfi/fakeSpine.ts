import type { CfiLevel } from './model'

/** The section step for books without a package document, written as if they had one. */
export const fake = {
  fromIndex: (index: number): string => `epubcfi(/6/${(index + 1) * 2})`,

  /** The section that a level names; callers take whole numbers inside their book only. */
  toIndex(level: CfiLevel | undefined): number {
    if (!level) return Number.NaN
    const step = level.at(-1)
    if (!step) throw new Error('CFI names no section')
    return step.index / 2 - 1
  },
}
