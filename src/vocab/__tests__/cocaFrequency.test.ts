/*
 * Checks that a failed load of the frequency table leaves nothing behind, that later loads share a
 * single table, and which headword a form is reduced to.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { getCocaFrequency, loadCocaFrequency } from '../cocaFrequency'
import { bestLemma } from '../cocaLemma'

afterEach(() => vi.unstubAllGlobals())

test('an error answer is not kept as the table; the real one is fetched once', async () => {
  // Two answers are queued, so a third request would get undefined instead of a response.
  const fetchMock = vi
    .fn<typeof fetch>()
    .mockResolvedValueOnce(Response.json({ error: 'busy' }, { status: 503 }))
    .mockResolvedValueOnce(Response.json({ the: { r: 1, d: 'X' } }))
  vi.stubGlobal('fetch', fetchMock)
  await expect(loadCocaFrequency()).rejects.toThrow('503')
  expect(getCocaFrequency()).toBeNull()

  const [table, same] = await Promise.all([loadCocaFrequency(), loadCocaFrequency()])
  expect(same).toBe(table)
  expect(await loadCocaFrequency()).toBe(table)
  // A plain object would return the inherited Object function for "constructor", and a book
  // containing that word would find a false entry.
  expect([table.the?.r, table.constructor]).toEqual([1, undefined])
})

test.each([
  ['Happily', 'happy'],
  ['family', 'family'],
  ['leaves', 'leave'],
  ['a', null],
  ['constructor', null],
])('the best lemma of "%s" is %s', (form, lemma) => {
  // "happy" at 700 beats "happily" at 4000, while "leave" and "leaf" tie at 160, so that case also
  // fixes who wins a tie. "a" gives null although it has a rank.
  const ranks = { a: 4, happy: 700, happily: 4000, family: 150, leave: 160, leaf: 160 }
  const table = Object.fromEntries(Object.entries(ranks).map(([word, r]) => [word, { r, d: 'X' }]))
  expect(bestLemma(form, table)).toBe(lemma)
})
