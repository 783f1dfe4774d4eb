/** One step down: from a node to one of its child slots. */
export interface CfiStep {
  /** Even slots are elements, odd slots the text between them; NaN when no digits were written. */
  index: number
  id?: string
  /** Place in the slot's text, in UTF-16 code units. */
  offset?: number
  temporal?: number
  spatial?: number[]
  text?: string[]
  side?: string
}

/** The way from one document's root element to a node in it. */
export type CfiLevel = CfiStep[]

/** Levels from the outermost document inwards, written with "!" between them. */
export type CfiPath = CfiLevel[]

export interface CfiRange {
  parent: CfiPath
  start: CfiPath
  /** Absent when the text held one comma only. */
  end?: CfiPath
}

export type ParsedCfi = CfiPath | CfiRange

export function isCfiRange(cfi: ParsedCfi): cfi is CfiRange {
  return 'start' in cfi
}
