/*
 * Tests that fetchWithTimeout ends by its own limit or by the caller's signal, first with a
 * stubbed fetch, then with a local server.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, test, vi } from 'vitest'
import { fetchWithTimeout } from '../request'

afterEach(() => vi.unstubAllGlobals())

test('a request that gets no answer ends by its time or by the caller', async () => {
  vi.stubGlobal('fetch', (_url: string, { signal }: { signal: AbortSignal }) => {
    // A signal that has already aborted fires no further event; the last call of this test depends
    // on this check.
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

test('the signal of the caller also ends an answer that stops halfway', async () => {
  // The answer is begun but never ended, so reading its body hangs.
  const server = createServer((_, response) => void response.write('{"version":')).listen(0)
  const address = `http://localhost:${(server.address() as AddressInfo).port}`
  // TimeoutError comes from the caller's 300 ms signal: the limit of 200 no longer counts once the
  // headers are there.
  const response = await fetchWithTimeout(address, { signal: AbortSignal.timeout(300) }, 200)
  await expect(response.text()).rejects.toMatchObject({ name: 'TimeoutError' })
  server.close()
})
