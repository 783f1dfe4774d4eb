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
  onSelectionEnd?: (selection: ReaderSelection) => void
  onSelectionCleared?: () => void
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
  if (type === 'onRelocated' || type === 'onCurrentLocation') return Boolean(data?.cfi)
  return type === 'readerReady' || type === 'onLoadEnd'
}

/** Calls the event's callback. A payload of the wrong shape is repaired or dropped. */
export function dispatchPageEvent(message: IframeMessage, to: ReaderBridgeCallbacks): void {
  switch (message.type) {
    case 'readerReady':
      return to.onReaderReady?.()
    case 'onLoadEnd':
      return to.onLoadEnd?.()
    case 'onLocationReady':
      return to.onLocationReady?.()
    case 'onSelectionCleared':
      return to.onSelectionCleared?.()
    case 'articleEndJudge':
      return to.onArticleEnd?.()
  }
  const { type, data } = message
  if (typeof data !== 'object' || data === null) return
  switch (type) {
    case 'onRelocated':
      return data.cfi ? to.onRelocated?.(locationOf(data), data.origin ?? 'user') : undefined
    case 'onCurrentLocation':
      return data.cfi ? to.onCurrentLocation?.(locationOf(data)) : undefined
    case 'onSetToc':
      return Array.isArray(data) ? to.onTocReady?.(data) : undefined
    case 'onError':
      return to.onError?.(data.message ?? 'Unknown error')
    case 'onStyleApplied':
      if (typeof data.backgroundColor !== 'string') return
      return to.onStyleApplied?.(data.backgroundColor, data.pageTurnStyle)
    case 'onClick':
      return to.onClick?.(data.x, data.y)
    case 'onSelectionEnd':
      return to.onSelectionEnd?.(data)
    case 'onAnnotationClick':
      return to.onAnnotationClick?.(data)
    case 'onSectionText':
      return to.onSectionText?.(data)
    case 'onVisibleText':
      return to.onVisibleText?.(data)
    case 'tierUnknownTokens':
      if (!Array.isArray(data.tokens)) return
      return to.onTierUnknownTokens?.({ gen: integer(data.gen), tokens: texts(data.tokens) })
    case 'glossRequest':
      if (!Array.isArray(data.words)) return
      return to.onGlossRequest?.({ gen: integer(data.gen), words: texts(data.words) })
    case 'onTtsSentence':
      return to.onTtsSentence?.({
        reqId: integer(data.reqId),
        text: text(data.text),
        cfi: text(data.cfi) || null,
        sectionIndex: integer(data.sectionIndex),
        sentenceIndex: integer(data.sentenceIndex, -1),
      })
    case 'onTtsSentenceList':
      return to.onTtsSentenceList?.({
        reqId: integer(data.reqId),
        sectionIndex: integer(data.sectionIndex),
        sentences: Array.isArray(data.sentences) ? data.sentences : [],
      })
    case 'onTtsPrepare':
      return to.onTtsPrepare?.({ reqId: integer(data.reqId), text: text(data.text) })
  }
}

function locationOf(data: ReaderLocation): ReaderLocation {
  return {
    cfi: data.cfi,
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

function integer(value: number, fallback = 0): number {
  return Number.isInteger(value) ? value : fallback
}

function text(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

function texts(values: unknown[]): string[] {
  return values.filter((value) => typeof value === 'string')
}
