import type { EngineBook, EngineSection, PageSide } from '../shared/book'

/** Pages seen together: two facing ones or a centred one. */
export type Spread = Partial<Record<PageSide, EngineSection>>

/** Pairs the pages of the reading order, each on the side that it asks for. */
export function buildSpreads({ sections, rendition, dir }: EngineBook): Spread[] {
  if (rendition?.spread === 'none') return sections.map((center) => ({ center }))
  const [first, second] =
    dir === 'rtl' ? (['right', 'left'] as const) : (['left', 'right'] as const)
  const spreads: Spread[] = [{}]
  for (const section of sections) {
    if (section.linear === 'no') continue
    const last = spreads.at(-1)!
    const halfFull = last[first] && !last[second]
    const side = section.pageSpread ?? (halfFull ? second : first)
    const fits = side === second ? !last.center && !last[second] : Object.keys(last).length === 0
    if (fits) last[side] = section
    else spreads.push({ [side]: section })
  }
  return spreads
}
