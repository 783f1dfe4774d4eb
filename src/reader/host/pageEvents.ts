/*
 * Translates raw messages of the reader page into calls of typed callbacks. The bridge first asks
 * isSignOfLife whether a message may release its waiting commands, then calls dispatchPageEvent
 * once per listener. That looks the event up in a table whose entries check the payload, fill in
 * defaults and call the matching callback if the listener has one. The message types hold only at
 * compile time, hence the checks at run time.
 */
import type {
  AnnotationClickData,
  Events,
  IframeMessage,
  NavigationOrigin,
  PageTurnStyle,
  ReaderLocation,
  ReaderSelection,
  TocEntry,
} from '../../../engine/src/protocol'

/** One function for each event of the reader page. */
export interface ReaderBridgeCallbacks {
  onReaderReady?: () => void
  onLoadEnd?: () => void
  onError?: (message: string) => void
  onTocReady?: (toc: TocEntry[]) => void
  onRelocated?: (location: ReaderLocation, origin: NavigationOrigin) => void
  onCurrentLocation?: (location: ReaderLocation) => void
  onLocationReady?: () => void
  onStyleApplied?: (backgroundColor: string, pageTurnStyle: PageTurnStyle | null) => void
  /** As fractions of the frame's window. */
  onClick?: (x: number, y: number) => void
  onWordTap?: (text: string) => void
  onSelectionEnd?: (selection: ReaderSelection) => void
  onSelectionCleared?: () => void
  onSelectionMoved?: (place: Events['onSelectionMoved']) => void
  onAnnotationClick?: (data: AnnotationClickData) => void
  onArticleEnd?: () => void
  onSectionText?: (report: Events['onSectionText']) => void
  onVisibleText?: (report: Events['onVisibleText']) => void
  onTierUnknownTokens?: (request: Events['tierUnknownTokens']) => void
  onGlossRequest?: (request: Events['glossRequest']) => void
  onTtsSentence?: (sentence: Events['onTtsSentence']) => void
  onTtsSentenceList?: (list: Events['onTtsSentenceList']) => void
  onTtsPrepare?: (answer: Events['onTtsPrepare']) => void
}

/** Whether a message proves that the page listens to commands. */
export function isSignOfLife({ type, data }: IframeMessage): boolean {
  // A place without a cfi proves nothing, and the dispatchers drop it as well.
  if (type === 'onRelocated' || type === 'onCurrentLocation') return Boolean(data?.cfi)
  // Other events, errors and the table of contents among them, leave the commands waiting.
  return type === 'readerReady' || type === 'onLoadEnd'
}

/**
 * Mapped over Events, so an event added to the protocol fails the type check until it has an
 * entry. The result is unknown because the `&&` chains yield whatever stopped them.
 */
type Dispatchers = {
  [Name in keyof Events]: (to: ReaderBridgeCallbacks, data: Events[Name]) => unknown
}

