import type { ReaderLocation, ReaderQuery, ReaderStyle } from '../../../engine/src/protocol'
import { pageCountKey } from '../../db/books/pageCounts'
import { getBookObjectUrl, putBookObjectUrl } from './bookCaches'
import { bookToBlob } from './bookPayload'
import type { ReaderBridge } from './bridge'
import type { OpenBook } from './openBook'
import type { ReaderBridgeCallbacks } from './pageEvents'
import {
  createFrame,
  parkFrame,
  type ShownFrame,
  takeParkedFrame,
  takeWaitingFrame,
} from './parkedFrames'
import { dropReaderPage, holdReaderPage, readerPageUrl } from './readerPage'

export interface OpeningPlace {
  cfi?: string
  /** Both count only in scrolled flow. */
  fraction?: number | null
  scrollTop?: number | null
}

interface FrameOptions {
  container: HTMLElement
  book: OpenBook
  place: OpeningPlace
  style: ReaderStyle
  bridge: ReaderBridge
  /** Asked at every event, since the screen's callbacks change while the frame lives. */
  listeners: () => ReaderBridgeCallbacks[]
  /** The book stands at its place, or has kept the user waiting for too long. */
  onReveal: () => void
  /** A parked frame turned out to be dead, and a new one must be built. */
  onLost: () => void
}

interface ReaderFrame {
  element: HTMLIFrameElement
  isReused: boolean
  /** Parks a frame that has shown its book and removes any other. */
  close: () => void
}

const HOST_PAGE_UNREACHABLE = '阅读器加载失败，请检查网络后重试'
const REUSE_WAIT_MS = 1500
const LOCATION_READY_WAIT_MS = 3500
const SAFETY_REVEAL_MS = 15_000

/** Puts a frame with the book into the container, a parked or a new one, and connects the bridge. */
export function openReaderFrame(options: FrameOptions): ReaderFrame {
  const { container, book, place, style, bridge, listeners } = options
  const parked = takeParkedFrame(book.meta.id, place.cfi, container)
  const source = parked ? undefined : holdBookUrl(book)
  const frame: ShownFrame = parked ?? { iframe: openFrame(source!.url, options), toc: null }
  const hasScrollTop = Number.isFinite(place.scrollTop)
  const revealsOnLocation = Boolean(parked) || (!place.cfi && !hasScrollTop)
  let awaitsScroll = !parked && hasScrollTop && style.pageTurnStyle === 'scroll'
  let isReady = Boolean(parked)
  let hasLoaded = false
  let isWorthKeeping = Boolean(parked)
  let reuseTimer = parked && setTimeout(giveUp, REUSE_WAIT_MS)
  let revealTimer = setTimeout(reveal, SAFETY_REVEAL_MS)

  function reveal(): void {
    clearTimeout(revealTimer)
    frame.iframe.style.visibility = ''
    options.onReveal()
  }

  function giveUp(): void {
    isWorthKeeping = false
    options.onLost()
  }

  function noteLocation({ cfi }: ReaderLocation): void {
    clearTimeout(reuseTimer)
    reuseTimer = undefined
    frame.cfi = cfi
    isWorthKeeping = true
    if (revealsOnLocation) reveal()
  }

  const own: ReaderBridgeCallbacks = {
    onReaderReady() {
      isReady = true
    },
    onRelocated: noteLocation,
    onCurrentLocation: noteLocation,
    onTocReady(toc) {
      frame.toc = toc
    },
    onLoadEnd() {
      hasLoaded = true
      // For the next book.
      holdReaderPage().catch(() => {})
      if (!awaitsScroll) return reveal()
      clearTimeout(revealTimer)
      revealTimer = setTimeout(reveal, LOCATION_READY_WAIT_MS)
    },
    onLocationReady() {
      awaitsScroll = false
      if (hasLoaded) reveal()
    },
    onError() {
      if (!isReady) dropReaderPage()
      reveal()
    },
  }

  bridge.connect(frame.iframe, () => {
    if (!reuseTimer) return [own, ...listeners()]
    // A parked frame's error is not reported: a new frame may well succeed.
    const others = [own, ...listeners()].map((callbacks) => ({ ...callbacks, onError: undefined }))
    return [{ onError: giveUp }, ...others]
  })
  // A frame has no error event: when its page cannot be fetched, it loads the browser's error page.
  frame.iframe.onload = () => {
    if (frame.iframe.contentDocument) return
    for (const callbacks of listeners()) callbacks.onError?.(HOST_PAGE_UNREACHABLE)
  }
  if (parked) {
    for (const callbacks of listeners()) callbacks.onTocReady?.(parked.toc ?? [])
    bridge.clearSelection()
    bridge.hideLookupHighlight()
    bridge.setCardVisible(false)
    bridge.getCurrentLocation()
  }

  return {
    element: frame.iframe,
    isReused: Boolean(parked),
    close() {
      clearTimeout(reuseTimer)
      clearTimeout(revealTimer)
      // The screen's own clean-up comes too late to reach the page.
      bridge.stopTts()
      bridge.disconnect()
      frame.iframe.onload = null
      if (isWorthKeeping && (parked || hasLoaded)) parkFrame(book.meta.id, frame)
      else frame.iframe.remove()
      source?.release()
    },
  }
}

/** An article's payload depends on its quiz, so only other books' URLs are kept for next time. */
function holdBookUrl(book: OpenBook): { url: string; release: () => void } {
  if (book.article) {
    const url = URL.createObjectURL(bookToBlob(book))
    // A page that was worth parking has fetched its book and never loads again.
    return { url, release: () => URL.revokeObjectURL(url) }
  }
  let url = getBookObjectUrl(book.meta.id)
  if (!url) {
    const blob = bookToBlob(book)
    url = URL.createObjectURL(blob)
    putBookObjectUrl(book.meta.id, url, blob.size)
  }
  return { url, release: () => {} }
}

function openFrame(
  bookUrl: string,
  { book, container, place, style }: FrameOptions,
): HTMLIFrameElement {
  const query: ReaderQuery = {
    bookUrl,
    initialCfi: place.cfi ?? null,
    initialFraction: place.fraction ?? null,
    initialScrollTop: place.scrollTop ?? null,
    pageCountKey: pageCountKey(book.meta.id),
    style,
    readingRules: { convertChineseMode: 'none', bionicReadingMode: false },
    importing: false,
  }
  const values = Object.entries(query).map(([name, value]) => [name, JSON.stringify(value)])
  const parameters = new URLSearchParams(values)
  const waiting = takeWaitingFrame(parameters, container)
  if (waiting) return waiting
  const iframe = createFrame(readerPageUrl(parameters))
  container.append(iframe)
  return iframe
}
