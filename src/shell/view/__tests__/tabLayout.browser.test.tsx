/*
 * Drives `TabLayout` with a small page that hides and shows the bar through the context and
 * navigates in a memory router. Each step clicks one button, then waits until path and bar are
 * both as expected, so the steps build on the state left by the one before.
 */
import { use } from 'react'
import { createRoot } from 'react-dom/client'
import { MemoryRouter, useLocation, useNavigate } from 'react-router-dom'
import { expect, onTestFinished, test } from 'vitest'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import { TabBarContext } from '../../../platform/navigation/tabBarContext'
import { TabLayout } from '../TabLayout'

function Page() {
  const { setHide } = use(TabBarContext)
  const navigate = useNavigate()
  return (
    <>
      <output>{useLocation().pathname}</output>
      <button type="button" id="hide" onClick={() => setHide(true)} />
      <button type="button" id="show" onClick={() => setHide(false)} />
      <button type="button" id="leave" onClick={() => navigate('/staging')} />
      <button type="button" id="return" onClick={() => navigate('/')} />
    </>
  )
}

test('a page takes the tab bar away until it gives it back or the user leaves the tabs', async () => {
  const host = document.body.appendChild(document.createElement('div'))
  const root = createRoot(host)
  onTestFinished(() => {
    root.unmount()
    host.remove()
  })
  root.render(
    <MemoryRouter>
      <TabLayout>
        <Page />
      </TabLayout>
    </MemoryRouter>,
  )
  // Reads path and bar together, so a bar that is right for the wrong path does not pass.
  const shown = () => [
    host.querySelector('output')?.textContent,
    host.querySelector('.tab-bar') !== null,
  ]
  await waitFor(() => expect(shown()).toEqual(['/', true]))
  // The second "hide" is not undone by "show" before leaving. The bar on "return" therefore proves
  // that leaving the tabs reset the request.
  for (const [action, path, hasBar] of [
    ['hide', '/', false],
    ['show', '/', true],
    ['hide', '/', false],
    ['leave', '/staging', false],
    ['return', '/', true],
  ] as const) {
    host.querySelector<HTMLElement>(`#${action}`)!.click()
    await waitFor(() => expect(shown()).toEqual([path, hasBar]))
  }
})
