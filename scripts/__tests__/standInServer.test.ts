import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { createServer as createVite } from 'vite'
import { expect, test } from 'vitest'
import { standInServer } from '../standInServer'

test('the first requests, however many at once, reach one server', async () => {
  const vite = await createVite({
    configFile: false,
    logLevel: 'error',
    optimizeDeps: { noDiscovery: true },
    server: { middlewareMode: true, ws: false },
    plugins: [standInServer({ forTests: true })],
  })
  const site = createServer(vite.middlewares).listen(0)
  try {
    const url = `http://localhost:${(site.address() as AddressInfo).port}`
    const send = (email: string) =>
      fetch(`${url}/api/v1/auth/email/code`, {
        method: 'POST',
        body: JSON.stringify({ email, purpose: 'register' }),
      })
    const readers = ['a@example.com', 'b@example.com', 'c@example.com']
    // All three requests leave before any answer is awaited; a code kept by a second server would
    // be missing when it is read below.
    await Promise.all(readers.map(send))
    const codes = readers.map(async (email) => (await fetch(`${url}/__test/codes/${email}`)).json())
    expect(await Promise.all(codes)).toEqual(
      readers.map(() => ({ code: expect.stringMatching(/^\d{6}$/) })),
    )
  } finally {
    site.close()
    await vite.close()
  }
})
