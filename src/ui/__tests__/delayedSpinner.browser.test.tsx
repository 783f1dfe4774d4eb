/*
 * Checks when the spinner of `useDelayedSpinner` comes and goes, on a fake clock that moves only
 * as the test says.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useDelayedSpinner } from '../delayedIndicator'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function Work({ busy }: { busy: boolean }) {
  return useDelayedSpinner(busy) && 'spinner'
}

test('only the first wait is spared a spinner; a later one shows it at once', () => {
  const page = document.createElement('div')
  const root = createRoot(page)
  const work = (busy: boolean, ms: number) => {
    // Committing first lets the component set its timers before the clock moves.
    flushSync(() => root.render(<Work busy={busy} />))
    flushSync(() => vi.advanceTimersByTime(ms))
    return page.textContent
  }
  // Hidden at 170 ms, shown by 200; after the work ends, still there at 290 ms and gone by 310.
  expect([work(true, 170), work(true, 30), work(false, 290), work(false, 20)]).toEqual([
    '',
    'spinner',
    'spinner',
    '',
  ])
  expect([work(true, 1), work(false, 310), work(false, 20)]).toEqual(['spinner', 'spinner', ''])
  root.unmount()
})
