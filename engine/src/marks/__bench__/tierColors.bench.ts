/*
 * Measures what colouring adds to showing a chapter. The table and the text are computed once from
 * numbers, so each run paints the same words. Setup installs a bridge that answers the page's
 * questions and hands over the table; both variants then load the text into a fresh frame and lay
 * it out, and the coloured one also waits for the colours and lays out again.
 */
import type { Bench } from '../../../../scripts/bench/bench'
import { page as globals } from '../../view/pageGlobals'
import { waitForColors } from '../chapterHooks'
import { applyTierColors, applyTierVariants, setTierIntent } from '../tierColors'

const letters = 'abcdefghijklmnopqrstuvwxyz'

/** Words of three to seven letters, the same for the same number. */
function word(number: number): string {
  // For the number 2 the length is 3 + 2 = 5 and the letters stand at 6, 21, 12, 5 and 0: "gvmfa".
  const length = 3 + (number % 5)
  return Array.from({ length }, (_, i) => letters[(number * (i * 7 + 3) + i * i) % 26]).join('')
}

const TABLE = Array.from({ length: 10_000 }, (_, i) => ({ word: word(i * 2), tier: 1 + (i % 7) }))

/** Every third word of the text is in the table. */
const PARAGRAPHS = Array.from({ length: 400 }, (_, paragraph) =>
  Array.from({ length: 85 }, (_, place) => {
    const number = (paragraph * 85 + place) * 104729
    return place % 3 ? `${word(number % 20_000)}x` : TABLE[number % TABLE.length]!.word
  }).join(' '),
)

let frame: HTMLIFrameElement | undefined

/** A chapter of 200 KB, laid out in columns as in the reader. */
function showChapter(): Document {
  frame?.remove()
  frame = document.body.appendChild(document.createElement('iframe'))
  frame.style.cssText = 'width:390px;height:844px;border:0'
  const doc = frame.contentDocument!
  doc.head.innerHTML = `<style>html { column-width: 350px; column-gap: 40px; height: 800px }
    p { font: 18px/1.8 serif; text-align: justify }</style>`
  doc.body.innerHTML = `<p>${PARAGRAPHS.join('</p><p>')}</p>`
  layOut(doc)
  return doc
}

function layOut(doc: Document): number {
  // Reading scrollWidth forces the pending layout, so that its cost falls within the measured
  // time.
  return doc.documentElement.scrollWidth
}

export const coloring: Bench = {
  name: 'show a chapter of 200 KB in the colours of 10,000 words (bare: uncoloured)',
  async setup() {
    globals.hostBridge = {
      callHandler: (name, data) => {
        if (name !== 'tierUnknownTokens') return
        const { gen } = data as { gen: number }
        // The answer repeats the gen of the question and comes after the call has returned, as
        // from a real app.
        setTimeout(() => applyTierVariants({ gen, words: [] }))
      },
    }
    setTierIntent(true)
    applyTierColors({ words: TABLE, mask: 0b11111110 })
  },
  async ours() {
    const doc = showChapter()
    await waitForColors(doc)
    layOut(doc)
  },
  bare: () => layOut(showChapter()),
  async teardown() {
    frame?.remove()
  },
}
