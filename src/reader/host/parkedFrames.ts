import type { TocEntry } from '../../../engine/src/protocol'
import {
  deleteReaderIframe,
  evictReaderIframesExcept,
  getReaderIframe,
  type ParkedReader,
  putReaderIframe,
} from './bookCaches'
import { waitingPageUrl } from './readerPage'

/** A frame that has shown its book, with what its page will not report a second time. */
export interface ShownFrame extends ParkedReader {
  toc: TocEntry[] | null
}

/** `moveBefore` is the only way to move a frame without loading its page again. */
type FrameParent = HTMLElement & { moveBefore?: (node: Node, before: Node | null) => void }

let parkingPlace: FrameParent | undefined
let waiting: HTMLIFrameElement | undefined

/** Keeps a frame alive, hidden, for the next opening of its book; where it cannot move, it ends. */
export function parkFrame(bookId: number, frame: ShownFrame): void {
  const { iframe } = frame
  // At another size the page would lay its book out again.
  parkingPlace = parkingPlaceOf(iframe.offsetWidth, iframe.offsetHeight)
  iframe.style.visibility = 'hidden'
  iframe.blur()
  if (moveFrame(iframe, parkingPlace)) putReaderIframe(bookId, frame)
}

/** Moves the book's parked frame into `container` if it shows the wanted place; ends all others. */
export function takeParkedFrame(
  bookId: number,
  cfi: string | undefined,
  container: HTMLElement,
): ShownFrame | undefined {
  evictReaderIframesExcept(bookId)
  const parked = getReaderIframe(bookId) as ShownFrame | undefined
  deleteReaderIframe(bookId)
  if (parked && parked.cfi === cfi && moveFrame(parked.iframe, container)) return parked
  parked?.iframe.remove()
}

/** Starts the reader's page for the book that is opened next, unless one is open. */
export function startFrameAhead(): HTMLIFrameElement | undefined {
  if (waiting?.isConnected || document.querySelector('.reader-engine')) return undefined
  parkingPlace = parkingPlaceOf(innerWidth, innerHeight)
  if (!parkingPlace.moveBefore) return undefined
  waiting = createFrame(waitingPageUrl())
  parkingPlace.append(waiting)
  return waiting
}

/** Moves the frame that was started ahead into `container`, if its page has got so far. */
export function takeWaitingFrame(
  query: URLSearchParams,
  container: HTMLElement,
): HTMLIFrameElement | undefined {
  const iframe = waiting
  waiting = undefined
  const page = iframe?.contentWindow
  // After an update the browser may have kept the old page, which cannot wait for a book.
  if (!iframe || !page || !('__readerAwaitsBook' in page)) {
    iframe?.remove()
    return undefined
  }
  if (!moveFrame(iframe, container)) return undefined
  // An assignment would add an entry to the history, and the way back would lead there.
  page.location.replace(`${page.location.href.split('#')[0]}#${query}`)
  return iframe
}

export function createFrame(url: string): HTMLIFrameElement {
  const iframe = document.createElement('iframe')
  iframe.className = 'reader-frame'
  iframe.title = 'EPUB Reader'
  iframe.sandbox.add('allow-scripts', 'allow-same-origin')
  iframe.style.visibility = 'hidden'
  iframe.src = url
  return iframe
}

function moveFrame(iframe: HTMLIFrameElement, parent: FrameParent): boolean {
  if (parent.moveBefore && parent.isConnected && iframe.isConnected) {
    parent.moveBefore(iframe, null)
    return true
  }
  iframe.remove()
  return false
}

function parkingPlaceOf(width: number, height: number): FrameParent {
  const place = parkingPlace ?? document.createElement('div')
  place.className = 'reader-parking'
  place.inert = true
  Object.assign(place.style, { width: `${width}px`, height: `${height}px` })
  if (!place.isConnected) document.body.append(place)
  return place
}
