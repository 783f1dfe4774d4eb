import { type AnchorTrace, alignCopy } from './columns/alignCopy'
import { copyRange } from './columns/copyRange'
import { markCutBlocks } from './columns/cutBlocks'
import { keepStyles } from './columns/keepStyles'
import { measureColumns } from './columns/measure'
import { addGeneratedRules } from './columns/pseudoElements'
import { copyCutCells } from './columns/tableRows'

/** Sizes in CSS px. */
export interface ColumnCardSpec {
  pageWidth: number
  pageHeight: number
  columnWidth: number
  /** Height of the text area: the page without its top and bottom margins. */
  contentHeight: number
  /** Place of the text area on the card. */
  left: number
  top: number
  zIndex: number
  /** The colour of the page, so that nothing shows through; empty for none. */
  backgroundColor?: string
}

/** A copy of one page of the chapter, ready to be moved over the real one. */
export interface ColumnCard extends HTMLElement {
  /** Holds the copied text. */
  __contentEl: HTMLElement
  __anchorTrace: AnchorTrace
}

/**
 * Copies what a column shows into a card over the chapter, every line at the same height and with
 * the same letters as in the column. The caller moves and removes the card.
 */
export function buildColumnCloneCard(
  doc: Document,
  range: Range,
  spec: ColumnCardSpec,
): ColumnCard {
  const { pageWidth, pageHeight, columnWidth, contentHeight, left, top } = spec
  const layoutWidth = doc.documentElement.getBoundingClientRect().width
  const card = doc.createElement('nuvik-page') as ColumnCard
  place(card, 'nuvik-page', {
    position: 'fixed',
    left: '0',
    top: '0',
    width: `${layoutWidth > 50 ? layoutWidth : pageWidth}px`,
    height: `${pageHeight}px`,
    'z-index': String(spec.zIndex),
    'pointer-events': 'none',
    'background-color': spec.backgroundColor || 'transparent',
  })
  // A second body, so that the style rules of the chapter fit the copied text as they fit the text.
  const content = doc.body.cloneNode() as HTMLElement
  const textWidth = measureColumns(doc, columnWidth)?.width ?? columnWidth
  place(content, 'nuvik-page-content', {
    position: 'absolute',
    left: `${left}px`,
    top: `${top}px`,
    width: `${textWidth}px`,
    height: `${contentHeight}px`,
    // List marks and wide tables reach into the margins.
    overflow: 'visible clip',
    // The body may be fading at this moment.
    opacity: '1',
    transition: 'none',
    ...columnsWithin(doc, textWidth),
  })
  const copy = copyRange(range, doc.body, content)
  const cells = copyCutCells(copy, textWidth + 2 * left)
  card.append(content)
  // Beside the body and not in it: there every card would have the whole chapter laid out again.
  doc.documentElement.append(card)

  for (const part of [copy, ...cells]) keepStyles(part)
  for (const part of [copy, ...cells]) markCutBlocks(part)
  addGeneratedRules(content)
  card.__contentEl = content
  card.__anchorTrace = alignCopy(copy)
  if (card.__anchorTrace.skipped) {
    console.warn('[column-clone] anchorFirstLine abnormal:', JSON.stringify(card.__anchorTrace))
  }
  return card
}

function place(element: HTMLElement, className: string, styles: Record<string, string>): void {
  element.classList.add(className)
  const box = { margin: '0', padding: '0', 'box-sizing': 'border-box', overflow: 'hidden' }
  for (const [name, value] of Object.entries({ ...box, ...styles })) {
    element.style.setProperty(name, value, 'important')
  }
}

/** On wide screens a page shows several columns side by side. */
function columnsWithin(doc: Document, textWidth: number): Record<string, string> {
  const style = getComputedStyle(doc.documentElement)
  const gap = Number.parseFloat(style.columnGap) || 0
  const count = Math.floor((textWidth + gap) / (Number.parseFloat(style.columnWidth) + gap))
  if (!(count > 1)) return {}
  return { 'column-count': String(count), 'column-gap': `${gap}px`, 'column-fill': 'auto' }
}
