/*
 * Counts how often the warm-up animates the hidden bookshelf layer, using two bare layers and fake
 * time. Each run builds its own layers, starts the warm-up, moves the clock and stops it again.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { startTabWarmUp } from '../tabWarmUp'

/** How often the hidden bookshelf was repainted in the first second after the start. */
async function repaints({ currentPath = '/', loading = false, input = false }): Promise<number> {
  const layers = new Map(
    ['/', '/bookshelf'].map((path) => {
      const layer = document.body.appendChild(document.createElement('div'))
      layer.style.opacity = path === currentPath ? '1' : '0'
      return [path, layer] as const
    }),
  )
  let count = 0
  const bookshelf = layers.get('/bookshelf')!
  const animate = bookshelf.animate.bind(bookshelf)
  // Counts the call and still passes it on, so the warm-up gets a real `Animation` back.
  bookshelf.animate = (...args) => {
    count++
    return animate(...args)
  }
  if (loading) layers.get(currentPath)!.innerHTML = '<p data-page-skeleton></p>'
  const stop = startTabWarmUp({ layer: (path) => layers.get(path), currentPath: () => currentPath })
  if (input) setTimeout(() => window.dispatchEvent(new KeyboardEvent('keydown')), 700)
  // The clock is moved by 1200 ms at once; the async form also lets promises settle between
  // timers.
  await vi.advanceTimersByTimeAsync(1200)
  stop()
  return count
}

test('the hidden bookshelf is painted ahead, but never in the way of the user', async () => {
  // Fake timers must be in place before `repaints` starts the warm-up, or advancing them would not
  // reach its timers.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  expect(await repaints({})).toBe(1)
  expect(await repaints({ currentPath: '/bookshelf' })).toBe(0)
  expect(await repaints({ loading: true })).toBe(0)
  expect(await repaints({ input: true })).toBe(0)
})
