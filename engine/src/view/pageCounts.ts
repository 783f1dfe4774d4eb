import { wait } from '../paginator/animation'
import type { EngineSection } from '../shared/book'
import { idle } from '../shared/idle'
import type { Renderer, ViewLocation } from '../shared/renderer'
import { emit } from './events'
import { openPageCountCache, readPageCounts, savePageCounts } from './pageCountCache'
import { bookPages, type ChapterPages, estimatePages, expectPages } from './pageNumbers'
import type { LayoutCounts, PageLayout, Reading, Typesetting } from './reading'

const SLICE_MS = 8
/** In letters; so much text below a picture is on the same page. */
const LONGEST_CAPTION = 200
const RESTORE_WAIT_MS = 2000
/** Bars of the system come and go, and take at most so much of the page's height. */
const SYSTEM_BARS_SHARE = 0.15
/** In pixels, for a page whose style names no type size. */
const DEFAULT_TYPE_SIZE = 16
/** In pixels; a wider window leaves the sides of scrolled text free. */
const LONGEST_LINE = 720

/**
 * Makes the page numbers of a book better while it is read: from what an earlier opening has counted,
 * or else from the pictures of all sections. Only the first step is waited for, see `savedPageCounts`.
 */
export async function refinePageNumbers(reading: Reading): Promise<void> {
  const firstPage = new Promise((resolve) =>
    reading.view.addEventListener('relocate', resolve, { once: true }),
  )
  const restored = restorePageCounts(reading)
  reading.savedPageCounts = Promise.race([restored, wait(RESTORE_WAIT_MS)])
  await restored
  await firstPage
  if (!reading.pageNumbers.estimate) await countImages(reading)
}

async function restorePageCounts(reading: Reading): Promise<void> {
  const { book, otherCounts, pageNumbers } = reading
  try {
    const cache = reading.pageCountCache ?? (await openPageCountCache())
    if (reading.closed) {
      cache.close()
      return
    }
    reading.pageCountCache = cache
    const record = await readPageCounts(cache, cacheId(reading))
    if (!record) return
    // Earlier versions took a picture on a page of its own for several.
    const isUsable = record.estimate?.plates !== undefined
    if (isUsable && record.estimate?.fractions.length === book.sections.length + 1) {
      pageNumbers.estimate ??= record.estimate
    }
    const visited = Object.entries(record.sectionPageMap)
    const counts = {
      layout: record.layout ?? layoutOf(reading),
      total: record.totalPages,
      visited: new Map(visited.map(([index, pages]) => [Number(index), pages])),
    }
    if (isSameLayout(counts.layout, reading.countedLayout)) adoptCounts(reading, counts)
    else otherCounts.push(counts)
  } catch (error) {
    console.warn('[PageCount] Reading without saved page counts:', error)
  }
}

/** The numbers of the page on screen. New counts are stored at once, since no page is told of its end. */
export function numberPages(
  reading: Reading,
): Pick<ViewLocation, 'chapterLocation' | 'bookCurrentPage' | 'bookTotalPages'> {
  followLayout(reading)
  const { book, index, pageNumbers, progress, renderer } = reading
  const { total, visited } = pageNumbers
  const counted = visited.get(index)
  const chapter = chapterPages(reading)
  const pages = bookPages(pageNumbers, progress?.sections.sectionFractions ?? [], {
    index,
    sectionCount: book.sections.length,
    chapter,
    measured: Boolean(renderer.pages),
  })
  if (pages.total !== total || visited.get(index) !== counted) void storePageCounts(reading)
  return { chapterLocation: chapter, bookCurrentPage: pages.current, bookTotalPages: pages.total }
}

/** Paginated chapters have a blank page at each end; scrolled ones have none and count from 0. */
function chapterPages({ renderer }: Reading): ChapterPages {
  const { scrolled, page = 1, pages = 0 } = renderer
  if (scrolled) {
    const total = Math.max(1, pages)
    return { current: Math.min(page + 1, total), total }
  }
  return { current: Math.max(1, page), total: pages > 2 ? pages - 2 : 1 }
}

/** Counts hold only for the layout they were made in, so another one goes on with its own. */
function followLayout(reading: Reading): void {
  const { countedLayout, otherCounts, pageNumbers } = reading
  const layout = layoutOf(reading)
  if (reading.isFixedLayout || isSameLayout(layout, countedLayout)) return
  if (countedLayout) {
    const { total, visited } = pageNumbers
    otherCounts.push({ layout: countedLayout, total, visited })
    Object.assign(pageNumbers, { total: null, visited: new Map() })
  }
  reading.countedLayout = layout
  pageNumbers.expected = expectedPages(reading)
  const known = otherCounts.findLastIndex((counts) => isSameLayout(counts.layout, layout))
  if (known >= 0) adoptCounts(reading, otherCounts.splice(known, 1)[0]!)
}

