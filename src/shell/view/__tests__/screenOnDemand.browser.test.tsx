/*
 * Runs a screen whose first load fails and whose second succeeds through a real React root, with
 * every text the host shows recorded on the way. The steps depend on each other: the failure must
 * be seen and its retry delay must pass before the second visit.
 */
import { type ReactNode, Suspense, startTransition } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import { ErrorBoundary } from '../../ErrorBoundary'
import { ScreenOnDemand } from '../Screen'
import { screenCode } from '../screenCode'

test('a screen keeps the former one in view while it loads, and can be tried again after a failure', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const host = document.body.appendChild(document.createElement('div'))
  const root = createRoot(host)
  // Each load takes the next answer; a third load would find none and throw.
  const answers = [
    () => Promise.reject(new Error('offline')),
    () => new Promise<() => ReactNode>((resolve) => setTimeout(() => resolve(() => 'decks'), 100)),
  ]
  const load = vi.fn(() => answers.shift()!())
  const code = screenCode(load)
  const show = (screen: ReactNode) =>
    startTransition(() =>
      root.render(
        <ErrorBoundary>
          <Suspense fallback="blank">{screen}</Suspense>
        </ErrorBoundary>,
      ),
    )
  const views: string[] = []
  new MutationObserver(() => views.push(host.textContent)).observe(host, {
    childList: true,
    characterData: true,
    subtree: true,
  })

  show('home')
  await waitFor(() => expect(host.textContent).toBe('home'))
  show(<ScreenOnDemand code={code} />)
  await expect.element(page.getByText('页面没有载入，请检查网络后重试')).toBeVisible()
  // React may request the code again while it reports the error, but the rejected promise is kept,
  // so `load` ran once.
  expect(load).toHaveBeenCalledTimes(1)

  // The retry delay of 1000 ms began at the rejection, before the message appeared, so it is over
  // after this wait.
  await new Promise((resolve) => setTimeout(resolve, 1000))
  show('home')
  await page.getByRole('button', { name: '返回首页' }).click()
  await waitFor(() => expect(host.textContent).toBe('home'))
  expect(location.hash).toBe('#/')
  show(<ScreenOnDemand code={code} />)
  await waitFor(() => expect(host.textContent).toBe('decks'))
  // "blank" is the Suspense fallback; seeing it would mean the former screen had been dropped
  // during loading.
  expect(views).not.toContain('blank')
  root.unmount()
})
