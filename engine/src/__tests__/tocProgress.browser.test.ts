/*
 * Feeds TOCProgress a small table of contents over three sections and asks which entry is in force
 * for a section index and a visible range. Awkward entries are mixed in: a link that cannot be
 * split, a fragment that does not exist and headings without a link. init has to finish before
 * getProgress is asked, which openToc takes care of.
 */
import { expect, test, vi } from 'vitest'
import { TOCProgress } from '../progress'
import type { TocItem } from '../shared/book'

const doc = new DOMParser().parseFromString(
  '<p id="start">One</p><p>Two</p><p id="b">Three</p><p>Four</p>',
  'text/html',
)
const toc: TocItem[] = [
  { label: 'A', href: 'one' },
  { label: 'broken', href: '%' },
  { label: 'B', href: 'one#b', subitems: [{ label: 'lost', href: 'one#missing' }] },
  { label: 'C', href: 'three' },
]

async function openToc(items = toc) {
  const progress = new TOCProgress()
  await progress.init({
    toc: items,
    ids: ['one', 'two', 'three'],
    splitHref: (href) => {
      if (href === '%') throw new URIError('malformed')
      return (href?.split('#') ?? []) as [string?, string?]
    },
    // A link without a fragment stands for the start of its section, so the root element is given.
    getFragment: (document, id) =>
      id ? document.getElementById(id as string) : document.documentElement,
  })
  return progress
}

/** The text of some paragraphs, as the visible range of a page. */
function visible(first: number, last: number): Range {
  const range = doc.createRange()
  range.setStart(doc.querySelectorAll('p')[first]!.firstChild!, 0)
  range.setEnd(doc.querySelectorAll('p')[last]!.firstChild!, 1)
  return range
}

test('the entry in force is the last one that begins before the page ends', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const progress = await openToc()
  const label = (index: number, range?: Range) => progress.getProgress(index, range)?.label
  expect(label(0, visible(0, 1))).toBe('A')
  // The page reaches '#b', so B has begun; its subitem, whose fragment is missing, comes after it
  // and wins.
  expect(label(0, visible(1, 2))).toBe('lost')
  expect(label(1)).toBe('A')
  // Its chapters have the same fragments in them, which say nothing here.
  expect(label(1, visible(0, 1))).toBe('lost')
  expect(label(2, visible(0, 0))).toBe('C')
  // Numbers are given depth first and written to the items themselves: 'lost' inside B takes 3, so
  // C gets 4. The broken entry keeps its number 1.
  expect(toc.map(({ id }) => id)).toEqual([0, 1, 2, 4])
})

test('before the first chapter the first heading without a link counts, not the last', async () => {
  const parts = ['Part 1', 'Part 2'].map((label) => ({ label }))
  const progress = await openToc([...parts, { label: 'C', href: 'three' }])
  expect(progress.getProgress(0, visible(0, 1))?.label).toBe('Part 1')
})

test('a book without entries answers null', async () => {
  expect((await openToc([])).getProgress(0, visible(0, 0))).toBeNull()
})
