import { runningFractions } from '../progress'
import type { EngineSection } from '../shared/book'

const BYTES_PER_PAGE = 1500
/** A picture fills a page of its own and weighs in its section's bytes. */
const BYTES_PER_IMAGE = 5000
/** A title page or a dedication tells nothing of how much text fills a page. */
const MIN_TELLING_PAGES = 3
const UNKNOWN_TOTAL = 100

/** Measured on novels, markup included, at a type size of 18 px on a page of this size. */
const MEASURED = { bytes: 930, width: 390, height: 844, typeSize: 18 }
/** Longer lines leave more room free at the ends of paragraphs. */
const AREA_EXPONENT = 0.85
/** The share of a book that must have been displayed to tell as much as its size. */
const SIZE_WEIGHT = 0.1

/** Page numbers of the whole book are estimates that get better as sections are displayed. */
export interface PageNumbers {
  /** The last known total, null until there is one. */
  total: number | null
  /** Page counts of the sections as they were last displayed, by section index. */
  visited: Map<number, number>
  /** What the book's size promises, for pages as they are laid out now. */
  expected?: number
  /** In reflowable books known once the images of all sections have been counted. */
  estimate?: PageEstimate
}

export interface PageEstimate {
  /** Where each section starts in the book, as in the section progress. */
  fractions: number[]
  total: number
  /** Indexes of the sections that hold a picture alone: a page each, however the text is set. */
  plates?: number[]
}

export interface ChapterPages {
  current: number
  total: number
}

/** Pages by size and images; nothing for a book without any weight. */
export function estimatePages(
  sections: EngineSection[],
  imageCounts: number[],
  plates: number[] = [],
): PageEstimate | undefined {
  const estimate = estimateFrom(
    sections.map(({ linear, size }, index) => {
      if (linear === 'no' || !size) return 0
      if (plates.includes(index)) return 1
      const images = imageCounts[index] ?? 0
      const textPages = Math.round((size - images * BYTES_PER_IMAGE) / BYTES_PER_PAGE)
      return Math.max(1, textPages) + images
    }),
  )
  return estimate && { ...estimate, plates }
}

/** Pages of a text by its bytes; width and height are those of a page, all lengths in pixels. */
export function expectPages(
  bytes: number,
  { width, height, typeSize }: { width: number; height: number; typeSize: number },
): number {
  const area = (width * height) / (MEASURED.width * MEASURED.height)
  const type = typeSize / MEASURED.typeSize
  return bytes / ((MEASURED.bytes * area ** AREA_EXPONENT) / type ** 2)
}

/** In fixed layout every section is a page. */
export function countFixedPages(sections: EngineSection[]): PageEstimate | undefined {
  return estimateFrom(sections.map(({ linear }) => (linear === 'no' ? 0 : 1)))
}

function estimateFrom(pages: number[]): PageEstimate | undefined {
  const total = pages.reduce((sum, count) => sum + count, 0)
  return total > 0 ? { fractions: runningFractions(pages, total), total } : undefined
}

/**
 * The book page of a chapter page. `measured` says that the chapter's own count is a real one, which
 * then stands for that chapter from now on.
 */
export function bookPages(
  numbers: PageNumbers,
  sizeFractions: number[],
  place: { index: number; sectionCount: number; chapter: ChapterPages; measured: boolean },
): ChapterPages {
  const { index, sectionCount, chapter, measured } = place
  const fractions = numbers.estimate?.fractions ?? sizeFractions
  if (fractions.some(Number.isNaN)) return { current: 1, total: 1 }

  const share = (section: number) => (fractions[section + 1] ?? 1) - (fractions[section] ?? 0)
  if (measured) numbers.visited.set(index, chapter.total)
  const plates = new Set(numbers.estimate?.plates)
  const wholeBook = totalByDensity(numbers, share)
  const pagesUpTo = (end: number) => {
    let pages = 0
    for (let section = 0; section < end; section++) {
      const unseen = plates.has(section) ? 1 : Math.round(wholeBook * share(section))
      pages += numbers.visited.get(section) ?? unseen
    }
    return pages
  }
  const current = Math.max(pagesUpTo(index) + chapter.current, 1)
  const total = Math.max(pagesUpTo(sectionCount), current)
  numbers.total = total
  return { current, total }
}

/**
 * How many pages the whole book would have if all of it was text, by the chapters that have been
 * displayed and by its size. The first chapters alone would mislead: prefaces and lists are set in
 * another way than the story.
 */
function totalByDensity(
  { visited, expected, estimate, total }: PageNumbers,
  share: (section: number) => number,
): number {
  const ofPlates = (estimate?.plates ?? []).reduce((sum, section) => sum + share(section), 0)
  let shares = expected ? SIZE_WEIGHT * (1 - ofPlates) : 0
  let pages = (expected ?? 0) * SIZE_WEIGHT
  for (const [section, count] of visited) {
    if (count < MIN_TELLING_PAGES || share(section) <= 0) continue
    pages += count
    shares += share(section)
  }
  return shares > 0 ? pages / shares : (estimate?.total ?? total ?? UNKNOWN_TOTAL)
}
