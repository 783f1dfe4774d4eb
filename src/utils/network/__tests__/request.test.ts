/*
 * Covers the two time rules of requests: `fetchWithTimeout` limits the wait for an answer but not
 * the reading of its body, while `readLongBody` limits the silence between chunks. The caller's
 * signal must work in both phases of a fetch.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, test, vi } from 'vitest'
import { sleep } from '../../async'
import { DEFAULT_FETCH_TIMEOUT_MS, fetchWithTimeout, readLongBody } from '../request'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a request that gets no answer ends by its time or by the caller', async () => {
  vi.stubGlobal('fetch', (_url: string, { signal }: { signal: AbortSignal }) => {
    // A signal that has already aborted fires no further event, so without this line the last
    // request of the test would hang.
    signal.throwIfAborted()
    return new Promise((_, reject) =>
      signal.addEventListener('abort', () => reject(signal.reason), { once: true }),
    )
  })
  await expect(fetchWithTimeout('/hangs', {}, 10)).rejects.toMatchObject({ name: 'AbortError' })

  const caller = new AbortController()
  const request = fetchWithTimeout('/hangs', { signal: caller.signal })
  caller.abort(new Error('页面已关闭'))
  await expect(request).rejects.toThrow('页面已关闭')
  await expect(fetchWithTimeout('/hangs', { signal: caller.signal })).rejects.toThrow('页面已关闭')
})

test('an answer may take its time to the end, unless the caller has enough', async () => {
  // Sends the start of a body and never ends it.
  const server = createServer((_, response) => void response.write('{"version":')).listen(0)
  const url = `http://localhost:${(server.address() as AddressInfo).port}`
  // Other timers stay real, since the connection to the server needs them.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const caller = new AbortController()
  const response = await fetchWithTimeout(url, { signal: caller.signal })
  const text = response.text()
  // The answer has begun, so letting the full limit pass must not end the reading; the error has
  // to be the caller's.
  vi.advanceTimersByTime(DEFAULT_FETCH_TIMEOUT_MS)
  caller.abort(new Error('页面已关闭'))
  await expect(text).rejects.toThrow('页面已关闭')
  server.close()
})

// The pause comes before each of three chunks and before the close: 4 × 20 s make 80 s in total,
// yet no single silence is too long, whereas one of 40 s is.
test.each([
  ['a slow download is read to its end', 20_000, 3],
  ['a silent one is given up', 40_000, 'The download has stalled'],
])('%s', async (_, pauseMs, outcome) => {
  vi.useFakeTimers()
  let chunksLeft = 3
  const body = new ReadableStream({
    async pull(stream) {
      await sleep(pauseMs)
      if (chunksLeft-- > 0) stream.enqueue(new Uint8Array(1))
      else stream.close()
    },
  })
  // Handles the rejection before the timers run, so that it is never an unhandled one.
  const read = readLongBody(new Response(body)).then(
    (chunks) => chunks.length,
    (error) => error.message,
  )
  await vi.runAllTimersAsync()
  expect(await read).toBe(outcome)
})
