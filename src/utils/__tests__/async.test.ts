/*
 * Tests the helpers that share, queue and limit asynchronous work. The tests use real timers with
 * waits of a few milliseconds and record the order of events in arrays or a variable.
 */
import { expect, test } from 'vitest'
import { createSerialQueue, shareNextRun, singleFlight, sleep, withTimeout } from '../async'

test('calls share a running flight by key, and a failed one is not kept', async () => {
  const started: string[] = []
  const load = singleFlight(
    async (name: string) => {
      started.push(name)
      if (name === 'bad') throw new Error(name)
    },
    (name) => name,
  )
  // All four calls are made before any flight ends, so each name starts once.
  await Promise.allSettled(['a', 'a', 'bad', 'bad'].map((name) => load(name)))
  // The failed flight has left the map by now, so this call starts "bad" a second time.
  await Promise.allSettled([load('bad')])
  expect(started).toEqual(['a', 'bad', 'bad'])
})

test('calls share the next run, never one that has begun', async () => {
  let state = 'old'
  const read = shareNextRun(async () => {
    const seen = state
    await sleep(5)
    return seen
  })
  const early = [read(), read()]
  // Lets the first run begin and read 'old'. Without this pause the state would change first, and
  // all four calls would share one run.
  await sleep(1)
  state = 'new'
  const late = [read(), read()]
  expect(early[0]).toBe(early[1])
  expect(late[0]).toBe(late[1])
  expect(await Promise.all([early[0], late[0]])).toEqual(['old', 'new'])
})

test('a queued task waits for the one before, also when that fails', async () => {
  const enqueue = createSerialQueue()
  const ended: string[] = []
  const first = enqueue(async () => {
    await sleep(5)
    ended.push('first')
    throw new Error('failed')
  })
  await Promise.allSettled([first, enqueue(async () => ended.push('second'))])
  expect(ended).toEqual(['first', 'second'])
  await expect(first).rejects.toThrow('failed')
})

test('a wait that never ends gives way to the time-out', async () => {
  expect(await withTimeout(new Promise(() => {}), 1, () => 'late')).toBe('late')
  // The time-out's timer is cleared once the value wins, so it doesn't linger for a minute.
  expect(await withTimeout(Promise.resolve('soon'), 60_000, () => 'late')).toBe('soon')
})
