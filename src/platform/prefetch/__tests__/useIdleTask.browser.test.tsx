/*
 * Renders a component that only calls the hook, and moves faked timers and idle callbacks forward
 * by hand to see when the task runs. The steps share one root, so each starts from the effect the
 * previous one left.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useIdleTask } from '../useIdleTask'

const run = vi.fn()

function Screen({ enabled }: { enabled: boolean }) {
  useIdleTask({ enabled, delayMs: 50, idleTimeoutMs: 20, run })
  return null
}

beforeEach(() => {
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'requestIdleCallback', 'cancelIdleCallback'],
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  run.mockClear()
})

test('a settled screen in view runs its task once, a hidden or left one never', async () => {
  const root = createRoot(document.createElement('div'))
  const show = async (enabled: boolean, ms: number) => {
    flushSync(() => root.render(<Screen enabled={enabled} />))
    await vi.advanceTimersByTimeAsync(ms)
  }
  await show(true, 10)
  await show(false, 100)
  expect(run).not.toHaveBeenCalled()

  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  // The 50 ms timer fires while the page is hidden and isn't set again, so becoming visible later
  // doesn't start the task.
  await show(true, 150)
  visibility.mockRestore()
  await show(true, 100)
  expect(run).not.toHaveBeenCalled()

  // Only a change of the effect's dependencies, here off and on, starts a new delay.
  await show(false, 0)
  await show(true, 200)
  expect(run).toHaveBeenCalledTimes(1)
  root.unmount()
})
