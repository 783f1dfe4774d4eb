/*
 * Draws the whole app with the bookshelf tab swapped for a component that throws, and checks that
 * the failure stays within that tab. The home page, the settings tab and the way back to home must
 * still work.
 */
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import '../../ui/styles/index.css'
import { TAB_PAGES } from '../view/screens'

function Broken(): never {
  throw new Error('书架数据损坏')
}

test('a tab page that cannot be drawn leaves the others usable', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The shared entry is patched in place before the app is imported and drawn, so that loading
  // this tab yields the throwing component.
  Object.assign(TAB_PAGES.find(({ path }) => path === '/bookshelf')!, { load: async () => Broken })
  const host = document.body.appendChild(document.createElement('div'))
  const root = createRoot(host)
  const { App } = await import('../App')
  root.render(<App />)

  const heading = (name: string) => page.getByRole('heading', { name, exact: true })
  // No tab has been pressed yet, so the error has to be logged while home is the page on view.
  await expect.poll(() => console.error).toHaveBeenCalled()
  await expect.element(heading('Vantrel')).toBeVisible()
  await page.getByRole('button', { name: '阅读', exact: true }).click()
  await expect.element(page.getByText('书架数据损坏')).toBeVisible()
  await page.getByRole('button', { name: '设置', exact: true }).click()
  await expect.element(heading('设置')).toBeVisible()
  await page.getByRole('button', { name: '阅读', exact: true }).click()
  await page.getByRole('button', { name: '返回首页' }).click()
  await expect.element(heading('Vantrel')).toBeVisible()
  root.unmount()
})
