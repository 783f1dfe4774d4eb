/*
 * Registers the service worker by hand, sends public and private requests past it, then looks into
 * its cache and opens the site without a network.
 */
import { expect, test } from '@playwright/test'
import { TEST_ACCOUNTS } from '../../server/testAccounts'

test('a browser that registers the worker opens the site offline, without private answers', async ({
  page,
  context,
}) => {
  await page.goto('/')
  expect(await page.evaluate(async () => navigator.serviceWorker.getRegistration())).toBeUndefined()
  await page.evaluate(async () => {
    // A cache under another name must be gone later, when only sorbalith-v1 may be left.
    await caches.open('older')
    await navigator.serviceWorker.register('/sw.js')
    await navigator.serviceWorker.ready
  })
  // The reload lets the worker control the page, so that the requests below pass through it.
  await page.reload()
  await page.evaluate(async (account) => {
    const body = JSON.stringify(account)
    const session = await fetch('/api/v1/auth/email/login', { method: 'POST', body })
    const headers = { Authorization: `Bearer ${(await session.json()).token}` }
    const answers = [
      await fetch('/api/v1/auth/me', { headers }),
      await fetch('/version.json'),
      await fetch('/v1/nowhere'),
    ]
    if (answers.map(({ status }) => status).join() !== '200,200,404') throw new Error('no answers')
  }, TEST_ACCOUNTS[0]!)

  const cached = () =>
    page.evaluate(async () => {
      const requests = await (await caches.open('sorbalith-v1')).keys()
      return requests.map(({ url }) => new URL(url).pathname)
    })
  // A cache entry may be written after its answer has arrived. Waiting for the public file first
  // gives the check for private paths something to stand on.
  await expect.poll(cached).toContain('/version.json')
  const kept = await cached()
  expect(kept.filter((path) => /^\/(api\/v1\/auth|v1)\//.test(path))).toEqual([])
  expect(await page.evaluate(() => caches.keys())).toEqual(['sorbalith-v1'])

  await context.setOffline(true)
  await page.goto('/')
  await expect(page.getByRole('heading', { name: 'Vantrel' })).toBeVisible()
})
