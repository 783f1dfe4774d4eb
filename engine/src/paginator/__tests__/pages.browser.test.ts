/*
 * Pages through one chapter in four layouts and collects the text that each stop reports. Joined
 * without white space, the pieces must equal the chapter's own text, so a lost or repeated word
 * fails.
 */
import { expect, test } from 'vitest'
import { type BookOptions, type Chapter, openBook, prose } from './openBook'

const ways: [string, Partial<Chapter>, BookOptions][] = [
  ['horizontal', {}, {}],
  ['two columns', {}, { width: 1001 }],
  ['right to left', { root: 'dir="rtl"' }, {}],
  ['vertical', { css: 'html { writing-mode: vertical-rl }' }, {}],
]

test.each(ways)('all pages together hold the chapter, %s', async (_, chapter, options) => {
  const body = prose('a', 30)
  const { paginator, reports } = openBook([{ ...chapter, body }], options)
  await paginator.goTo({ index: 0 })
  const texts: string[] = []
  for (;;) {
    texts.push(reports.at(-1)!.range!.toString())
    if (paginator.atEnd) break
    await paginator.next()
  }
  const { doc } = paginator.getContents()[0]!
  const letters = (text: string) => text.replace(/\s+/g, '')
  expect(letters(texts.join(''))).toBe(letters(doc.body.textContent))
  // `pages` counts two more than the pages with text: five such pages would give 7.
  expect(texts.length).toBe(paginator.pages - 2)
  expect(texts.length).toBeGreaterThan(3)
})
