/*
 * Checks how a chapter loses the indents and side margins that most of its blocks share. Each case
 * counts the changed blocks, then verifies that the exceptions kept theirs and that the text
 * stayed the same apart from the kind of its blanks.
 */
import { expect, test } from 'vitest'
import { normalizeParagraphSpacing } from '../paragraph-normalize'
import { showChapter } from './chapterFrame'

const FAKE = '\u00a0'.repeat(3)
const IDEOGRAPHIC = '\u3000\u3000'
const times = (count: number, block: string) => block.repeat(count)

// Six like blocks are enough to show a convention and five are not; four out of eight fail because
// more than half is needed. In the first case 6 of 10 blocks share the indent, and the deeper,
// aligned or quoted lines remain.
test.each([
  {
    name: 'typed indents of the majority become spaces, other lines keep theirs',
    body: `${times(6, `<p>${FAKE} text</p>`)}<p>${FAKE}${FAKE}verse</p><p align="center">${FAKE}middle</p>
      <p style="text-align: end">${FAKE}signed</p><blockquote><p>${FAKE}quote</p></blockquote>`,
    changed: { indentChanged: 6, marginChanged: 0 },
    kept: [`${FAKE}${FAKE}verse`, `${FAKE}middle`, `${FAKE}signed`, `${FAKE}quote`],
  },
  {
    name: 'an indent behind source white space and in nested elements counts',
    body: times(6, `<div>\n  <span>\n<em>${IDEOGRAPHIC}字</em></span></div>`),
    changed: { indentChanged: 6, marginChanged: 0 },
    kept: [],
  },
  {
    name: 'few blocks show no convention',
    body: times(5, `<p style="margin: 0 2em">${FAKE}text</p>`),
    changed: { indentChanged: 0, marginChanged: 0 },
    kept: Array(5).fill(`${FAKE}text`),
  },
  {
    name: 'half of the blocks are no majority',
    body: times(4, `<p style="margin: 0 2em">${FAKE}text</p><p>plain</p>`),
    changed: { indentChanged: 0, marginChanged: 0 },
    kept: Array(4).fill(`${FAKE}text`),
  },
  {
    name: 'side margins of the majority go, containers and exceptions keep theirs',
    body: `<div style="margin: 0 7px">${times(6, '<p style="margin: 0 1em">text</p>')}
      <p style="margin: 0 3em">verse</p></div>`,
    changed: { indentChanged: 0, marginChanged: 6 },
    kept: [],
  },
])('$name', async ({ body, changed, kept }) => {
  const doc = await showChapter(body)
  const text = doc.body.textContent
  const exception = doc.querySelector<HTMLElement>('[style*="3em"]')
  const container = doc.querySelector<HTMLElement>('[style*="7px"]')

  expect(normalizeParagraphSpacing(doc)).toEqual(changed)

  // Maps each blank to one space without merging them, so a blank that was removed or added would
  // show. The text keeps its length, and offsets into it stay valid.
  const blanksAlike = (value: string) => value.replace(/\s/g, ' ')
  expect(blanksAlike(doc.body.textContent)).toBe(blanksAlike(text))
  // The span is included for the case whose text is nested in a div.
  const indented = [...doc.querySelectorAll('p, div > span')]
    .map((block) => block.textContent)
    .filter((line) => /^\s*[\u00a0\u3000]/.test(line))
  expect(indented).toEqual(kept)
  // 3em at the default font size of 16 px.
  if (exception) expect(getComputedStyle(exception).marginLeft).toBe('48px')
  if (container) expect(getComputedStyle(container).marginLeft).toBe('7px')
})
