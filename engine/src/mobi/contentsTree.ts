/*
 * Turns the links of a contents page into a tree in one pass in document order. A link's level
 * follows from its indent compared with that of the link before; a deeper one goes one level down,
 * however far it is indented, and becomes a child of that link.
 */
import type { TocItem } from '../shared/book'

const INDENTS: Record<string, number> = { p: 1.5, blockquote: 2 }

/** Builds the contents from the links of a contents page; how far a link is indented tells its level. */
export function contentsFromPage(doc: Document): TocItem[] {
  const top: TocItem[] = []
  const parents = new Map<number, TocItem>()
  const levelOfIndent = new Map<number, number>()
  let previous: { item?: TocItem; level: number; indent: number } = { level: 0, indent: 0 }

  for (const link of doc.querySelectorAll('a[filepos]')) {
    const indent = indentOf(link)
    const item: TocItem = {
      label: link.textContent.trim(),
      href: `filepos:${link.getAttribute('filepos')}`,
    }
    let { level } = previous
    if (indent > previous.indent) level++
    else if (indent < previous.indent) level = levelOfIndent.get(indent) ?? Math.max(level - 1, 0)

    if (level > previous.level && previous.item) parents.set(level, previous.item)
    const parent = level > previous.level ? previous.item : parents.get(level)
    const siblings = parent ? (parent.subitems ?? []) : top
    siblings.push(item)
    if (parent) parent.subitems = siblings

    previous = { item, level, indent }
    levelOfIndent.set(indent, level)
  }
  return top
}

function indentOf(element: Element): number {
  let indent = 0
  for (let outer = element.parentElement; outer; outer = outer.parentElement) {
    indent += INDENTS[outer.localName.toLowerCase()] ?? 0
  }
  return indent
}
