/*
 * Pins down which text `buildSnapshotFromRange` keeps around a range and where its highlight
 * offsets fall. `snapshotOf` parses each body as a document of its own, puts the range over the
 * first child of "t" and returns the snapshot beside the slice between `hlStart` and `hlEnd`, so a
 * wrong offset shows as wrong text.
 */
import { expect, test } from 'vitest'
import { buildSnapshotFromRange } from '../contextSnapshot'

const paragraphs = (...texts: string[]) => texts.map((text) => `<p>${text}</p>`).join('')
/**
 * With 1400 characters, the row of long paragraphs would come to 4205 in full, so the farthest one
 * is dropped and 2803 remain, under the limit of 3000.
 */
const long = 'x'.repeat(1400)

/** Takes the snapshot of the text inside the element with the id "t". */
function snapshotOf(body: string) {
  const doc = new DOMParser().parseFromString(body, 'text/html')
  const range = doc.createRange()
  // Mostly a text node, but the `<div>` around both paragraphs in the row of joined ones.
  range.selectNodeContents(doc.getElementById('t')!.firstChild!)
  const snapshot = buildSnapshotFromRange(range)!
  const { snapshotText, hlStart, hlEnd } = snapshot
  return { snapshotText, marked: snapshotText.slice(hlStart, hlEnd) }
}

test.each([
  [
    'two neighbours on each side, blank ones not counted',
    paragraphs('1', '2', ' ', '3', '<b> four\n <i id="t">4</i></b>', '&nbsp;', '5', '6', '7'),
    '2\n\n3\n\nfour 4\n\n5\n\n6',
    'four 4',
  ],
  [
    'only siblings of the first block around the text',
    `${paragraphs('1')}<ul><li><span id="t">a</span></li><li>b</li><br>text</ul>`,
    'a\n\nb',
    'a',
  ],
  [
    'verses',
    paragraphs('A<br/>b', 'one,<br/><br><i id="t">two</i>'),
    'A b\n\none, two',
    'one, two',
  ],
  [
    'paragraphs that a selection joins, though nothing parts them in the source',
    `<section id="t"><div>${paragraphs('A.', 'B<i>c</i>')}</div></section>`,
    'A. Bc',
    'A. Bc',
  ],
  ['an inline element without a block', `${paragraphs('1')}<span id="t">a b</span>`, 'a b', 'a b'],
  [
    'an inline element whose words are marked',
    '<span><span class="tcl-3" id="t">a</span> b</span>',
    'a b',
    'a b',
  ],
  [
    'a paragraph behind long ones',
    paragraphs(long, `${long}${long}`, '<span id="t">3</span>'),
    `${long}${long}\n\n3`,
    '3',
  ],
])('%s', (_, body, snapshotText, marked) => {
  expect(snapshotOf(body)).toEqual({ snapshotText, marked })
})

test('of a paragraph that is too long the part around the word is taken', () => {
  // Together 11704 characters with "word", so the paragraph alone exceeds the limit.
  const [before, after] = ['before '.repeat(900), ' after'.repeat(900)]
  const { snapshotText, marked } = snapshotOf(
    paragraphs('1', `${before}<i id="t">word</i>${after}`, '3'),
  )
  // Whole words at both ends, and neither neighbour.
  expect(snapshotText).toMatch(/^(before )+word( after)+$/)
  expect(snapshotText.length).toBeGreaterThan(2980)
  expect(snapshotText.length).toBeLessThanOrEqual(3000)
  expect(marked).toBe(snapshotText)
})
