/*
 * Mounts the rating button in a browser and checks when a press reaches `onRate`: after a tap,
 * after a long press, and in the light variant. The tests share one host, one React root and one
 * mock, so the mock's calls are cleared before each test and the root is emptied after it.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import { RateButton } from '../RateButton'

const host = document.createElement('div')
const root = createRoot(host)
const onRate = vi.fn()

beforeEach(() => {
  document.body.append(host)
  onRate.mockClear()
})

afterEach(() => root.render(null))

function draw(props: { variant?: 'solid' | 'light'; pressed?: boolean } = {}) {
  const common = { label: '良好', interval: 600, fill: 'green', pressed: false, onRate }
  // Rendering synchronously puts the button into the DOM before the query below looks for it.
  flushSync(() => root.render(<RateButton {...common} {...props} />))
  return host.querySelector('button')!
}

test('a tap rates once, a long press lets its ripple grow first', async () => {
  const button = draw()
  expect(button.textContent).toBe('良好10m')
  await userEvent.click(button)
  await waitFor(() => expect(onRate).toHaveBeenCalledTimes(1))

  button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  await waitFor(() => expect(host.querySelector('[data-hold="held"]')).not.toBeNull())
  button.click()
  // Checked without waiting: the ripple has grown during the hold, so the click must rate at once.
  expect(onRate).toHaveBeenCalledTimes(2)
  await waitFor(() => expect(host.querySelector('.rate-ripple')).toBeNull())
})

test('the study tray does not wait for a ripple', () => {
  const button = draw({ variant: 'light' })
  button.click()
  expect(onRate).toHaveBeenCalledTimes(1)
  draw({ variant: 'light', pressed: true })
  button.click()
  expect(onRate).toHaveBeenCalledTimes(1)
})
