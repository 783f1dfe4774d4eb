/*
 * Mounts the version gate twice in one run and checks that the second mount lets its content
 * through at once, using the verdict kept from the first.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import { nativeBridge } from '../../../platform/nativeBridge'
import { VersionGate } from '../VersionGate'

test('the gate asks once a run: the way out of a failed page is open at once', async () => {
  const getInfo = vi.fn(async () => ({ id: 'app.dev', version: '2.4.0', build: '90' }))
  nativeBridge.isNative = () => true
  nativeBridge.app = { ...nativeBridge.app, getInfo }
  const open = () => {
    const host = document.createElement('div')
    const root = createRoot(host)
    // Renders synchronously, so the text read right after open is that of the first render.
    flushSync(() => root.render(<VersionGate>闪卡</VersionGate>))
    return host
  }
  const first = open()
  // The blank has a label but no text, so an empty string means that the gate is still waiting.
  expect(first.textContent).toBe('')
  await waitFor(() => expect(first.textContent).toBe('闪卡'))
  expect(open().textContent).toBe('闪卡')
  expect(getInfo).toHaveBeenCalledOnce()
})
