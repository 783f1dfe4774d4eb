/*
 * Checks on a fake clock when `SkeletonGate` shows its content, its skeleton or nothing.
 * `watchLoad` plays one load in steps of 10 ms and notes each change of view, and the table
 * compares these notes with the expected moments. A separate test covers a focused field, which
 * needs a host in the document.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SkeletonGate } from '../SkeletonGate'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

type Gate = Partial<Parameters<typeof SkeletonGate>[0]>

/** What is in view over a load that ends at `readyAt`, as "from what" pairs. */
function watchLoad(readyAt: number, gate: Gate): string[] {
  const host = document.createElement('div')
  const root = createRoot(host)
  const reports: boolean[] = []
  const seen: string[] = []
  const draw = (ready: boolean) =>
    flushSync(() =>
      root.render(
        <SkeletonGate
          ready={ready}
          skeleton={<i>skeleton</i>}
          onSkeletonChange={(shown) => reports.push(shown)}
          {...gate}
        >
          content
        </SkeletonGate>,
      ),
    )
  draw(readyAt === 0)
  for (let now = 0; now <= 1000; now += 10) {
    if (now > 0) flushSync(() => vi.advanceTimersByTime(10))
    // The clock moves first, so a load ending at 150 turns ready at exactly 150. The zero step
    // after it runs timers that this render set without delay.
    if (now === readyAt) draw(true)
    flushSync(() => vi.advanceTimersByTime(0))
    const wrapper = host.firstElementChild!
    const hidden = (wrapper.firstElementChild as HTMLElement).style.display === 'none'
    const view = host.querySelector('i') ? 'skeleton' : hidden ? 'nothing' : 'content'
    expect(wrapper.hasAttribute('data-page-skeleton')).toBe(view === 'skeleton')
    // Only a change is noted, with the time at which it was first seen.
    if (!seen.at(-1)?.endsWith(view)) seen.push(`${now} ${view}`)
  }
  // Content that has been ready once and then is not must not bring the skeleton back, nor cause
  // another report.
  draw(false)
  flushSync(() => vi.advanceTimersByTime(1000))
  expect(host.querySelector('i')).toBeNull()
  expect(reports).toEqual(seen.join().includes('skeleton') ? [false, true, false] : [false])
  root.unmount()
  return seen
}

// The skeleton is due after 180 ms and stays for at least 320, so a load of 200 ms shows content
// only at 180 + 320 = 500. For the home that is 180 + 750 = 930, although it was ready at 300. A
// route waits 80 ms and has no minimum, so it ends with the load at 100.
test.each<[string, number, Gate, string[]]>([
  ['ready at once', 0, {}, ['0 content']],
  ['a short load', 150, {}, ['0 content']],
  ['a short silent load', 150, { silent: true }, ['0 nothing', '150 content']],
  ['a longer load', 200, {}, ['0 content', '180 skeleton', '500 content']],
  ['a page below a tab', 100, { route: true }, ['0 content', '80 skeleton', '100 content']],
  [
    'the home',
    300,
    { silent: true, minVisibleMs: 750 },
    ['0 nothing', '180 skeleton', '930 content'],
  ],
])('%s', (_, readyAt, gate, seen) => {
  expect(watchLoad(readyAt, gate)).toEqual(seen)
})

test('a field in which the user already types stays in view', () => {
  // An element outside the document cannot take the focus, so this host is attached.
  const host = document.body.appendChild(document.createElement('div'))
  const root = createRoot(host)
  flushSync(() =>
    root.render(
      <SkeletonGate ready={false} skeleton={<i>skeleton</i>}>
        <input />
      </SkeletonGate>,
    ),
  )
  const field = host.querySelector('input')!
  flushSync(() => field.focus())
  flushSync(() => vi.advanceTimersByTime(1000))
  expect(host.querySelector('i')).toBeNull()
  expect(document.activeElement).toBe(field)
  root.unmount()
  host.remove()
})
