import { isText } from '../nodeKinds'

/** Where the line breaks of an element stand in its text, which has no letter for them. */
export function lineBreaksIn(element: Element): number[] {
  const breaks: number[] = []
  if (!element.querySelector('br')) return breaks
  const walker = element.ownerDocument.createTreeWalker(element)
  let length = 0
  while (walker.nextNode()) {
    const node = walker.currentNode
    if (isText(node)) length += node.length
    else if (/^br$/i.test(node.nodeName)) breaks.push(length)
  }
  return breaks
}

/** The text of an element with a space for every line break, or the words around it would be one. */
export function spaceLineBreaks(text: string, breaks: number[]): string {
  return [0, ...breaks].map((start, i) => text.slice(start, breaks[i])).join(' ')
}
