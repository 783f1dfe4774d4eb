/*
 * Starts the app on the migration route and checks that the bookshelf, prepared while another
 * screen is shown, carries a will-change hint that is cleared once the shelf is opened.
 */
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import '../../ui/styles/index.css'
import { nativeBridge } from '../../platform/nativeBridge'
import { navigateTo } from '../../platform/navigation/routeStore'
import { App } from '../App'

test('after a start on a screen that has to load, the warmed bookshelf gives its hint back', async () => {
  vi.spyOn(nativeBridge, 'isNative').mockReturnValue(true)
  location.hash = '#/migrate'
  const host = document.body.appendChild(document.createElement('div'))
  const root = createRoot(host)
  root.render(<App />)
  // Gives undefined while the tab's element is missing, so the later wait for an empty string
  // cannot pass merely because the element is gone.
  const hint = () =>
    host.querySelector<HTMLElement>('[data-tab-page="/bookshelf"]')?.style.willChange

  await expect.poll(hint).toBe('opacity')
  // On a busy machine the shelf's code takes longer to load than the hint to go.
  await import('../../library/shelf/BookshelfScreen')
  navigateTo('/bookshelf')
  await expect.poll(hint).toBe('')
  root.unmount()
})
