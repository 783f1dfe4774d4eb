import { wait } from '../paginator/animation'
import type { EngineSection } from '../shared/book'
import { emit } from './events'
import { openPageCountCache, readPageCounts, savePageCounts } from './pageCountCache'
import { estimatePages } from './pageNumbers'
import type { Reading } from './reading'

const IDLE_TIMEOUT_MS = 100
const SLICE_MS = 8
const RESTORE_WAIT_MS = 2000

/**
 * Makes the page numbers of a book better while it is read: from what an earlier opening has counted,
 * then from the pictures of all sections. Only the first step is waited for, see `savedPageCounts`.
 */
export async function refinePageNumbers(reading: Reading): Promise<void> {
  const firstPage = new Promise((resolve) =>
    reading.view.addEventListener('relocate', resolve, { once: true }),
  )
  const restored = restorePageCounts(reading)
  reading.savedPageCounts = Promise.race([restored, wait(RESTORE_WAIT_MS)])
  await restored
  await firstPage
  await countImages(reading)
}

async function restorePageCounts(reading: Reading): Promise<void> {
  const { pageNumbers } = reading
  try {
    const cache = await openPageCountCache()
    if (reading.closed) {
      cache.close()
      return
    }
    reading.pageCountCache = cache
    const record = await readPageCounts(cache, cacheId(reading))
    if (!record) return
    pageNumbers.total ??= record.totalPages
    for (const [index, pages] of Object.entries(record.sectionPageMap)) {
      // A section that is on screen already has been counted anew.
      if (!pageNumbers.visited.has(Number(index))) pageNumbers.visited.set(Number(index), pages)
    }
  } catch (error) {
    console.warn('[PageCount] Reading without saved page counts:', error)
  }
}

async function countImages(reading: Reading): Promise<void> {
  const { book, pageNumbers, view } = reading
  try {
    const counts: number[] = []
    let sliceEnd = 0
    for (const section of book.sections) {
      // In short slices between other work: all at once would choke a phone.
      if (performance.now() >= sliceEnd) {
        await idle()
        sliceEnd = performance.now() + SLICE_MS
      }
      if (reading.closed) return
      counts.push(await imagesIn(section))
    }
    const estimate = estimatePages(book.sections, counts)
    if (!estimate || reading.closed) return
    pageNumbers.estimate = estimate
    pageNumbers.total = estimate.total
    void storePageCounts(reading)
    if (reading.lastLocation) emit(view, 'relocate', reading.lastLocation)
  } catch (error) {
    console.error('[PageCount] Image counting failed:', error)
  }
}

async function imagesIn(section: EngineSection): Promise<number> {
  if (!section.createDocument) return 0
  try {
    return (await section.createDocument()).querySelectorAll('img').length
  } catch (error) {
    console.warn('[PageCount] Failed to count images for section:', section.id, error)
    return 0
  }
}

/** A lost record costs only better page numbers the next time. */
export async function storePageCounts(reading: Reading): Promise<void> {
  const { pageCountCache, pageNumbers } = reading
  if (!pageCountCache || !pageNumbers.total) return
  try {
    await savePageCounts(pageCountCache, cacheId(reading), pageNumbers.total, pageNumbers.visited)
  } catch (error) {
    console.warn('[PageCount] Page counts were not saved:', error)
  }
}

/** The font size is the host page's: the reading style applies inside the chapters only. */
function cacheId({ book, pageCountKey, renderer }: Reading): string {
  const { identifier, title } = book.metadata ?? {}
  const key = pageCountKey || identifier || title || 'unknown'
  return `${key}_${getComputedStyle(renderer).fontSize || '16px'}`
}

function idle(): Promise<void> {
  return new Promise((resolve) => {
    // Not every web view knows idle callbacks.
    if (typeof requestIdleCallback === 'function') {
      requestIdleCallback(() => resolve(), { timeout: IDLE_TIMEOUT_MS })
    } else setTimeout(resolve)
  })
}
