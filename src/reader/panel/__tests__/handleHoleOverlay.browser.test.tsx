/*
 * Checks which event sequences on the overlay count as a tap: a click closes it only after a
 * pointerdown or touchstart on the same layer.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { HandleHoleOverlay } from '../HandleHoleOverlay'

test.each([
  ['a tap counts', ['pointerdown', 'touchstart', 'touchend', 'click'], 1],
  ['so does one that has lost its pointer events', ['touchstart', 'touchend', 'click'], 1],
  ['the click of a finger that was down before does not', ['touchend', 'click'], 0],
])('%s', (_, events, times) => {
  const screen = document.body.appendChild(document.createElement('div'))
  const root = createRoot(screen)
  onTestFinished(() => {
    root.unmount()
    screen.remove()
  })
  const close = vi.fn()
  // With no holes there is one layer over the whole area, and `flushSync` has it in the document
  // before the query below.
  flushSync(() => root.render(<HandleHoleOverlay holes={[]} onClick={close} />))
  const layer = screen.querySelector('[data-hole-overlay]')!
  for (const type of events) layer.dispatchEvent(new Event(type, { bubbles: true }))
  expect(close).toHaveBeenCalledTimes(times)
})
