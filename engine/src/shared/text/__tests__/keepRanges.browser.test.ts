/*
 * Checks that a live range still covers its word after the span around that word has moved into a
 * new one.
 */
import { expect, test } from 'vitest'
import { keepRanges } from '../keepRanges'

test('a selected word keeps all its letters when a mark is put around its colour', () => {
  const paragraph = document.createElement('p')
  paragraph.innerHTML = 'The <span class="tcl-1">ship</span> sails'
  document.body.replaceChildren(paragraph)
  const color = paragraph.querySelector('span')!
  const range = document.createRange()
  range.selectNodeContents(color.firstChild!)
  const putBack = keepRanges(document, [range])
  const mark = document.createElement('span')
  mark.className = 'wlm-1'
  // Removing the span collapses the live range to offset 1 of the paragraph, so without `putBack`
  // it would read as empty.
  color.replaceWith(mark)
  mark.append(color)
  putBack()
  expect(range.toString()).toBe('ship')
})
