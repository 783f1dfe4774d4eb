/*
 * Tests in a real browser that copying falls back to execCommand, and reports false when that
 * fails too.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { inputPlace, tellBrowser } from '../../../tests/fixtures/tellBrowser'
import { copyToClipboard } from '../clipboard'

afterEach(() => {
  vi.restoreAllMocks()
})

/** Browsers let a page copy only after a touch of the user. */
async function clickPage(): Promise<void> {
  for (const type of ['mousePressed', 'mouseReleased']) {
    const event = { type, ...inputPlace([5, 5]), button: 'left', clickCount: 1 }
    await tellBrowser('Input.dispatchMouseEvent', event)
  }
}

test('a text is copied by the old command where the clipboard is refused', async () => {
  const copied: string[] = []
  // The text is read during the copy event because the helper's textarea is gone afterwards, as
  // the test also checks.
  const note = () => copied.push(document.querySelector('textarea')?.value ?? '')
  document.addEventListener('copy', note)
  onTestFinished(() => document.removeEventListener('copy', note))
  vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('refused'))
  await clickPage()
  expect(await copyToClipboard('two\nlines')).toBe(true)
  expect(copied).toEqual(['two\nlines'])
  expect(document.querySelector('textarea')).toBeNull()

  // writeText still refuses from the mock above, so now both ways fail.
  vi.spyOn(document, 'execCommand').mockReturnValue(false)
  expect(await copyToClipboard('x')).toBe(false)
})
