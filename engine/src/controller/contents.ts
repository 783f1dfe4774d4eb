import type { TocEntry } from '../protocol'
import type { EngineBook, TocItem, TocTarget } from '../shared/book'
import { idle } from '../shared/idle'
import { withoutSoftHyphens } from '../shared/text/softHyphens'
import type { View } from '../view'
import { sendToHost } from './hostEvents'
import { page } from './page'

interface EntryPlace {
  item: TocItem
  fragment: unknown
}

/** How much of its section stands before an entry, where several entries share one. */
const shares = new WeakMap<TocItem, number>()

let latest: TocEntry[] = []

/** The table of contents as it was sent last. */
export function getToc(): TocEntry[] {
  return latest
}

/** Sends the table of contents, with the places of its entries as far as they are known. */
export async function refreshToc(): Promise<void> {
  if (!page.view) return
  latest = await contentsOf(page.view)
  sendToHost('onSetToc', latest)
}

/**
 * Several chapters can stand in one section. Where they begin shows only in its text, which is read in
 * the background; then the contents are sent again.
 */
export async function placeChaptersWithinSections(): Promise<void> {
  const { view } = page
  if (!view?.book) return
  const { book } = view
  const shared = [...(await entriesBySection(book))].filter(([, entries]) => entries.length > 1)
  for (const [id, entries] of shared) {
    await idle()
    if (page.view !== view) return
    try {
      const section = book.sections.find((section) => section.id === id)
      const doc = await section?.createDocument?.()
      if (doc) measureShares(book, doc, entries)
    } catch (error) {
      console.warn(`The chapters in section ${id} have no place in the contents:`, error)
    }
  }
  if (shared.length > 0) await refreshToc()
}

function measureShares(book: EngineBook, doc: Document, entries: EntryPlace[]): void {
  const starts = entries.flatMap(({ item, fragment }) => {
    const place = fragment ? book.getTOCFragment?.(doc, fragment) : doc.body
    if (!place) return []
    const start = doc.createRange()
    if ('startContainer' in place) start.setStart(place.startContainer, place.startOffset)
    else start.setStart(place, 0)
    return [{ item, start }]
  })
  starts.sort((a, b) => a.start.compareBoundaryPoints(Range.START_TO_START, b.start))
  const length = doc.body.textContent.length || 1
  const between = doc.createRange()
  between.setStart(doc.body, 0)
  let before = 0
  for (const { item, start } of starts) {
    between.setEnd(start.startContainer, start.startOffset)
    before += between.toString().length
    between.collapse(false)
    shares.set(item, before / length)
  }
}

async function contentsOf(view: View): Promise<TocEntry[]> {
  const { book } = view
  const sections = view.getSectionFractions()
  const places = new Map<TocItem, number>()
  for (const [id, entries] of book ? await entriesBySection(book) : []) {
    const index = sections.findIndex(({ href }) => href === id)
    if (index < 0) continue
    const { fraction } = sections[index]!
    const length = (sections[index + 1]?.fraction ?? 1) - fraction
    for (const { item } of entries) {
      const share = entries.length > 1 ? shares.get(item) : 0
      if (share !== undefined) places.set(item, fraction + share * length)
    }
  }
  const bookPages = view.lastLocation?.bookTotalPages ?? 0
  const entriesOf = (items: TocItem[], level: number): TocEntry[] =>
    items.map((item) => ({
      label: withoutSoftHyphens(item.label ?? ''),
      href: item.href ?? '',
      id: item.id,
      level,
      startPercentage: places.get(item) ?? null,
      startPage: Math.ceil((places.get(item) ?? 0) * bookPages),
      subitems: entriesOf(item.subitems ?? [], level + 1),
    }))
  return entriesOf(book?.toc ?? [], 1)
}

/** Without the headings that lead nowhere. */
async function entriesBySection(book: EngineBook): Promise<Map<unknown, EntryPlace[]>> {
  const sections = new Map<unknown, EntryPlace[]>()
  const collect = async (items: TocItem[]): Promise<void> => {
    for (const item of items) {
      const [section, fragment] = await targetOf(book, item.href)
      if (section != null) {
        sections.set(section, [...(sections.get(section) ?? []), { item, fragment }])
      }
      await collect(item.subitems ?? [])
    }
  }
  await collect(book.toc ?? [])
  return sections
}

async function targetOf(book: EngineBook, href: TocItem['href']): Promise<TocTarget> {
  if (!href) return []
  try {
    if (book.splitTOCHref) return (await book.splitTOCHref(href)) ?? []
  } catch {
    // A damaged entry keeps its place in the table and leads nowhere.
    return []
  }
  return href.split('#', 2) as [string, string?]
}