/** A payload of the wrong shape is repaired or dropped. */
const DISPATCHERS: Dispatchers = {
  readerReady: (to) => to.onReaderReady?.(),
  onLoadEnd: (to) => to.onLoadEnd?.(),
  // An error without a message is still reported, but one without a payload is dropped.
  onError: (to, data) => data && to.onError?.(data.message ?? 'Unknown error'),
  onSetToc: (to, toc) => Array.isArray(toc) && to.onTocReady?.(toc),
  onRelocated: (to, data) => data?.cfi && to.onRelocated?.(locationOf(data), data.origin ?? 'user'),
  onCurrentLocation: (to, data) => data?.cfi && to.onCurrentLocation?.(locationOf(data)),
  onLocationReady: (to) => to.onLocationReady?.(),
  onStyleApplied: (to, data) =>
    text(data?.backgroundColor) && to.onStyleApplied?.(data.backgroundColor, data.pageTurnStyle),
  // Tests the point, not its numbers, since 0 is a valid coordinate.
  onClick: (to, point) => point && to.onClick?.(point.x, point.y),
  // A missing text arrives as an empty string; the tap itself is still reported.
  onWordTap: (to, data) => to.onWordTap?.(text(data?.text)),
  onSelectionEnd: (to, selection) => selection && to.onSelectionEnd?.(selection),
  onSelectionCleared: (to) => to.onSelectionCleared?.(),
  // Here a missing place is news of its own and is passed on as null.
  onSelectionMoved: (to, place) => to.onSelectionMoved?.(place ?? null),
  onAnnotationClick: (to, data) => data && to.onAnnotationClick?.(data),
  articleEndJudge: (to) => to.onArticleEnd?.(),
  onSectionText: (to, report) => report && to.onSectionText?.(report),
  onVisibleText: (to, report) => report && to.onVisibleText?.(report),
  // With gen "7" and tokens ["a", 3] the callback gets gen 0 and tokens ["a"].
  tierUnknownTokens: (to, data) =>
    Array.isArray(data?.tokens) &&
    to.onTierUnknownTokens?.({ gen: integer(data.gen), tokens: texts(data.tokens) }),
  glossRequest: (to, data) =>
    Array.isArray(data?.words) &&
    to.onGlossRequest?.({ gen: integer(data.gen), words: texts(data.words) }),
  // An empty cfi becomes null. A missing sentenceIndex becomes -1, since 0 would point to the
  // first sentence.
  onTtsSentence: (to, data) =>
    data &&
    to.onTtsSentence?.({
      reqId: integer(data.reqId),
      text: text(data.text),
      cfi: text(data.cfi) || null,
      sectionIndex: integer(data.sectionIndex),
      sentenceIndex: integer(data.sentenceIndex, -1),
    }),
  // Only the list is checked, not the sentences in it.
  onTtsSentenceList: (to, data) =>
    data &&
    to.onTtsSentenceList?.({
      reqId: integer(data.reqId),
      sectionIndex: integer(data.sectionIndex),
      sentences: Array.isArray(data.sentences) ? data.sentences : [],
    }),
  onTtsPrepare: (to, data) =>
    data && to.onTtsPrepare?.({ reqId: integer(data.reqId), text: text(data.text) }),
}

/** Calls the event's callback; the page also sends events that the app has no use for. */
export function dispatchPageEvent({ type, data }: IframeMessage, to: ReaderBridgeCallbacks): void {
  // An own-property test, because a type such as "toString" would otherwise find an inherited
  // function and call it.
  if (Object.hasOwn(DISPATCHERS, type)) DISPATCHERS[type](to, data as never)
}

/**
 * Builds a new object, so fields not named here are left behind. The caller has already made sure
 * of the cfi. The `??` defaults replace only null and undefined: a percentage of 0 stays 0, and a
 * missing page count becomes 1.
 */
function locationOf(data: ReaderLocation): ReaderLocation {
  return {
    cfi: data.cfi,
    returnCfi: data.returnCfi,
    percentage: data.percentage ?? 0,
    sectionIndex: data.sectionIndex,
    chapterFraction: data.chapterFraction ?? null,
    scrollTop: data.scrollTop ?? null,
    chapterTitle: text(data.chapterTitle),
    chapterHref: text(data.chapterHref),
    chapterCurrentPage: data.chapterCurrentPage ?? 1,
    chapterTotalPages: data.chapterTotalPages ?? 1,
    bookCurrentPage: data.bookCurrentPage ?? 1,
    bookTotalPages: data.bookTotalPages ?? 1,
    origin: data.origin ?? 'user',
  }
}

/**
 * NaN, 2.5 and the string "3" all give the fallback.
 */
function integer(value: number, fallback = 0): number {
  return Number.isInteger(value) ? value : fallback
}

function text(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

/**
 * Drops what is not a string and keeps the order of the rest.
 */
function texts(values: unknown[]): string[] {
  return values.filter((value) => typeof value === 'string')
}
