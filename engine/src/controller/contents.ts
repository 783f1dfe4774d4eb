import type { TocEntry } from '../protocol'
import type { TocItem } from '../shared/book'
import { withoutSoftHyphens } from '../shared/text/softHyphens'
import type { SectionStart, View } from '../view'
import { sendToHost } from './hostEvents'
import { page } from './page'

/** Sends the table of contents with the pages that follow from the current chapter's length. */
export async function refreshToc(): Promise<void> {
  if (page.view) sendToHost('onSetToc', await contentsOf(page.view))
}

async function contentsOf(view: View): Promise<TocEntry[]> {
  const { book } = view
  const starts = view.getSectionFractions()
  const bookPages = estimateBookPages(view, starts)

  const entryOf = async (item: TocItem, level: number): Promise<TocEntry> => {
    const startPercentage = startOf(starts, await sectionOf(view, item.href))
    return {
      label: withoutSoftHyphens(item.label ?? ''),
      href: item.href ?? '',
      id: item.id,
      level,
      startPercentage,
      startPage: Math.ceil(startPercentage * bookPages),
      subitems: await entriesOf(item.subitems, level + 1),
    }
  }
  const entriesOf = (items: TocItem[] | null | undefined, level: number) =>
    Promise.all((items ?? []).map((item) => entryOf(item, level)))
  return entriesOf(book?.toc, 1)
}

/** 0 when the current chapter weighs nothing in the book and tells nothing about the others. */
function estimateBookPages({ lastLocation }: View, starts: SectionStart[]): number {
  const index = lastLocation?.section?.current ?? 0
  const start = starts[index]?.fraction ?? 0
  const width = (starts[index + 1]?.fraction || 1) - start
  const pages = (lastLocation?.chapterLocation.total ?? 1) / width
  return Number.isFinite(pages) ? pages : 0
}

async function sectionOf({ book }: View, href: TocItem['href']): Promise<unknown> {
  if (!href) return undefined
  try {
    if (book?.splitTOCHref) return (await book.splitTOCHref(href))?.[0]
  } catch {
    // A damaged entry keeps its place in the table and leads nowhere.
    return undefined
  }
  return href.split('#', 1)[0]
}

function startOf(starts: SectionStart[], section: unknown): number {
  if (section === undefined || section === null) return 0
  return starts.find(({ href }) => href === section)?.fraction ?? 0
}
