import type { MarkTheme, TierMask } from '../../protocol'
import type { TierEntry } from '../../wordwise'

/** What the page knows of vocabulary tiers. All words are in lower case. */
interface TierState {
  /** Tiers of words. The first tier that a word gets stays for the life of the page. */
  table: Map<string, TierEntry>
  /** Rises with every table that brings new words; every chapter is then checked for them. */
  version: number
  /** What shows of the words that have been wrapped. */
  gate: { mask: TierMask; simple: boolean }
  theme?: MarkTheme
  /** Off, no more words are wrapped. */
  active: boolean
  /** The app has a table on its way or sent, so new chapters wait for their colours. */
  expected: boolean
  /** Rises when colouring is switched off: answers to older questions no longer count. */
  generation: number
  /** Version of the table with which a chapter was coloured. */
  paintedVersion: WeakMap<Document, number>
  /** Words of a chapter that the table did not have. */
  unknownWords: WeakMap<Document, Set<string>>
  /** Words that the app has been asked about. */
  askedWords: Set<string>
  /** Questions that the app has not answered. */
  openQuestions: number
  /** Chapters with words whose tiers have come later, until those words are wrapped too. */
  patch: { waiting: Set<Document>; painting: Set<Document>; timer: number; frame: number }
  /** When the reader last moved. */
  movedAt: number
}

export const tiers: TierState = {
  table: new Map(),
  version: 0,
  gate: { mask: 0, simple: false },
  active: false,
  expected: false,
  generation: 0,
  paintedVersion: new WeakMap(),
  unknownWords: new WeakMap(),
  askedWords: new Set(),
  openQuestions: 0,
  patch: { waiting: new Set(), painting: new Set(), timer: 0, frame: 0 },
  movedAt: Number.NEGATIVE_INFINITY,
}

/** Whether new text gets colours. */
export function isColoring(): boolean {
  return tiers.active && tiers.table.size > 0
}
