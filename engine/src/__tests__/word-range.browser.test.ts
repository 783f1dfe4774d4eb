/*
 * Checks in a real browser layout which word `getWordRangeAtPoint` finds under a point. In the
 * table a bar follows the tapped letter; `tap` builds the chapter without the bar, measures that
 * letter and looks up a point inside it. The last test looks up points around a paragraph instead.
 * Both go through `chapter`, whose iframe sits in the shared `frame` until the hook removes it
 * after the test.
 */
import { afterEach, expect, test } from 'vitest'
import { getWordRangeAtPoint } from '../word-range'

let frame: HTMLIFrameElement | undefined
afterEach(() => frame?.remove())

function chapter(body: string): Document {
  frame = document.body.appendChild(document.createElement('iframe'))
  const doc = frame.contentDocument!
  doc.body.innerHTML = body
  return doc
}

/** Taps the letter before the bar. */
function tap(marked: string): string | undefined {
  const doc = chapter(marked.replace('|', ''))
  const walker = doc.createTreeWalker(doc.body, NodeFilter.SHOW_TEXT)
  // Parsing first makes an entity such as `&nbsp;` count as one character, as it does in the
  // walked text.
  let offset = new DOMParser().parseFromString(marked, 'text/html').body.textContent.indexOf('|')
  // The comparison is strict, so a bar at the end of a node keeps that node. For `land`, `—`,
  // `an|d` the offset goes 7, 3, 2 and the letter is the `n`.
  while (walker.nextNode() && (walker.currentNode as Text).length < offset) {
    offset -= (walker.currentNode as Text).length
  }
  const letter = doc.createRange()
  letter.setStart(walker.currentNode, offset - 1)
  letter.setEnd(walker.currentNode, offset)
  const { left, width, top, height } = letter.getBoundingClientRect()
  // A third of the width is left of the letter's middle, so the nearest gap between letters is the
  // one before it.
  const word = getWordRangeAtPoint(doc, left + width / 3, top + height / 2)
  // The lookup must not leave a selection behind in the chapter.
  expect(doc.getSelection()?.rangeCount).toBe(0)
  return word?.toString()
}

test.each([
  ["They do|n't know.", "don't"],
  ['They do|n’t know.', 'don’t'],
  ['They don’|t know.', 'don’t'],
  ['‘They sa|il’ ’twas said', 'sail'],
  ['‘They sail,’ ’tw|as said', '’twas'],
  ['the <span class="tcl-2">sh|ip</span>’s <span class="tcl-3">boat</span>', 'ship’s'],
  ['at <span class="tcl-2">eight</span> o’<span class="wlm-1">cl|ock</span>', 'o’clock'],
  ['a state-of-the-a|rt ship', 'state-of-the-art'],
  [
    '<i class="tcl-2">mother</i>-<i class="tcl-1">in</i>-<i class="tcl-1">l|aw</i>',
    'mother-in-law',
  ],
  ['an <i class="wlm-1"><i class="tcl-2">o|ld</i></i>-fashioned ship', 'old-fashioned'],
  ['the <i class="tcl-2">land</i>--<i class="tcl-1">an|d</i> the sea', 'and'],
  ['<i class="tcl-2">land</i>—<i class="tcl-1">an|d</i> the sea', 'and'],
  ['at 9 p|.m. sharp', 'p.m'],
  ['the U.S.A|., he said', 'U.S.A'],
  ['so am I|.The man', 'I'],
  ['have和ha|s的区别', 'has'],
  ['ha|ve和has的区别', 'have'],
  ['have和has的区|别', '的区别'],
  ['<b style="float: left">A</b>l|ice was', 'Alice'],
  ['<b style="float: left">"H|</b><i class="tcl-1">ere</i> is', 'Here'],
  ['<b>O|</b><small>NCE</small> upon', 'ONCE'],
  ['a note<sup>A|</sup> here', 'A'],
  ['<span class="tcl-2">white</span> |<span class="tcl-3">whale</span>', 'white'],
  ['the land--an|d the sea', 'and'],
  ['the ship|, at last', 'ship'],
  ['<b>Res</b>ilien|ce wins', 'ilience'],
  ['“É|tude”', 'Étude'],
  ['a nai\u0308ve| man', 'nai\u0308ve'],
  ['one &nbsp; &nbsp;| &nbsp; two', undefined],
  ['<div data-nuvik-no-lookup><span>chi|p</span></div>', undefined],
])('a tap on %s', (marked, word) => {
  expect(tap(marked)).toBe(word)
})

test('a tap beside the text finds no word', () => {
  const doc = chapter('<p style="margin: 60px 40px; line-height: 2.4">Call me<br>Ishmael</p>')
  const text = doc.createRange()
  text.selectNodeContents(doc.querySelector('p')!)
  const { left, right, top, bottom } = text.getBoundingClientRect()
  const wordAt = (x: number, y: number) => getWordRangeAtPoint(doc, x, y)?.toString()
  const middle = (top + bottom) / 2
  // The middle falls between the two lines, so points 2 px either side of it hit no letter yet
  // must still find the word of their own line.
  expect([wordAt(left + 5, middle - 2), wordAt(left + 5, middle + 2)]).toEqual(['Call', 'Ishmael'])
  const beside = [
    [left - 20, top + 5],
    [right + 20, bottom - 5],
    [left + 5, top - 30],
    [left + 5, bottom + 30],
  ] as const
  expect(beside.map(([x, y]) => wordAt(x, y))).toEqual([undefined, undefined, undefined, undefined])
})
