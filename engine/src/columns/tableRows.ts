import { getVisibleRange } from '../column-extract'
import { firstLetter } from './alignCopy'
import { type CopiedElement, copyRange, type RangeCopy } from './copyRange'

/**
 * The cells of a row stand side by side: when the end of a page cuts the row, both pages show a
 * part of every cell, while a range holds all that is written between its two ends. Returns the
 * parts.
 */
export function copyCutCells(copy: RangeCopy, pageWidth: number): RangeCopy[] {
  const cut = [...copy.cutAtStart, ...copy.cutAtEnd]
  const copies = new Map(cut.map(({ source, copy }) => [source as Element, copy]))
  const rows = [...copies].filter(([source]) => source.localName === 'tr')
  return rows.flatMap(([row, copiedRow]) => {
    for (const cell of cellsOfOneEnd(row, copy)) {
      forget(copies.get(cell)!, copy)
      copies.delete(cell)
    }
    const others = [...row.children].filter((cell) => !copies.has(cell))
    const parts = others.map((cell) => {
      const content = cell.cloneNode() as HTMLElement
      copies.set(cell, content)
      copy.elements.push({ source: cell as HTMLElement, copy: content })
      return copyRange(partOnPage(cell, copy, pageWidth), cell, content)
    })
    copiedRow.replaceChildren(...Array.from(row.children, (cell) => copies.get(cell)!))
    return parts
  })
}

/**
 * Where a page holds nothing but a part of one row, the range begins in one cell and ends in another:
 * it holds the first one to its end and the last one from its start, both perhaps on other pages.
 */
function cellsOfOneEnd(row: Element, { cutAtStart, cutAtEnd }: RangeCopy): Element[] {
  const isCell = ({ source }: CopiedElement) => source.parentElement === row
  const first = cutAtStart.find(isCell)?.source
  const last = cutAtEnd.find(isCell)?.source
  return first && last && first !== last ? [first, last] : []
}

function forget(cell: HTMLElement, copy: RangeCopy): void {
  const isOther = (element: CopiedElement) => !cell.contains(element.copy)
  copy.elements = copy.elements.filter(isOther)
  copy.cutAtStart = copy.cutAtStart.filter(isOther)
  copy.cutAtEnd = copy.cutAtEnd.filter(isOther)
}

function partOnPage(cell: Element, { range }: RangeCopy, pageWidth: number): Range {
  const x = firstLetter(range)?.getBoundingClientRect().left ?? 0
  const start = Math.floor((x + 1) / pageWidth) * pageWidth
  return getVisibleRange(cell.ownerDocument, start, start + pageWidth, (rect) => rect, cell)!
}
