import type { MediaOverlayItem } from '../shared/book'
import { resolveNavigation } from './navigation'
import type { Reading } from './reading'

const DEFAULT_ACTIVE_CLASS = '-epub-media-overlay-active'

/** Marks the text that a book's own narration is speaking. */
export function followNarration(reading: Reading): void {
  const { book } = reading
  const player = book.getMediaOverlay?.()
  if (!player) return
  reading.mediaOverlay = player
  book.media ??= {}
  book.media.activeClass ||= DEFAULT_ACTIVE_CLASS
  const { activeClass } = book.media
  /** Held weakly: the document of a section that has left the page can be freed. */
  let active: WeakRef<Element> | undefined
  let spoken: MediaOverlayItem | undefined

  player.addEventListener('highlight', async (event) => {
    const item = (event as CustomEvent<MediaOverlayItem>).detail
    spoken = item
    const element = await showSpoken(reading, item.text).catch((error) => console.warn(error))
    // The voice may be further on by the time the page is there.
    if (!element || spoken !== item) return
    element.classList.add(activeClass)
    active = new WeakRef(element)
  })
  player.addEventListener('unhighlight', () => {
    spoken = undefined
    active?.deref()?.classList.remove(activeClass)
  })
}

async function showSpoken(reading: Reading, href: string): Promise<Element | undefined> {
  const target = await resolveNavigation(reading, href)
  if (!target) return undefined
  const { index, anchor } = target
  const { renderer } = reading
  await renderer.goTo(target)
  const doc = renderer.getContents().find((content) => content.index === index)?.doc
  const place = doc && typeof anchor === 'function' ? anchor(doc) : anchor
  return place && typeof place === 'object' && 'classList' in place ? place : undefined
}
