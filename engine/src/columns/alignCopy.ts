import { isText } from '../shared/nodeKinds'
import type { RangeCopy } from './copyRange'
import { holdsLines, PICTURES } from './cutBlocks'

/** How a copy was brought to its height; diagnostic pages show it. */
export interface AnchorTrace {
  converged?: true
  /** Why no letter of the copy could be brought to its place. */
  skipped?: 'no-clone-rect' | 'out-of-range' | 'not-converged'
  /** What was missing in px at the last measurement. */
  dy?: number
  steps: { i: number; dy: number; target: string; applied: string }[]
}

/** A finer difference is not to be seen. */
const ALIGNED = 0.2
/** Margins that collapse into each other swallow part of a correction. */
const MAX_STEPS = 4

/**
 * Moves a copy so far up or down that it stands level with the original. The browser drops margins
 * and padding at the top of a column, but not at the top of the copy.
 */
export function alignCopy({ content, elements, range }: RangeCopy): AnchorTrace {
  const whole = content.ownerDocument.createRange()
  whole.selectNodeContents(content)
  const copied = firstLetter(whole)
  const original = copied && firstLetter(range)
  if (original) return align(content, original, copied)

  const picture = elements.find(({ source }) => source.matches(PICTURES))
  if (picture) align(content, picture.source, picture.copy)
  return { skipped: 'no-clone-rect', steps: [] }
}

function align(
  content: HTMLElement,
  original: Range | Element,
  copied: Range | Element,
): AnchorTrace {
  const steps: AnchorTrace['steps'] = []
  let target: HTMLElement | undefined
  for (let i = 0; ; i++) {
    const missing = original.getBoundingClientRect().top - copied.getBoundingClientRect().top
    const dy = Math.round(missing * 100) / 100
    if (Math.abs(missing) <= ALIGNED) return { converged: true, dy, steps }
    if (Math.abs(missing) > content.clientHeight) return { skipped: 'out-of-range', dy, steps }
    if (i === MAX_STEPS) return { skipped: 'not-converged', dy, steps }
    target ??= outermostBlock(content, copied) ?? blockBefore(content)
    const margin = (Number.parseFloat(getComputedStyle(target).marginTop) || 0) + missing
    // The reading style sheet sets the logical property, also with priority.
    for (const property of ['margin-top', 'margin-block-start']) {
      target.style.setProperty(property, `${margin}px`, 'important')
    }
    steps.push({ i, dy, target: target.tagName, applied: `${margin.toFixed(2)}px` })
  }
}

/** The margin of the outermost element moves everything, boxes around the text included. */
function outermostBlock(content: HTMLElement, copied: Range | Element): HTMLElement | undefined {
  const first = 'startContainer' in copied ? copied.startContainer : copied
  const block = ([...content.children] as HTMLElement[]).find(
    (child) => holdsLines(child) && child.getBoundingClientRect().height > 0,
  )
  if (!block) return undefined
  const isBelow = first.compareDocumentPosition(block) & Node.DOCUMENT_POSITION_FOLLOWING
  return isBelow ? undefined : block
}

/** Text that stands in the body itself, or in inline elements there, has no margin to change. */
function blockBefore(content: HTMLElement): HTMLElement {
  const block = content.ownerDocument.createElement('span')
  block.style.cssText = 'all: initial; display: block'
  content.prepend(block)
  return block
}

/** The first letter of a range that is there to see. */
export function firstLetter(range: Range): Range | null {
  const { startContainer, startOffset, commonAncestorContainer } = range
  const letter = startContainer.ownerDocument!.createRange()
  const walker = startContainer.ownerDocument!.createTreeWalker(
    commonAncestorContainer,
    NodeFilter.SHOW_TEXT,
  )
  walker.currentNode = startContainer
  let node = isText(startContainer) ? startContainer : walker.nextNode()
  for (; node && range.intersectsNode(node); node = walker.nextNode()) {
    const from = node === startContainer ? startOffset : 0
    const skipped = node.nodeValue!.slice(from).search(/\S/)
    if (skipped < 0) continue
    letter.setStart(node, from + skipped)
    letter.setEnd(node, from + skipped + 1)
    if (letter.getBoundingClientRect().height > 0) return letter
  }
  return null
}
