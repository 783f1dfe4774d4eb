/*
 * Runs watchMissingCode against stubbed browser globals and checks that a script failing again
 * reloads the page after a press, and not before one.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { watchMissingCode } from '../missingCode'

afterEach(() => vi.unstubAllGlobals())

test('a script that never comes reloads the page only for somebody who taps', async () => {
  const page = new EventTarget()
  const reload = vi.fn()
  vi.stubGlobal('window', page)
  // Without userActivation the watch falls back on the pointerdown it has seen itself.
  vi.stubGlobal('navigator', {})
  vi.stubGlobal('location', { pathname: '/', reload })
  vi.stubGlobal('fetch', async () => new Response())
  watchMissingCode()
  const fail = async () => {
    page.dispatchEvent(
      Object.assign(new Event('vite:preloadError'), { payload: new Error('a.js') }),
    )
    // The handler awaits a fetch before it reloads; one timer turn lets those promise steps
    // finish.
    await new Promise((resolve) => setTimeout(resolve))
  }

  await fail()
  await fail()
  expect(reload).not.toHaveBeenCalled()
  page.dispatchEvent(new Event('pointerdown'))
  await fail()
  expect(reload).toHaveBeenCalledOnce()
})
