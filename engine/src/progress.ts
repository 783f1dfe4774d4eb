import type { EngineBook, EngineSection, MaybePromise, TocItem, TocTarget } from './shared/book'
import type { BookProgress } from './shared/renderer'

/** Weighs the sections by their bytes, to turn places in a section into places in the book and back. */
export class SectionProgress {
  readonly sizes: number[]
  readonly sizePerLoc: number
  readonly sizePerTimeUnit: number
  readonly sizeTotal: number
  /** Where each section starts in the book, and 1 for the end of the last one. */
  readonly sectionFractions: number[]

  constructor(sections: EngineSection[], sizePerLoc: number, sizePerTimeUnit: number) {
    this.sizes = sections.map(({ linear, size = 0 }) => (linear !== 'no' && size > 0 ? size : 0))
    this.sizePerLoc = sizePerLoc
    this.sizePerTimeUnit = sizePerTimeUnit
    this.sizeTotal = this.sizes.reduce((sum, size) => sum + size, 0)
    this.sectionFractions = runningFractions(this.sizes, this.sizeTotal)
  }

  /** `pageFraction` is the share of the section that the visible page covers. */
  getProgress(index: number, fractionInSection: number, pageFraction = 0): BookProgress {
    const size = this.sizes[index] ?? 0
    const before = this.sizes.slice(0, index).reduce((sum, other) => sum + other, 0)
    const position = before + fractionInSection * size
    const next = position + pageFraction * size
    return {
      fraction: next / this.sizeTotal,
      section: { current: index, total: this.sizes.length },
      location: {
        current: Math.floor(position / this.sizePerLoc),
        next: Math.floor(next / this.sizePerLoc),
        total: Math.ceil(this.sizeTotal / this.sizePerLoc),
      },
      time: {
        section: ((1 - fractionInSection) * size) / this.sizePerTimeUnit,
        total: (this.sizeTotal - position) / this.sizePerTimeUnit,
      },
    }
  }

  /** The section that holds a fraction of the book, and the fraction within it. */
  getSection(fraction: number): [index: number, fractionInSection: number] {
    // A fraction exactly on a boundary belongs to the section that begins there.
    const position = fraction + Number.EPSILON
    if (fraction <= 0) return [0, 0]
    if (position >= 1) return [this.sizes.length - 1, 1]
    const index = this.sectionFractions.findIndex((start) => start > position) - 1
    if (index < 0) return [0, 0]
    const share = this.sizes[index]! / this.sizeTotal
    return [index, (position - this.sectionFractions[index]!) / share]
  }
}

/** 0 and then the sum of the weights up to the end of each section, as shares of the total. */
export function runningFractions(weights: number[], total: number): number[] {
  const fractions = [0]
  let sum = 0
  for (const weight of weights) {
    sum += weight
    fractions.push(sum / total)
  }
  return fractions
}

interface TocGroup {
  /** The entry before the group's first one, anywhere in the table. */
  previous?: TocItem
  items: { fragment: unknown; item: TocItem }[]
}

export interface TocSource {
  toc: TocItem[]
  /** The section ids in reading order. */
  ids: EngineSection['id'][]
  splitHref: (href: TocItem['href']) => MaybePromise<TocTarget | null | undefined>
  getFragment: NonNullable<EngineBook['getTOCFragment']>
}

/** Tells which entry of a table of contents, or of a page list, covers a place in the book. */
export class TOCProgress {
  /** The group in force for each section, by section index; undefined before `init`. */
  #groups?: { group?: TocGroup; isInherited: boolean }[]
  #getFragment: TocSource['getFragment'] = () => null

  async init({ toc, ids, splitHref, getFragment }: TocSource): Promise<void> {
    this.#getFragment = getFragment
    const bySection = new Map<string | number | undefined, TocGroup>()
    let previous: TocItem | undefined
    for (const [id, item] of flatten(toc).entries()) {
      item.id = id
      const [section, fragment] = await split(item, splitHref)
      const group = bySection.get(section ?? undefined)
      if (!group) bySection.set(section ?? undefined, { previous, items: [{ fragment, item }] })
      else if (section != null) group.items.push({ fragment, item })
      previous = item
    }
    // Of the headings that lead nowhere the first is the nearest to the pages before all others.
    let current = bySection.get(undefined)
    this.#groups = ids.map((id) => {
      const own = id === undefined ? undefined : bySection.get(id)
      current = own ?? current
      return { group: current, isInherited: !own }
    })
  }

  /** The last entry that begins before the range ends; without a range the section's first entry. */
  getProgress(index: number, range?: Range | null): TocItem | null | undefined {
    if (!this.#groups) return undefined
    const { group, isInherited } = this.#groups[index] ?? {}
    if (!group) return null
    const { previous, items } = group
    if (!range || (items.length === 1 && !items[0]!.fragment)) return items[0]!.item
    // All its entries lie behind; in this section their fragments would name other places, if any.
    if (isInherited) return items.at(-1)!.item

    const doc = range.startContainer.getRootNode() as Document
    for (const [position, { fragment }] of items.entries()) {
      const place = this.#getFragment(doc, fragment)
      if (place && beginsAfter(place, range)) return items[position - 1]?.item ?? previous
    }
    return items.at(-1)!.item
  }
}

function flatten(items: TocItem[]): TocItem[] {
  return items.flatMap((item) => [item, ...flatten(item.subitems ?? [])])
}

/** An entry with a damaged href stays in the table and belongs to no section. */
async function split(item: TocItem, splitHref: TocSource['splitHref']): Promise<TocTarget> {
  try {
    return (await splitHref(item.href)) ?? []
  } catch (error) {
    console.warn(`Contents entry "${item.label}" leads nowhere:`, error)
    return []
  }
}

function beginsAfter(place: Element | Range, range: Range): boolean {
  return 'startContainer' in place
    ? range.comparePoint(place.startContainer, place.startOffset) > 0
    : range.comparePoint(place, 0) > 0
}
