/*
 * Feeds tables of short inputs to three independent helpers for book text and positions, and
 * compares the results with plain values.
 */
import { expect, test, vi } from 'vitest'
import { resolveFakeSpineCFI } from '../../fakeSpineCfi'
import { decodeCharacterReferences } from '../characterReferences'
import { parseMarkup } from '../parseMarkup'

test.each([
  ['Tom &amp; Jerry', 'Tom & Jerry'],
  [
    ' &#x201C;A &lt;b&gt; <i>c</i></pre>&#8221; &unknown; & ',
    ' “A <b> <i>c</i></pre>” &unknown; & ',
  ],
  ['&amp;amp;', '&amp;'],
])('%j reads as %j', (text, decoded) => {
  expect(decodeCharacterReferences(text)).toBe(decoded)
})

// Well-formed text in the XHTML namespace is read as XML, the other rows as HTML with one warning.
// In the last row, an HTML parser left to itself would ignore the slash of the title and swallow
// the body as its text.
test.each([
  [
    '<html xmlns="http://www.w3.org/1999/xhtml"><body><p>one<br/>two</p></body></html>',
    'application/xhtml+xml',
  ],
  ['<html xmlns="http://www.w3.org/1999/xhtml"><body><p>one<br>two</p></body></html>', 'text/html'],
  ['<html><body><p>one<br/>two</p></body></html>', 'text/html'],
  [
    '<html><head><title/><script src="a.js" /></head><body><p>one<br>two</p></body></html>',
    'text/html',
  ],
])('%s is read as %s', (text, type) => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const parsed = parseMarkup(text)
  expect([parsed.type, parsed.doc.body.textContent]).toEqual([type, 'onetwo'])
  expect(warn).toHaveBeenCalledTimes(type === 'text/html' ? 1 : 0)
  warn.mockRestore()
})

// The second step picks the section: 4 / 2 - 1 gives index 1, while the odd 3 names none and 6
// gives 2, past the end of a book of two.
test.each([
  ['epubcfi(/6/4!/4/2/1:3)', 1],
  ['epubcfi(/6/4!/4/2,/1:3,/1:5)', 1],
  ['epubcfi(/6/3!/4)', undefined],
  ['epubcfi(/6/6!/4)', undefined],
  ['epubcfi(:5)', undefined],
])('%s names section %s of a book of two', (cfi, index) => {
  const target = resolveFakeSpineCFI(cfi, 2)
  expect(target?.index).toBe(index)
  if (!target) return
  const doc = new DOMParser().parseFromString('<body><p>a word</p></body>', 'text/html')
  const range = (target.anchor as (doc: Document) => Range)(doc)
  expect([range.startContainer.nodeValue, range.startOffset]).toEqual(['a word', 3])
})
