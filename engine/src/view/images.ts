import { emit } from './events'
import type { Reading } from './reading'

const LONG_PRESS_MS = 500

/** A long press opens an image, or a click where there is no touch; links keep their images. */
export function wireImages(reading: Reading, doc: Document): void {
  for (const img of doc.querySelectorAll('img')) {
    if (img.closest('a[href]')) continue
    img.style.setProperty('-webkit-touch-callout', 'none')
    img.style.setProperty('-webkit-user-select', 'none')
    img.style.setProperty('user-select', 'none')
    img.style.setProperty('-webkit-user-drag', 'none')
    img.draggable = false
    img.addEventListener('contextmenu', (event) => event.preventDefault(), { capture: true })
    const open = () => emit(reading.view, 'click-image', { img })
    if ('ontouchstart' in window) openOnLongPress(img, open)
    else {
      img.addEventListener('click', (event) => {
        swallow(event)
        open()
      })
    }
  }
}

function openOnLongPress(img: HTMLImageElement, open: () => void): void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let pressed = false
  const disarm = () => clearTimeout(timer)
  img.addEventListener(
    'touchstart',
    () => {
      disarm()
      // Some web views send no click after a long press; the next tap must not be swallowed in its
      // place.
      pressed = false
      timer = setTimeout(() => {
        pressed = true
        open()
      }, LONG_PRESS_MS)
    },
    { passive: true },
  )
  for (const type of ['touchend', 'touchmove', 'touchcancel'] as const) {
    img.addEventListener(type, disarm, { passive: true })
  }
  img.addEventListener(
    'click',
    (event) => {
      if (!pressed) return
      pressed = false
      swallow(event)
    },
    { capture: true },
  )
}

function swallow(event: Event): void {
  event.preventDefault()
  event.stopPropagation()
}
