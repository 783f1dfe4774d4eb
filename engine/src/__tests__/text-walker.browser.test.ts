/*
 * Walks parsed pages and compares the text pieces that textWalker hands to its callback, first for
 * whole documents, then for ranges. The last test puts the walker under searchMatcher, which must
 * find words across element borders and return them as ranges.
 */
import { expect, test } from 'vitest'
import { searchMatcher } from '../search'
import { textWalker } from '../text-walker'

function page(body: string): Document {
  return new DOMParser().parseFromString(body, 'text/html')
}

/**
 * The callback returns the texts untouched, so the result shows which text nodes were visited and
 * in what order.
 */
const textsOf = (walked: Node | Range) => [...textWalker(walked, (texts) => texts)]

test('only the text of the book is walked', () => {
  const doc = page(
    `<title>no</title><p>re<b>sili</b>ence<style>no</style><SCRIPT>no</SCRIPT> </p><!-- no -->
    <span class="a translated-text"><i>no</i></span>`,
  )
  expect(textsOf(doc).join('|')).toBe('re|sili|ence| |\n    ')
  const svg = new DOMParser().parseFromString(
    '<svg xmlns="http://www.w3.org/2000/svg"><text>drawn<![CDATA[ raw]]></text></svg>',
    'image/svg+xml',
  )
  expect(textsOf(svg)).toEqual(['drawn', ' raw'])
})

test('a range holds the texts that begin in it', () => {
  const doc = page('<p>one<b>two</b>three</p>')
  const range = doc.createRange()
  range.setStart(doc.querySelector('p')!.firstChild!, 1)
  range.setEnd(doc.querySelector('p')!.lastChild!, 2)
  // 'one' is left out because the range starts behind its first letter; 'three' counts although
  // the range ends inside it.
  expect(textsOf(range)).toEqual(['two', 'three'])
  range.setStart(doc.querySelector('b')!.firstChild!, 0)
  range.setEnd(doc.querySelector('b')!.firstChild!, 1)
  expect(textsOf(range)).toEqual(['two'])
})

test('matches become ranges, by the rules of the page’s own language', () => {
  const doc = page('<body lang="tr"><p>An <b>IR</b>IS <i>iris</i></p>')
  const search = searchMatcher(textWalker, { defaultLocale: 'en', matchDiacritics: true })
  const [match, ...others] = search(doc, 'iris')
  expect(match?.range.toString()).toBe('iris')
  expect(others).toEqual([])
  doc.body.lang = ''
  expect([...search(doc, 'iris')].map(({ range }) => range.toString())).toEqual(['IRIS', 'iris'])
})
