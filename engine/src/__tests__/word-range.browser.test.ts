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
  let offset = new DOMParser().parseFromString(marked, 'text/html').body.textContent.indexOf('|')
  while (walker.nextNode() && (walker.currentNode as Text).length < offset) {
    offset -= (walker.currentNode as Text).length
  }
  const letter = doc.createRange()
  letter.setStart(walker.currentNode, offset - 1)
  letter.setEnd(walker.currentNode, offset)
  const { left, width, top, height } = letter.getBoundingClientRect()
  const word = getWordRangeAtPoint(doc, left + width / 3, top + height / 2)
  expect(doc.getSelection()?.rangeCount).toBe(0)
  return word?.toString()
}

test.each([
  ["They do|n't know.", "don't"],
  ['They do|n’t know.', 'don’t'],
  ['They don’|t know.', 'don’t'],
  ['‘They sa|il’ ’twas said', 'sail'],
  ['the <span class="tcl-2">sh|ip</span>’s <span class="tcl-3">boat</span>', 'ship’s'],
  ['at <span class="tcl-2">eight</span> o’<span class="wlm-1">cl|ock</span>', 'o’clock'],
  ['a state-of-the-a|rt ship', 'state-of-the-art'],
  ['the ship|, at last', 'ship'],
  ['<b>Res</b>ilien|ce wins', 'ilience'],
  ['“É|tude”', 'Étude'],
  ['one &nbsp; &nbsp;| &nbsp; two', undefined],
  ['<div data-nuvik-no-lookup><span>chi|p</span></div>', undefined],
])('a tap on %s', (marked, word) => {
  expect(tap(marked)).toBe(word)
})
