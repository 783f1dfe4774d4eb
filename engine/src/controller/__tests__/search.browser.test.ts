/*
 * Searches a book of three chapters through the window's `search` function and checks the messages
 * that come of it: progress, hits grouped by chapter, and a last `process` of 1 as the end.
 */
import { expect, test } from 'vitest'
import { buildEpub } from '../../../../tests/fixtures/epub'
import { openInFrame } from '../../../../tests/fixtures/readerFrame'
import type { search } from '../search'

test('tells the hits of each chapter, or of the one being read, and when it is done', async () => {
  const bodies = ['<p>A boat and a boat.</p>', '<p>Nothing.</p>', '<p>The Boat</p>']
  const chapters = bodies.map((body, i) => ({ title: `Part ${i + 1}`, body }))
  const reader = await openInFrame(new Blob([buildEpub({ chapters })]))
  const page = reader.window as typeof reader.window & { search: typeof search }
  const group = (label: string, hits: number) =>
    expect.objectContaining({ label, subitems: Array(hits).fill(expect.anything()) })

  // A blank search must send nothing, since the six messages below all belong to the search for
  // "boat".
  await page.search('  ')
  await page.search(' boat ')
  await expect.poll(() => reader.all('onSearch')).toHaveLength(6)
  // Progress comes before the hits of a chapter. The second chapter has none and so sends no
  // group.
  expect(reader.all('onSearch')).toEqual([
    { process: 1 / 3 },
    group('Part 1', 2),
    { process: 2 / 3 },
    { process: 1 },
    group('Part 3', 1),
    { process: 1 },
  ])
  // Within a single chapter the hits come one by one, without a group around them.
  await page.search('boat', { scope: 'section' })
  await expect.poll(() => reader.all('onSearch')).toHaveLength(9)
  const hit = { cfi: expect.stringMatching(/^epubcfi/), excerpt: expect.anything() }
  expect(reader.all('onSearch').slice(6)).toEqual([hit, hit, { process: 1 }])
})
