import { outsideLiveQuery } from '../outsideLiveQuery'
import { db, type ReadingExposureUnit } from '../schema'
import { type PackedNumbers, packNumbers, readCopy, storeCopy } from './copyDatabase'
import { readRows } from './readRows'

/** A page of a book with the words that the user has read on it. */
export interface ReadPage {
  id: number
  visibleAt: number
  /** The place in `hrefs`. */
  href: number
  /** The places in `forms`. */
  words: PackedNumbers | number[]
}

export interface ReadPages {
  pages: readonly ReadPage[]
  /** The word forms of all pages, each once. */
  forms: readonly string[]
  hrefs: readonly string[]
}

interface PackedPages extends Omit<ReadPages, 'pages'> {
  id: PackedNumbers
  visibleAt: PackedNumbers
  href: PackedNumbers
  wordCount: PackedNumbers
  /** Those of all pages in a row. */
  words: PackedNumbers
  /** No page that was read up to this time is missing or was read again. */
  until: number
}

const NONE = new Uint8Array()
const NO_PAGES: PackedPages = {
  id: NONE,
  visibleAt: NONE,
  href: NONE,
  wordCount: NONE,
  words: NONE,
  forms: [],
  hrefs: [],
  until: 0,
}

/** With fewer new pages the copy is not renewed: they are read from their table each time. */
const FEWEST_TO_COPY = 100

/** All pages that were read; only those read since the last copy come from their table. */
export function getReadPages(): Promise<ReadPages> {
  return outsideLiveQuery(async () => {
    const copy = await readCopy('readPages', NO_PAGES)
    const { ids, newest, until } = await compareWithTable(copy.columns.until)
    const forms = createNumbering(copy.columns.forms)
    const hrefs = createNumbering(copy.columns.hrefs)
    const packPage = ({ id, visibleAt, sectionHref, lemmas }: ReadingExposureUnit): ReadPage => ({
      id,
      visibleAt,
      href: hrefs.numberOf(sectionHref),
      words: (lemmas ?? []).map(forms.numberOf),
    })
    const byId = new Map(unpackPages(copy.columns).map((page) => [page.id, page]))
    for (const unit of newest) byId.set(unit.id, packPage(unit))
    const missing = ids.filter((id) => !byId.has(id))
    for (const page of await readRows(db.readingExposureUnits, missing, packPage)) {
      byId.set(page.id, page)
    }
    const pages = ids.flatMap((id) => byId.get(id) ?? [])
    const read = { pages, forms: forms.list, hrefs: hrefs.list }
    if (newest.length + missing.length >= FEWEST_TO_COPY) {
      await storeCopy({ ...copy, columns: { ...packPages(read), until } })
    }
    return read
  })
}

/** One transaction, so that no page that is read meanwhile falls between the answers. */
function compareWithTable(copiedUntil: number) {
  const units = db.readingExposureUnits
  return db.transaction('r', units, async () => {
    const [ids, latest, newest] = await Promise.all([
      units.toCollection().primaryKeys(),
      units.orderBy('visibleAt').last(),
      copiedUntil ? units.where('visibleAt').aboveOrEqual(copiedUntil).toArray() : [],
    ])
    return { ids, newest, until: latest?.visibleAt ?? 0 }
  })
}

/** Gives each text its place in a growing list. */
function createNumbering(texts: readonly string[]) {
  const list = [...texts]
  const numbers = new Map(list.map((text, at) => [text, at]))
  return {
    list,
    numberOf(text: string): number {
      const known = numbers.get(text)
      if (known !== undefined) return known
      numbers.set(text, list.length)
      return list.push(text) - 1
    },
  }
}

function packPages({ pages, forms, hrefs }: ReadPages): Omit<PackedPages, 'until'> {
  const words = new Uint32Array(pages.reduce((sum, page) => sum + page.words.length, 0))
  let start = 0
  for (const page of pages) {
    words.set(page.words, start)
    start += page.words.length
  }
  return {
    id: packNumbers(pages.map(({ id }) => id)),
    visibleAt: packNumbers(pages.map(({ visibleAt }) => visibleAt)),
    href: packNumbers(pages.map(({ href }) => href)),
    wordCount: packNumbers(pages.map(({ words }) => words.length)),
    words,
    forms,
    hrefs,
  }
}

function unpackPages({ id, visibleAt, href, wordCount, words }: PackedPages): ReadPage[] {
  let start = 0
  return Array.from(id, (pageId, at) => {
    const end = start + wordCount[at]!
    const page = {
      id: pageId,
      visibleAt: visibleAt[at]!,
      href: href[at]!,
      words: words.subarray(start, end),
    }
    start = end
    return page
  })
}