function expectedPages({ progress, renderer, typesetting }: Reading): number | undefined {
  const { clientWidth, clientHeight: height, scrolled } = renderer
  const bytes = progress?.sections.sizeTotal
  if (!bytes || !clientWidth || !height) return undefined
  const width = scrolled ? Math.min(clientWidth, LONGEST_LINE) : clientWidth
  return expectPages(bytes, { width, height, typeSize: typeSizeOf(renderer, typesetting) })
}

function adoptCounts({ pageNumbers }: Reading, { total, visited }: LayoutCounts): void {
  pageNumbers.total ??= total
  for (const [index, pages] of visited) {
    // A section that is on screen already has been counted anew.
    if (!pageNumbers.visited.has(index)) pageNumbers.visited.set(index, pages)
  }
}

function isSameLayout(a: PageLayout, b: PageLayout | undefined): boolean {
  return a.name === b?.name && Math.abs(a.height - b.height) <= a.height * SYSTEM_BARS_SHARE
}

/** Call it before the text is set in another way. */
export function changeTypesetting(reading: Reading, typesetting: Typesetting): void {
  const { typeSize } = reading.typesetting
  reading.typesetting = typesetting
  if (reading.pageCountCache && typeSize !== typesetting.typeSize) void restorePageCounts(reading)
}

function layoutOf({ renderer, typesetting }: Reading): PageLayout {
  const { clientWidth, clientHeight } = renderer
  const name = [typesetting.typeSize, typesetting.details, clientWidth].join(' ')
  return { name, height: clientHeight }
}

async function countImages(reading: Reading): Promise<void> {
  const { book, pageNumbers, view } = reading
  try {
    const counts: number[] = []
    const plates: number[] = []
    let sliceEnd = 0
    for (const [index, section] of book.sections.entries()) {
      // In short slices between other work: all at once would choke a phone.
      if (performance.now() >= sliceEnd) {
        await idle()
        sliceEnd = performance.now() + SLICE_MS
      }
      if (reading.closed) return
      const doc = await documentOf(section)
      counts.push(doc?.querySelectorAll('img').length ?? 0)
      if (doc && section.linear !== 'no' && isPlate(doc)) plates.push(index)
    }
    const estimate = estimatePages(book.sections, counts, plates)
    if (!estimate || reading.closed) return
    pageNumbers.estimate = estimate
    if (!reading.lastLocation) return
    reading.lastLocation = { ...reading.lastLocation, ...numberPages(reading) }
    void storePageCounts(reading)
    emit(view, 'relocate', reading.lastLocation)
  } catch (error) {
    console.error('[PageCount] Image counting failed:', error)
  }
}

async function documentOf(section: EngineSection): Promise<Document | undefined> {
  try {
    return await section.createDocument?.()
  } catch (error) {
    console.warn('[PageCount] Failed to count images for section:', section.id, error)
    return undefined
  }
}

/** A section that holds one picture, at most with its caption. */
function isPlate({ body }: Document): boolean {
  if (body?.querySelectorAll('img, svg').length !== 1) return false
  return body.textContent.trim().length <= LONGEST_CAPTION
}

/** A lost record costs only better page numbers the next time. */
async function storePageCounts(reading: Reading): Promise<void> {
  const { countedLayout: layout, pageCountCache, pageNumbers } = reading
  const { estimate, total, visited } = pageNumbers
  if (!pageCountCache || !total) return
  try {
    await savePageCounts(pageCountCache, cacheId(reading), total, visited, { estimate, layout })
  } catch (error) {
    console.warn('[PageCount] Page counts were not saved:', error)
  }
}

function cacheId({ book, pageCountKey, renderer, typesetting }: Reading): string {
  const { identifier, title } = book.metadata ?? {}
  const key = pageCountKey || identifier || title || 'unknown'
  return `${key}_${typeSizeOf(renderer, typesetting)}px`
}

/** In pixels. */
function typeSizeOf(renderer: Renderer, { typeSize }: Typesetting): number {
  const pageSize = Number.parseFloat(getComputedStyle(renderer).fontSize) || DEFAULT_TYPE_SIZE
  return Math.round(pageSize * typeSize * 100) / 100
}
