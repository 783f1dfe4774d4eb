import { isElement, isText } from '../nodeKinds'
import { BLOCKS } from './blockBreaks'
import { withoutSoftHyphens } from './softHyphens'

/** A line end that a text lacks: the letters on both sides would read as one word. */
export interface LineBreak {
  place: number
  /** A space for a line break, and for the edge of a block the end of a line. */
  letter: ' ' | '\n'
}

const LINE_ENDS = [...BLOCKS].join()

/** Where lines end in the text below a node, and no white space tells of it. */
export function lineBreaksIn(root: Element | DocumentFragment): LineBreak[] {
  const breaks: LineBreak[] = []
  if (!root.querySelector(LINE_ENDS)) return breaks
  let length = 0
  let lastLetter = ' '
  /** Set between a line end and the next text. */
  let letter: LineBreak['letter'] | undefined
  const addText = (text: string) => {
    if (!text) return
    const isSpaced = /\s/.test(lastLetter + text.charAt(0))
    if (letter && !isSpaced) breaks.push({ place: length, letter })
    letter = undefined
    lastLetter = text.slice(-1)
    length += text.length
  }
  const visit = (node: Node) => {
    if (isText(node)) return addText(node.data)
    const name = isElement(node) ? node.localName.toLowerCase() : ''
    const isBlock = name !== 'br' && BLOCKS.has(name)
    if (isBlock) letter = '\n'
    else if (name === 'br') letter ??= ' '
    for (let child = node.firstChild; child; child = child.nextSibling) visit(child)
    if (isBlock) letter = '\n'
  }
  visit(root)
  return breaks
}

/** The text with its line ends written out. */
export function writeLineBreaks(text: string, breaks: LineBreak[]): string {
  const starts = [0, ...breaks.map(({ place }) => place)]
  return starts
    .map((start, i) => text.slice(start, starts[i + 1]) + (breaks[i]?.letter ?? ''))
    .join('')
}

/** The text of a range as it is read. */
export function textOfRange(range: Range): string {
  const contents = range.cloneContents()
  return withoutSoftHyphens(writeLineBreaks(contents.textContent, lineBreaksIn(contents)))
}
