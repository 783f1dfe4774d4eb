import type { TocEntry } from '../../../engine/src/protocol'
import {
  deleteReaderIframe,
  evictReaderIframesExcept,
  getReaderIframe,
  type ParkedReader,
  putReaderIframe,
} from './bookCaches'

/** A frame that has shown its book, with what its page will not report a second time. */
export interface ShownFrame extends ParkedReader {
  toc: TocEntry[] | null
}

/** `moveBefore` is the only way to move a frame without loading its page again. */
type FrameParent = HTMLElement & { moveBefore?: (node: Node, before: Node | null) => void }

let parkingPlace: FrameParent | undefined

/** Keeps a frame alive, hidden, for the next opening of its book; where it cannot move, it ends. */
export function parkFrame(bookId: number, frame: ShownFrame): void {
  const { iframe } = frame
  parkingPlace ??= createParkingPlace()
  // At another size the page would lay its book out again.
  parkingPlace.style.width = `${iframe.offsetWidth}px`
  parkingPlace.style.height = `${iframe.offsetHeight}px`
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

function moveFrame(iframe: HTMLIFrameElement, parent: FrameParent): boolean {
  if (parent.moveBefore && parent.isConnected && iframe.isConnected) {
    parent.moveBefore(iframe, null)
    return true
  }
  iframe.remove()
  return false
}

function createParkingPlace(): HTMLElement {
  const place = document.createElement('div')
  place.className = 'reader-parking'
  place.inert = true
  document.body.append(place)
  return place
}
