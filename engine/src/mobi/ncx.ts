import type { LoadRecord } from './records/huffcdic'
import { getIndexData, type IndexEntry } from './records/indexData'

/** An entry of the contents. */
export interface NcxItem {
  /** Position in the index. */
  index: number
  offset?: number
  size?: number
  label: string
  headingLevel?: number
  /** Fragment number and offset in a KF8 book. */
  pos?: number[]
  /** Positions of other entries. */
  parent?: number
  firstChild?: number
  lastChild?: number
  children?: NcxItem[]
}

/** Reads the contents of a book as a tree. */
export async function getNCX(first: number, loadRecord: LoadRecord): Promise<NcxItem[]> {
  const { table, cncx } = await getIndexData(first, loadRecord)
  const items = table.map((entry, index) => toItem(entry, index, cncx))
  const childrenOf = new Map<number | undefined, NcxItem[]>()
  for (const item of items) {
    const siblings = childrenOf.get(item.parent)
    if (siblings) siblings.push(item)
    else childrenOf.set(item.parent, [item])
  }
  const top = items.filter(({ headingLevel }) => headingLevel === 0)
  // A damaged index can make an entry its own ancestor, so each one is placed once.
  const placed = new Set(top)
  const addChildren = (item: NcxItem) => {
    if (item.firstChild === undefined) return
    item.children = (childrenOf.get(item.index) ?? []).filter((child) => !placed.has(child))
    for (const child of item.children) {
      placed.add(child)
      addChildren(child)
    }
  }
  top.forEach(addChildren)
  return top
}

function toItem({ tagMap }: IndexEntry, index: number, cncx: Map<number, string>): NcxItem {
  const first = (tag: number) => tagMap.get(tag)?.[0]
  return {
    index,
    offset: first(1),
    size: first(2),
    label: cncx.get(first(3) ?? -1) ?? '',
    headingLevel: first(4),
    pos: tagMap.get(6),
    parent: first(21),
    firstChild: first(22),
    lastChild: first(23),
  }
}
