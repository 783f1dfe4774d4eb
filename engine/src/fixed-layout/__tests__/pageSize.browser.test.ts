/*
 * Checks in a real frame that a bare 60 by 80 PNG gives its natural size, unless the book states
 * one.
 */
import { expect, onTestFinished, test } from 'vitest'
import { pngImage } from '../../../../tests/fixtures/image'
import { pageSizeOf } from '../pageSize'

test('a picture that is a page by itself has the size of the book, or else its own', async () => {
  const frame = document.createElement('iframe')
  frame.src = URL.createObjectURL(new Blob([pngImage(60, 80)], { type: 'image/png' }))
  document.body.append(frame)
  onTestFinished(() => frame.remove())
  // Until the load event the frame may still hold its initial blank document, with no picture to
  // measure.
  await new Promise((resolve) => frame.addEventListener('load', resolve))
  const doc = frame.contentDocument!
  expect(pageSizeOf(doc, undefined)).toEqual({ width: 60, height: 80 })
  expect(pageSizeOf(doc, 'width=30, height=40')).toEqual({ width: 30, height: 40 })
})
