import type { EngineSection, PageSide } from '../shared/book'
import { frameLoaded } from '../shared/frameLoaded'
import type { FixedLayoutDocument } from '../shared/renderer'
import { holdSection } from '../shared/sectionHold'

/** One side of a spread; without a document it is a blank page. */
export interface PageFrame {
  box: HTMLElement
  iframe: HTMLIFrameElement
  doc?: FixedLayoutDocument
  remove(): void
}

/**
 * Loads a page into a frame that stays hidden until it is laid out. A page that cannot be loaded is
 * left blank, so that the reader can turn past it.
 */
export async function loadPage(
  parent: Node,
  section: EngineSection | undefined,
  side: PageSide,
  signal: AbortSignal,
): Promise<PageFrame> {
  const box = document.createElement('div')
  box.style.display = 'none'
  const iframe = document.createElement('iframe')
  // Such pages are made for white paper, whatever lies behind them.
  Object.assign(iframe.style, { border: 'none', overflow: 'hidden', background: 'white' })
  // Scripts are allowed because some browsers deliver no events into a frame without them.
  iframe.setAttribute('sandbox', 'allow-same-origin allow-scripts')
  iframe.setAttribute('scrolling', 'no')
  iframe.setAttribute('part', 'filter')
  const hold = section && holdSection(section)
  const frame: PageFrame = {
    box,
    iframe,
    remove() {
      box.remove()
      hold?.release()
    },
  }
  box.append(iframe)
  parent.appendChild(box)
  if (!hold) return frame
  try {
    const url = await hold.url
    if (!signal.aborted) await load(iframe, url, signal)
    frame.doc = iframe.contentDocument ?? undefined
    if (frame.doc) frame.doc.position = side
  } catch (error) {
    if (!signal.aborted) console.warn('Failed to load page', error)
  }
  return frame
}

/** A frame that is removed while it loads never says so, hence the signal. */
function load(iframe: HTMLIFrameElement, url: string, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true })
    iframe.src = url
    frameLoaded(iframe).then(resolve, reject)
  })
}
