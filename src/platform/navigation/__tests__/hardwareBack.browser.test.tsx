/*
 * Drives the back button through a fake native bridge whose listeners sit in a set that the test
 * can fire and count. A page and the sheet inside it are rendered for real, and a mock navigator
 * records where a press leads. Each press goes through the registered listeners to the sheet
 * first, and to the page's fallback once no sheet is open.
 */
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import { nativeBridge } from '../../nativeBridge'
import { useHardwareBack } from '../hardwareBack'
import { useCloseOnBack } from '../overlayEvent'
import { registerNavigator } from '../routeStore'

type Listener = (state: { isActive: boolean }) => void

const listeners = new Set<Listener>()
nativeBridge.isNative = () => true
nativeBridge.app = {
  ...nativeBridge.app,
  addListener: async (_event: string, listener: Listener) => {
    listeners.add(listener)
    return { remove: async () => void listeners.delete(listener) }
  },
}

/** The native side calls each listener in a task of its own, so React may draw between them. */
async function pressBack(): Promise<void> {
  // Iterates over a copy, since a redraw during the wait may add or remove listeners.
  for (const listener of [...listeners]) {
    flushSync(() => listener({ isActive: true }))
    // Also gives the handler time to get past its own await before the test looks at the
    // navigator.
    await new Promise((done) => setTimeout(done))
  }
}

function Sheet({ open, onClose }: { open: boolean; onClose: () => void }) {
  useCloseOnBack(open, onClose)
  return open && 'sheet'
}

function Page() {
  const [open, setOpen] = useState(true)
  useHardwareBack('/settings')
  return <Sheet open={open} onClose={() => setOpen(false)} />
}

test('one press closes a sheet and stays on its page, the next one leaves', async () => {
  const navigate = vi.fn()
  registerNavigator(navigate)
  const host = document.createElement('div')
  const root = createRoot(host)
  root.render(<Page />)
  await waitFor(() => expect(host.textContent).toBe('sheet'))
  // The listener is registered in an effect, which may run after the text is already drawn.
  await waitFor(() => expect(listeners.size).toBeGreaterThan(0))

  await pressBack()
  expect([host.textContent, navigate.mock.calls]).toEqual(['', []])
  await pressBack()
  // The options also carry an undefined `state`, which toEqual treats as absent.
  expect(navigate.mock.calls).toEqual([['/settings', { replace: true }]])

  root.unmount()
  // Removal goes through the promise of the registration, so it completes after unmount returns.
  await waitFor(() => expect(listeners.size).toBe(0))
})
