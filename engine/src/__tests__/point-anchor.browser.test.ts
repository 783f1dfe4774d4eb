/*
 * Checks how a point in the text, a collapsed range, finds a character that can be seen: forwards
 * for the place to draw it, backwards for the line before it.
 */
import { expect, test } from 'vitest'
import { pointDrawRange, prevCharRectTop } from '../point-anchor'
import { showChapter } from './chapterFrame'

/**
 * Puts hidden text, a no-break space, an empty element and blanks between the visible words, all
 * of which have to be skipped.
 */
const BODY = `<p id="a">first words</p>
  <p id="b"><i style="display: none">hidden</i>\u00a0second <b></b><em>line</em></p>
  <div id="c"> <p>third</p></div><p id="end"> </p>`

/** A point `offset` characters into the first text of an element, or the element itself. */
function pointAt(doc: Document, id: string, offset?: number): Range {
  const range = doc.createRange()
  const element = doc.getElementById(id)!
  // Sets the point behind the last child, yet the search still begins with the text inside the
  // element.
  if (offset === undefined) range.setStart(element, element.childNodes.length)
  else range.setStart(element.firstChild!, offset)
  range.collapse(true)
  return range
}

test.each([
  ['inside a word', 'a', 2, 'r'],
  ['before a space', 'a', 5, 'w'],
  ['at the end of a paragraph, past hidden text', 'a', 11, 's'],
  ['on an element, wherever in it', 'c', undefined, 't'],
  ['with nothing but blanks after it', 'end', 0, ''],
])('a point %s is drawn at the next character to see', async (_, id, offset, character) => {
  const doc = await showChapter(BODY)
  const point = pointAt(doc, id, offset)
  const drawn = pointDrawRange(doc, point)
  expect(drawn.toString()).toBe(character)
  // Without a visible character the same range object comes back, not a copy.
  if (!character) expect(drawn).toBe(point)
})

test('the line before a point is that of the last character before it', async () => {
  const doc = await showChapter(BODY)
  const top = (id: string) => doc.getElementById(id)!.getBoundingClientRect().top
  // Zero digits allow a difference of less than half a pixel between character and paragraph.
  expect(prevCharRectTop(doc, pointAt(doc, 'a', 6))).toBeCloseTo(top('a'), 0)
  expect(prevCharRectTop(doc, pointAt(doc, 'c', 1))).toBeCloseTo(top('b'), 0)
  expect(prevCharRectTop(doc, pointAt(doc, 'a', 0))).toBeNull()
  // A point on an element, not in a text, has no character before it.
  expect(prevCharRectTop(doc, pointAt(doc, 'c'))).toBeNull()
  expect(prevCharRectTop(null, pointAt(doc, 'a', 6))).toBeNull()
})
