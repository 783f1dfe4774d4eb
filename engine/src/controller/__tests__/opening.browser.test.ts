import { expect, test } from 'vitest'
import { openInFrame } from '../../../../tests/fixtures/readerFrame'

test('opens a book and tells the app', async () => {
  const reader = await openInFrame('/books/the-last-ferry.epub')
  expect(reader.chapter().doc.body.textContent).toBeTruthy()
})
