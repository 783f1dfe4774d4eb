/*
 * Checks the list hook in a real browser with a replaced fetch: paging, changing the sort order,
 * and what a 401 does to the session. A probe component exposes the hook's latest result, and each
 * list request stays pending until the test answers it by its query string. That lets a test
 * choose the order in which answers arrive.
 */
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { AuthContext, type AuthContextValue } from '../../../platform/account/AuthProvider'
import { getSession, saveSession } from '../../../platform/account/session'
import { useSharedBooks } from '../useSharedBooks'

const user = { id: 'u', email: '', nickname: '', created_at: 0 }

/**
 * Set anew on each render of the probe, so always read it afresh; a copy taken earlier would hold
 * an old state.
 */
let list: ReturnType<typeof useSharedBooks>

function Probe() {
  // The size applies to the first page only: the tests expect limit=2 there and limit=30 for
  // further pages.
  list = useSharedBooks({ pageSize: 2 })
  return null
}

/** Mounts the hook against a server whose answers to list requests the test gives by hand. */
async function mountList() {
  // Saved before mounting, so the hook finds a session from its first render on; it lasts ten
  // minutes.
  await saveSession({ token: 't', expiresAt: Date.now() + 600_000, user })
  const waiting = new Map<string, (response: Response) => void>()
  const fetch = vi.spyOn(window, 'fetch').mockImplementation(async (url) => {
    const query = String(url).split('?')[1]
    // Requests without a query string, such as the leaderboard's, get an empty list at once and
    // need no answer from the test.
    return query
      ? new Promise((resolve) => waiting.set(query, resolve))
      : Response.json({ items: [] })
  })
  const root = createRoot(document.createElement('div'))
  root.render(
    <AuthContext value={{ status: 'authenticated', user } as AuthContextValue}>
      <Probe />
    </AuthContext>,
  )
  onTestFinished(() => {
    root.unmount()
    fetch.mockRestore()
  })
  async function answer(query: string, response: Response) {
    // The request may not have been sent yet when the test wants to answer it, so this waits for
    // it to turn up.
    await expect.poll(() => waiting.has(query)).toBe(true)
    waiting.get(query)!(response)
  }
  return { answer, ids: () => list.items.map(({ id }) => id).join('') }
}

/**
 * One book for each letter: 'ab' gives the ids a and b. The total of 9 stays above what the tests
 * load, so there is more to ask for.
 */
const pageOf = (ids: string) => Response.json({ items: [...ids].map((id) => ({ id })), total: 9 })

test('further pages add only new books, and none to a list that has replaced theirs', async () => {
  const { answer, ids } = await mountList()
  await answer('offset=0&limit=2&sort=fit', pageOf('ab'))
  await expect.poll(ids).toBe('ab')
  list.loadMore()
  await answer('offset=2&limit=30&sort=fit', pageOf('bc'))
  await expect.poll(ids).toBe('abc')

  // Asked for under the old order and left unanswered while the order changes. Its answer, d and
  // e, comes only after the new list zy is in place and must not be added. The next request
  // starting at offset 2 shows that just z and y were counted.
  const late = list.loadMore()
  list.setSort('latest')
  await answer('offset=0&limit=2&sort=latest', pageOf('zy'))
  await expect.poll(ids).toBe('zy')
  await answer('offset=3&limit=30&sort=fit', pageOf('de'))
  await late
  list.loadMore()
  await answer('offset=2&limit=30&sort=latest', pageOf('x'))
  await expect.poll(ids).toBe('zyx')
})

// Only a 401 whose body names the error unauthorized ends the session; a bare 401 leaves the user
// signed in. Both put the list into its error state.
test.each([
  [{ error: 'unauthorized' }, false],
  [{}, true],
])('after a 401 with %j the session stays: %s', async (body, stays) => {
  const { answer } = await mountList()
  await answer('offset=0&limit=2&sort=fit', Response.json(body, { status: 401 }))
  await expect.poll(() => list.status).toBe('error')
  expect(getSession() !== null).toBe(stays)
})
