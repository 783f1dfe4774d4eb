import type { StoredBytes } from '../db/schema'
import { loadBookZip } from './bookZip'

interface StoredSpine {
  packagePath: string
  /** One for every chapter that the package lists; absent where its manifest lacks the file. */
  hrefs: (string | undefined)[]
}

/** The chapters of a stored EPUB as positions count them; fails for a damaged book. */
export async function readStoredSpine(bookId: number, bytes: StoredBytes): Promise<StoredSpine> {
  const archive = await loadBookZip(bookId, bytes)
  const readXml = async (path: string) =>
    new DOMParser().parseFromString((await archive.loadText(path)) ?? '', 'application/xml')

  const container = await readXml('META-INF/container.xml')
  const packagePath = elementsOf(container, 'rootfile')[0]?.getAttribute('full-path')
  if (!packagePath) throw new Error('The book names no package document')
  const bookPackage = await readXml(packagePath)
  const items = elementsOf(bookPackage, 'item').filter((item) => item.hasAttribute('href'))
  const hrefs = elementsOf(bookPackage, 'itemref').map((itemref) => {
    const id = itemref.getAttribute('idref')
    return items.find((item) => item.id === id)?.getAttribute('href') ?? undefined
  })
  return { packagePath, hrefs }
}

/**
 * The section that the reader shows for a place among the listed chapters: it skips those without a
 * file. A book that can't be read is taken to have them all.
 */
export async function sectionOfSpineIndex(
  bookId: number,
  bytes: StoredBytes,
  spineIndex: number,
): Promise<number> {
  const spine = await readStoredSpine(bookId, bytes).catch(() => null)
  return spine
    ? spine.hrefs.slice(0, spineIndex).filter((href) => href !== undefined).length
    : spineIndex
}

function elementsOf(doc: Document, name: string): Element[] {
  return Array.from(doc.getElementsByTagNameNS('*', name))
}
