import { isElement } from '../shared/nodeKinds'
import { isBlank } from '../shared/text/blankText'
import type { CopiedElement, RangeCopy } from './copyRange'
import { dropGenerated } from './pseudoElements'

export const PICTURES = 'img, svg, video, canvas, hr'

/**
 * A block that runs on from the column before must not begin anew in the copy, and one that runs on
 * into the next column must not end there.
 */
export function markCutBlocks(copy: RangeCopy): void {
  const { range } = copy
  const before = range.cloneRange()
  const begun = withContentIn(before, copy.cutAtStart, (source) => {
    before.setStart(source, 0)
    before.setEnd(range.startContainer, range.startOffset)
  })
  const after = range.cloneRange()
  const unfinished = withContentIn(after, copy.cutAtEnd, (source) => {
    after.selectNodeContents(source)
    after.setStart(range.endContainer, range.endOffset)
  })
  for (const element of begun) continueElement(element, range)
  for (const { source, copy } of unfinished) {
    if (generates(source, '::after')) dropGenerated(copy, 'after')
  }

  const leaves = leavesOf(copy.content)
  const first = blockAround(leaves[0], copy)
  if (first && begun.includes(first)) continueLine(first.copy)
  const last = blockAround(leaves.at(-1), copy)
  if (last && lineGoesOn(last.source, range)) runOn(last, range)
  leaveOpen(unfinished)
}

/** Of nested elements, from the outermost inwards, those with content in the part outside the copy. */
function withContentIn(
  outside: Range,
  elements: CopiedElement[],
  select: (source: Element) => void,
): CopiedElement[] {
  const innermost = elements.findLastIndex(({ source }) => {
    select(source)
    return (
      !isBlank(outside.toString()) ||
      [...source.querySelectorAll(PICTURES)].some((picture) => outside.intersectsNode(picture))
    )
  })
  return elements.slice(0, innermost + 1)
}

function continueElement({ source, copy }: CopiedElement, range: Range): void {
  if (generates(source, '::before')) dropGenerated(copy, 'before')
  if (source.localName === 'li') copy.style.setProperty('list-style', 'none', 'important')
  if (source.localName === 'ol') {
    copy.setAttribute('start', String(firstNumber(source as HTMLOListElement, range)))
  }
}

/** What comes before and after an element's content stays in the columns of its two ends. */
function generates(element: Element, side: '::before' | '::after'): boolean {
  return !/^(none|normal)$/.test(getComputedStyle(element, side).content)
}

/** The number of the list's first item in the range. */
function firstNumber(list: HTMLOListElement, range: Range): number {
  const items = [...list.children].filter((child) => child.localName === 'li') as HTMLLIElement[]
  let number = list.reversed && !list.hasAttribute('start') ? items.length : list.start
  for (const item of items) {
    if (item.hasAttribute('value')) number = item.value
    if (range.intersectsNode(item)) break
    number += list.reversed ? -1 : 1
  }
  return number
}

/** Behind an empty block the text begins no first line: no indent, no initial, no small capitals. */
function continueLine(block: HTMLElement): void {
  block.style.setProperty('text-indent', '0', 'important')
  const nothing = block.ownerDocument.createElement('span')
  nothing.style.cssText = 'all: initial; display: block'
  block.prepend(nothing)
}

/** Sets the last line as wide as in its column, with the hyphen of a word that goes on. */
function runOn({ source, copy }: CopiedElement, range: Range): void {
  const style = getComputedStyle(source)
  const hyphen = hyphenAt(range.endContainer, range.endOffset, style.hyphens)
  const justified = style.textAlign === 'justify'
  if (hyphen === undefined && justified && !copy.querySelector('br')) {
    copy.style.setProperty('text-align-last', 'justify', 'important')
    return
  }
  if (hyphen === undefined && !justified) return
  // That property would also stretch the lines before forced breaks and shows no hyphen.
  const nextLine = copy.ownerDocument.createElement('span')
  nextLine.style.cssText = 'all: initial; display: inline-block; width: 100%'
  copy.append(hyphen ?? '', nextLine)
}

/** A box that goes on reaches to the end of the page, and its lower edge comes later. */
function leaveOpen(unfinished: CopiedElement[]): void {
  // In a table the text of the other cells would move down.
  if (unfinished.some(({ source }) => source.localName === 'tr')) return
  const block = unfinished.findLast(({ source }) => holdsLines(source))
  if (!block) return
  const rest = block.copy.ownerDocument.createElement('span')
  rest.style.cssText = 'all: initial; display: block; height: 100vh; break-before: column'
  block.copy.append(rest)
}

/** Whether the last line of a range is followed by more of the same block, not by its end or a break. */
function lineGoesOn(block: Element, { endContainer, endOffset }: Range): boolean {
  if (!isBlank(endContainer.nodeValue?.slice(endOffset))) return true
  const walker = block.ownerDocument.createTreeWalker(
    block,
    NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT,
  )
  walker.currentNode = endContainer
  while (walker.nextNode()) {
    const node = walker.currentNode
    if (isSeen(node)) return true
    if (isElement(node) && (node.localName === 'br' || holdsLines(node))) return false
  }
  return false
}

/** What makes the browser break a word at its end: nothing more after a soft hyphen of its own. */
function hyphenAt(node: Node, offset: number, hyphens: string): string | undefined {
  const around = node.nodeValue?.slice(Math.max(0, offset - 1), offset + 1) ?? ''
  if (around.startsWith('\u00ad')) return ''
  return hyphens === 'auto' && /^\p{L}{2}$/u.test(around) ? '\u00ad' : undefined
}

/** Texts and pictures in document order. */
function leavesOf(content: Node): Node[] {
  const leaves: Node[] = []
  const walker = content.ownerDocument!.createTreeWalker(
    content,
    NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT,
  )
  while (walker.nextNode()) {
    if (isSeen(walker.currentNode)) leaves.push(walker.currentNode)
  }
  return leaves
}

/** The copied element whose lines hold a node. */
function blockAround(node: Node | undefined, { elements }: RangeCopy): CopiedElement | undefined {
  for (let parent = node?.parentNode; parent; parent = parent.parentNode) {
    const element = elements.find(({ copy }) => copy === parent)
    if (element && holdsLines(element.source)) return element
  }
  return undefined
}

function isSeen(node: Node): boolean {
  return isElement(node) ? node.matches(PICTURES) : !isBlank(node.nodeValue)
}

export function holdsLines(element: Element): boolean {
  return !/^(inline$|contents|ruby)/.test(getComputedStyle(element).display)
}
