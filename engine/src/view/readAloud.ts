import { Overlayer, READ_ALOUD_KEY_PREFIX } from '../overlayer'
import { contentBoxes } from '../shared/contentBoxes'
import type { Renderer } from '../shared/renderer'
import { textWalker } from '../text-walker'
import { TTS } from '../tts'
import { getCFI, resolveNavigation } from './navigation'
import type { Reading } from './reading'

const SPOKEN_COLOR = '#39c5bc27'

/**
 * Makes sure that read-aloud works on a section on screen, the current one unless told otherwise; `stop`
 * only takes its mark away.
 */
export function initTTS(reading: Reading, stop = false, wanted?: Document): void {
  if (stop) {
    removeMark(reading)
    return
  }
  const contents = reading.renderer.getContents()
  const section = contents.find((content) => content.doc === wanted) ?? contents[0]
  if (!section) throw new Error('No section to read aloud')
  const { doc, index = reading.index } = section
  if (reading.tts?.doc === doc) return
  reading.tts = new TTS(
    doc,
    textWalker,
    (range) => showSentence(reading, doc, index, range),
    (range) => getCFI(reading, index, range),
  )
}

/** Marks the spoken sentence and brings it into view; returns its CFI when it could be marked. */
function showSentence(reading: Reading, doc: Document, index: number, range: Range): string | null {
  const { renderer } = reading
  const cfi = getCFI(reading, index, range)
  const contents = renderer.getContents()
  const section = contents.find((content) => content.doc === doc)
  const layer = section?.overlayer
  if (layer) {
    removeMark(reading)
    // Under a key of its own, or it would replace a highlight of the very same sentence.
    const key = READ_ALOUD_KEY_PREFIX + cfi
    layer.add(key, range, Overlayer.highlight, { color: SPOKEN_COLOR })
    reading.spokenMark = { key, layer }
  }
  if (contents[0]?.doc === doc) {
    // A sentence that goes on over two pages is read on the one that is open.
    if (renderer.scrolled || !isInSight(renderer, range)) void renderer.scrollToAnchor?.(range)
  } else if (section) bringIntoSight(renderer, range)
  else void returnToSentence(reading, cfi)
  return layer ? cfi : null
}

/** Whether any letter of a text lies on the page that is open. */
function isInSight(renderer: Renderer, range: Range): boolean {
  const frame = range.startContainer.ownerDocument?.defaultView?.frameElement
  if (!frame) return false
  const page = renderer.getBoundingClientRect()
  const origin = frame.getBoundingClientRect()
  return contentBoxes(range).some(
    ({ left, right, top, bottom, width }) =>
      width > 0 &&
      origin.left + left < page.right &&
      origin.left + right > page.left &&
      origin.top + top < page.bottom &&
      origin.top + bottom > page.top,
  )
}

/** Several short sections can be on screen at once; only the current one has places to scroll to. */
function bringIntoSight(renderer: Renderer, range: Range): void {
  const frame = range.startContainer.ownerDocument?.defaultView?.frameElement
  if (!renderer.scrolled || !frame) return
  const { top } = frame.getBoundingClientRect()
  const sentence = range.getBoundingClientRect()
  if (top + sentence.top >= 0 && top + sentence.bottom <= innerHeight * 0.9) return
  const distance = top + sentence.top - innerHeight / 4
  void (distance > 0 ? renderer.next(distance) : renderer.prev(-distance))
}

/** The listener has moved on to another section by hand while this one is read. */
async function returnToSentence(reading: Reading, cfi: string): Promise<void> {
  const target = await resolveNavigation(reading, cfi)
  if (target) await reading.renderer.goTo(target).catch((error) => console.warn(error))
}

function removeMark(reading: Reading): void {
  reading.spokenMark?.layer.remove(reading.spokenMark.key)
  reading.spokenMark = undefined
}
