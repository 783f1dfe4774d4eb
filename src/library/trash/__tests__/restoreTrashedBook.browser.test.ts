/*
 * Checks the file input that `restoreTrashedBook` puts on the page for a book without its file.
 */
import { expect, test, vi } from 'vitest'
import type { Book } from '../../../db/database'
import { restoreTrashedBook } from '../restoreTrashedBook'

test('an iPhone, which greys out Kindle files when asked for them, offers all files', async () => {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('iPhone')
  // Not awaited yet, because the promise settles after the cancel event below.
  const outcome = restoreTrashedBook({ format: 'mobi', fileDropped: true } as Book)
  const input = document.querySelector<HTMLInputElement>('input[type=file]')!
  expect(input.accept).toBe('')
  input.dispatchEvent(new Event('cancel'))
  expect(await outcome).toBe('cancelled')
})
