/*
 * Wraps every word of a chapter in an element of its own, as an app might do, and checks that a
 * mark and the reading place survive. The paginator is told before the change and gets its word
 * back after it; then the layout is disturbed twice to see whether the place still holds.
 */
import { expect, test } from 'vitest'
import { Overlayer } from '../../overlayer'
import type { RendererEvents } from '../../shared/renderer'
import { openBook, prose, restyle, settled } from './openBook'

test('marks and the place being read outlast the wrapping of every word', async () => {
  const book = openBook([prose('a', 3, 600)])
  const { paginator, reports } = book
  let layer!: Overlayer
  paginator.addEventListener('create-overlayer', (event) => {
    const { doc, attach } = (event as CustomEvent<RendererEvents['create-overlayer']>).detail
    layer = new Overlayer(doc)
    attach(layer)
  })
  await paginator.goTo({ index: 0 })
  for (let turn = 0; turn < 4; turn++) await paginator.next()
  const page = paginator.page
  const read = reports.at(-1)!.range!.toString().trim()

  const { doc } = paginator.getContents()[0]!
  const text = doc.getElementById('a1')!.firstChild!
  const marked = doc.createRange()
  marked.setStart(text, 10)
  marked.setEnd(text, 21)
  const letters = marked.toString()
  layer.add('mark', marked, Overlayer.highlight)
  const edges = () => {
    // An endless window takes in the mark on whatever page it lies.
    const { rects } = layer.exportWindow(0, Number.POSITIVE_INFINITY)[0]!
    return [rects[0]!.left, rects.at(-1)!.right]
  }
  const before = edges()

  // Has to come before the first change, while the ranges still point into the old text.
  const putBack = paginator.keepText(doc)
  for (const p of doc.querySelectorAll('p')) {
    // The group in the pattern keeps the spaces as pieces, so the text stays the same letter for
    // letter.
    const words = p.textContent.split(/(\s+)/).map((word) => {
      const span = doc.createElement('span')
      span.textContent = word
      return span
    })
    // Removing a text node moves the ends of a range in it up to the paragraph, so the mark would
    // lose its letters here.
    p.replaceChildren(...words)
  }
  putBack()
  expect(marked.toString()).toBe(letters)
  // Words in elements of their own are placed apart, each a fraction of a pixel off.
  const shifts = edges().map((edge, i) => Math.abs(edge - before[i]!))
  expect(Math.max(...shifts)).toBeLessThan(1)

  // New spacing and its removal each force a fresh layout, after which the paginator must find the
  // place again.
  restyle(book, 'p { color: gray; letter-spacing: 0.1px }')
  await settled(book)
  restyle(book, '')
  await settled(book)
  expect(paginator.page).toBe(page)
  expect(paginator.getExposureRange()!.range.toString().trim()).toBe(read)
})
