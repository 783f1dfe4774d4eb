import type { CardGestureCache, CardGestureLayer } from '../card-gesture-layer'
import type { Anchor, EngineSection } from '../shared/book'
import { LatestRequest } from '../shared/latestRequest'
import type { RelocateReason, TouchState } from '../shared/renderer'
import type { ChapterView } from './chapter/chapterView'
import type { Writing } from './chapter/direction'
import type { ShadowParts } from './shadow'

/**
 * Everything the paginator knows, in one record that all files of this folder work on. What can be
 * read from the layout (positions, sizes, page numbers) is never kept: see `flow.ts`.
 */
export interface PaginatorState {
  /** The custom element: carries the attributes and sends the events. */
  readonly host: HTMLElement
  readonly parts: ShadowParts
  readonly afterMove: AfterMove

  sections: EngineSection[]
  /** The chapter that counts as the one being read, and its section index. */
  view: ChapterView | null
  index: number
  /** Writing direction and top margin that the container is laid out for. */
  writing: Writing
  margin: number

  readonly styles: {
    current: ChapterStyles | null
    readonly elements: WeakMap<Document, StyleElements>
    opacity: string
    fadeMs: number
  }

  readonly reading: {
    /** What is being read in the current chapter; every new layout returns to it. */
    anchor: Anchor
    /** Where exactly the anchor stood in scrolled flow, so that an unmoved line stays to the pixel. */
    spot: AnchorSpot | null
    /** Paginated flow: the page that showed it. */
    page: number
    /** What the last report called the place; on a page it begins before the anchor. */
    reported: Range | null
  }

  readonly scroll: {
    /** Position of the last write of our own: the scroll event it causes is not the reader's. */
    expected: number | null
    /** A newer animation or a finger on the page stops the running one at its next frame. */
    readonly moves: LatestRequest
    animating: boolean
    snapping: boolean
    /** One page turn at a time; navigation from outside is refused meanwhile. */
    turning: boolean
    /** The frame in which the last scroll events will be reported. */
    reportFrame: number
    /** Ends a movement of the track whose end the browser does not tell. */
    restTimer: number
  }

  readonly touch: {
    sequence: TouchState | null
    /** This sequence moved the track. */
    moved: boolean
    /** It began while the page was covered and is ignored to its end. */
    swallowed: boolean
    /** The track moved under a finger that is still down, so the move has not been reported. */
    reportOwed: boolean
    readonly boundDocuments: WeakSet<Document>
  }

  readonly cards: {
    layer: CardGestureLayer | null
    /** Cards of a layer that was released, for the next one. */
    cache: CardGestureCache | null
    warmUpTimer: number
  }

  /** A jump to the next chapter in card mode; touches are ignored from its start to its end. */
  readonly jump: {
    isActive: boolean
    isCovered: boolean
    pullTimer: number
    spinnerTimer: number
  }

  /** The chapter that a navigation is loading out of sight; a newer navigation drops it. */
  arriving: ChapterView | null

  /** Prepared chapters on both sides, the one beside the current chapter first. */
  readonly before: Neighbour[]
  readonly after: Neighbour[]
  /** Resolves when the neighbour has become the current chapter. */
  promotion: Promise<void> | null
  /** Sections that could not be shown, with the number of tries since the last success. */
  readonly failures: Map<number, number>
  /** Sections that have turned out to show nothing; the reading order passes over them. */
  readonly empty: Set<number>
  /** Sections that run in another direction and cannot stand beside the current chapter. */
  readonly foreign: Set<number>
  retryTimer: number

  /**
   * Scrolled flow: top of the viewport relative to the current chapter. Corrections start from it
   * and not from the container, whose answers are rounded to device pixels and would add up.
   */
  pin: number | null
  /** The pin is a saved position that the window may still be too short to reach. */
  restoring: boolean
  restoreTimer: number
}

/** What follows a move beyond reporting it. */
export interface AfterMove {
  /** True when the reader has scrolled into another chapter, which then reports instead. */
  enterNeighbour(reason: RelocateReason | undefined): boolean
  prepareNeighbours(): void
}

/** One style text, or the font faces apart from the rest so that a new colour reloads no font. */
export type ChapterStyles = string | readonly [fonts: string, main: string]

export interface StyleElements {
  readonly fonts: Element
  readonly main: Element
}

export interface AnchorSpot {
  /** Position of the anchor's line within the chapter; a fraction has none. */
  line: number | null
  /** Position of the viewport's top within the chapter. */
  offset: number
  /** Length of the viewport at that time. */
  viewport: number
}

export interface Neighbour {
  readonly view: ChapterView
  readonly index: number
  /** Settles when the preparation has ended, well or not. */
  ready: Promise<void>
}

export function createState(
  host: HTMLElement,
  parts: ShadowParts,
  afterMove: AfterMove,
): PaginatorState {
  return {
    host,
    parts,
    afterMove,
    sections: [],
    view: null,
    index: -1,
    writing: { vertical: false, rtl: false, mode: 'horizontal-tb' },
    margin: 0,
    styles: { current: null, elements: new WeakMap(), opacity: '1', fadeMs: 180 },
    reading: { anchor: 0, spot: null, page: 0, reported: null },
    scroll: {
      expected: null,
      moves: new LatestRequest(),
      animating: false,
      snapping: false,
      turning: false,
      reportFrame: 0,
      restTimer: 0,
    },
    touch: {
      sequence: null,
      moved: false,
      swallowed: false,
      reportOwed: false,
      boundDocuments: new WeakSet(),
    },
    cards: { layer: null, cache: null, warmUpTimer: 0 },
    jump: { isActive: false, isCovered: false, pullTimer: 0, spinnerTimer: 0 },
    arriving: null,
    before: [],
    after: [],
    promotion: null,
    failures: new Map(),
    empty: new Set(),
    foreign: new Set(),
    retryTimer: 0,
    pin: null,
    restoring: false,
    restoreTimer: 0,
  }
}
