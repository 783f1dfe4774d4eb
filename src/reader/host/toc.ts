import type { TocEntry } from '../../../engine/src/protocol'

/** The label of the first entry with this href, depth first; empty when there is none. */
export function tocLabelForHref(toc: readonly TocEntry[], href: string): string {
  for (const entry of toc) {
    const label = entry.href === href ? entry.label : tocLabelForHref(entry.subitems ?? [], href)
    if (label) return label
  }
  return ''
}
