/*
 * Runs CFIs against parsed documents in both directions, from ranges and elements to CFIs and
 * back. Spans that merely colour or mark words must not shift a position, so several cases compare
 * a plain page with a marked one. Fixed cases pin single slots and errors, and the last test
 * repeats the round trip over seeded random marks and ranges.
 */
import { expect, test } from 'vitest'
import { fromElements, fromRange, parse, toElement, toRange } from '../../epubcfi'
import { markSomeText, numbersFrom, randomRange } from './randomRanges'

/**
 * Parsing as XML keeps CDATA sections as nodes of their own and lets a self-closed p be empty. The
 * head takes slot 2, so CFIs into the body begin with /4.
 */
function page(body: string): Document {
  return new DOMParser().parseFromString(
    `<html xmlns="http://www.w3.org/1999/xhtml"><head><title>t</title></head><body>${body}</body></html>`,
    'application/xhtml+xml',
  )
}

/**
 * Describes boundaries by text or element name, because nodes of two documents are never
 * identical.
 */
const ends = (range: Range) => [
  range.startContainer.nodeValue ?? range.startContainer.nodeName,
  range.startOffset,
  range.endContainer.nodeValue ?? range.endContainer.nodeName,
  range.endOffset,
]

test('a marked word has the position it has without the mark', () => {
  const plain = page('<p>Hello brave world</p>')
  const marked = page(
    '<p>Hello <span class="tcl-3"><span class="wlm-2">brave</span></span> world</p>',
  )
  const cfi = 'epubcfi(/4/2,/1:6,/1:11)'
  const word = toRange(marked, parse(cfi))
  // "Hello " ends at 6, where "brave" begins. A range start takes the text behind such a seam,
  // giving offset 0 in "brave"; the end at 11 stays in "brave" as 11 - 6 = 5.
  expect(ends(word)).toEqual(['brave', 0, 'brave', 5])
  expect(ends(toRange(plain, parse(cfi)))).toEqual([
    'Hello brave world',
    6,
    'Hello brave world',
    11,
  ])
  expect(fromRange(word)).toBe(cfi)

  const mark = marked.querySelector('.tcl-3')!
  // These boundaries count the mark's children, 0 and 1, and must be translated to its first and
  // last text before offsets make sense.
  word.selectNodeContents(mark)
  expect(fromRange(word)).toBe(cfi)
  word.collapse(true)
  expect(fromRange(word)).toBe('epubcfi(/4/2/1:6)')
})

// A span that is looked through leaves "b" at offset 1 of the paragraph's text; one that counts as
// content takes slot 2. Two classes that are each ignored alone can count as content together.
test.each([
  ['word tcl-3', 'epubcfi(/4/2/2/1:0)'],
  ['nuvik-tw tcl-3', 'epubcfi(/4/2/2/1:0)'],
  ['nuvik-tw', 'epubcfi(/4/2/1:1)'],
  ['hljs-keyword', 'epubcfi(/4/2/2/1:0)'],
  ['nuvik-code hljs-keyword', 'epubcfi(/4/2/1:1)'],
  ['wlm-2 wlm-rec', 'epubcfi(/4/2/1:1)'],
])('a span of class "%s"', (className, cfi) => {
  const doc = page(`<p>a<span class="${className}">b</span></p>`)
  const range = doc.createRange()
  range.setStart(doc.querySelector('span')!.firstChild!, 0)
  expect(fromRange(range)).toBe(cfi)
})

// Slots of the paragraph: 2 is b, 4 is i, 1, 3 and 5 are empty text places, 0 and 6 lie outside
// it. A slot that does not exist ends the walk at the last node reached, and a known id wins
// before any step is followed.
test.each([
  ['/4/2/0', 'before the paragraph', ['body', 0, 'body', 0]],
  ['/4/2/1', 'before its first child', ['b', 0, 'b', 0]],
  ['/4/2/3', 'between two elements', ['p', 0, 'p', 0]],
  ['/4/2/5', 'behind its last child', ['i', 0, 'i', 0]],
  ['/4/2/6', 'behind the paragraph', ['body', 1, 'body', 1]],
  ['/4/2/40/1:3', 'beyond the children', ['p', 0, 'p', 0]],
  ['/4/2/', 'without a number', ['p', 0, 'p', 0]],
  ['/4/40/2[named]', 'an id that moved', ['i', 0, 'i', 0]],
])('%s: %s', (cfi, _, expected) => {
  const doc = page('<p><b>x</b><!-- no slot --><i id="named">y</i></p>')
  expect(ends(toRange(doc, parse(cfi)))).toEqual(expected)
})

test('a text step without offset is the start of its text, marked or not', () => {
  for (const body of ['<p>one two</p>', '<p>one <span class="tcl-1">two</span></p>']) {
    const range = toRange(page(body), parse('/4/2/1'))
    expect([range.collapsed, range.startOffset, range.startContainer.nodeValue?.[0]]).toEqual([
      true,
      0,
      'o',
    ])
  }
})

// The pattern tells these deliberate errors from a chance TypeError. Step 2 after a text offset
// leads into text, and the hr has no children to enter.
test.each(['/4/2/1:3/2', '/4/4/2', ''])('%j names no place and says so', (cfi) => {
  expect(() => toRange(page('<p>text</p><hr/>'), parse(cfi))).toThrow(/^CFI/)
})

test('spine items are found by the CFIs made for them', () => {
  const spine =
    '<package><metadata/><manifest/><spine><itemref id="a"/> <itemref/></spine></package>'
  const doc = new DOMParser().parseFromString(spine, 'text/xml')
  const items = [...doc.querySelectorAll('itemref')]
  const cfis = fromElements(items)
  expect(cfis).toEqual(['epubcfi(/6/2[a])', 'epubcfi(/6/4)'])
  for (const [i, cfi] of cfis.entries()) {
    // Flattening strips the outer array, so index 0 is the path's first level.
    expect(toElement(doc, [parse(cfi)].flat()[0] as never)).toBe(items[i])
  }
})

test('every range of a chapter keeps its CFI and its text while words gain and lose marks', () => {
  const random = numbersFrom(7)
  const body = `text in the body <div>start <p id="one">The <b>quick</b><i>brown</i> fox 🦊 jumps<br/>
    over<!-- note -->the lazy dog</p><p/> tail <![CDATA[raw <text>]]> end</div><ul><li>1</li><li>2 two</li></ul>`
  const plain = page(body)
  const marked = page(body)
  for (let round = 0; round < 40; round += 1) {
    markSomeText(marked, random)
    for (let pick = 0; pick < 20; pick += 1) {
      const chosen = randomRange(plain, random)
      const cfi = fromRange(chosen)
      const found = toRange(marked, parse(cfi))
      expect(found.toString()).toBe(chosen.toString())
      expect(fromRange(found)).toBe(cfi)
      // Collapsed ranges are exempt: at offset 0 of the CDATA text the end resolves to the end of
      // the text before it, and setting that end pulls the start back too.
      if (!chosen.collapsed) expect(ends(toRange(plain, parse(cfi)))).toEqual(ends(chosen))
    }
  }
})
