import type { RangeCopy } from './copyRange'
import { holdsLines } from './cutBlocks'
import { dropGenerated } from './pseudoElements'

/** What decides where the letters of a block stand, and how it stands out from others. */
const PROPERTIES = [
  // Tables size themselves by rows that are on another page.
  'width',
  'color',
  'background-color',
  'font-size',
  'font-style',
  'font-weight',
  'font-variant-caps',
  'text-transform',
  'text-align',
  'text-indent',
  'letter-spacing',
  'line-height',
  'margin-top',
  'margin-right',
  'margin-bottom',
  'margin-left',
]

/**
 * Gives the copied blocks the computed styles of the originals: their parents and neighbours are
 * others, so rules such as "the first paragraph in its parent" would fit them differently.
 */
export function keepStyles({ elements }: RangeCopy): void {
  const blocks = elements.filter(({ source }) => holdsLines(source))
  const changes = blocks.flatMap(({ source, copy }) => {
    const [wanted, given] = [getComputedStyle(source), getComputedStyle(copy)]
    return PROPERTIES.map((name) => ({ copy, name, value: wanted.getPropertyValue(name) })).filter(
      ({ name, value }) => given.getPropertyValue(name) !== value,
    )
  })
  const initials = blocks.filter(({ source, copy }) => hasInitial(copy) && !hasInitial(source))
  for (const { copy, name, value } of changes) copy.style.setProperty(name, value, 'important')
  for (const { copy } of initials) dropGenerated(copy, 'initial')
}

function hasInitial(block: Element): boolean {
  return getComputedStyle(block, '::first-letter').fontSize !== getComputedStyle(block).fontSize
}
