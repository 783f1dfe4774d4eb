/*
 * Checks that unsupported formats fail with a message naming them; the comic book maker throws at
 * once, while the other two return a rejected promise.
 */
import { expect, test } from 'vitest'
import { makeComicBook } from '../comic-book'
import { makeFB2 } from '../fb2'
import { makePDF } from '../pdf'

test('formats the engine knows but does not open are refused by name', async () => {
  expect(makeComicBook).toThrow('CBZ/Comic not supported in this lite build')
  await expect(makeFB2()).rejects.toThrow('FB2 not supported in this lite build')
  await expect(makePDF()).rejects.toThrow('PDF not supported in this lite build')
})
