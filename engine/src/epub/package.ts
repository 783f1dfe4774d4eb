import { fromElements, toElement, toRange } from '../epubcfi'
import type { AnchorFinder, LandmarkItem } from '../shared/book'
import { splitSection } from '../shared/fakeSpineCfi'
import { SVG } from '../shared/markup/parseMarkup'
import { findCoverItem } from './cover'
import { resolveURL } from './paths'
import { childGetter, NS, words } from './xml'

export interface ManifestItem {
  /** Path from the root of the container. */
  href: string
  id: string | null
  /** Turns into "text/html" for good when a chapter proves to be no well-formed XHTML. */
  mediaType: string
  properties?: string[]
  /** Id of the item that narrates this one. */
  mediaOverlay: string | null
}

interface SpineEntry {
  idref: string | null
  id: string | null
  linear: string | null
  properties?: string[]
}

interface GuideReference extends LandmarkItem {
  href: string
}

/** Browsers take these under their exact types only, and old books call them other things. */
const EXACT_TYPES = [
  [/\.css$/i, 'text/css'],
  [/\.svg$/i, SVG],
] as const

/** Browsers overlook letter case, blanks and parameters in a type, so two ways to write it mean one. */
function typeOf(item: Element): string {
  const exact = EXACT_TYPES.find(([name]) => name.test(item.getAttribute('href')!))
  return (
    exact?.[1] ?? (item.getAttribute('media-type') ?? '').split(';', 1)[0]!.trim().toLowerCase()
  )
}

/** What the package document says the book is made of. */
export class Resources {
  readonly manifest: ManifestItem[]
  readonly spine: SpineEntry[]
  readonly guide?: GuideReference[]
  readonly pageProgressionDirection: string | null
  readonly navPath?: string
  readonly ncxPath?: string
  /** The cover is either a picture or a page, never both. */
  readonly cover?: ManifestItem
  readonly coverPage?: ManifestItem
  /** Position of each spine entry in the package document, the first half of every reading position. */
  readonly cfis: string[]
  /** Contents pages that were taken out of the reading order. */
  readonly hiddenTocHrefs = new Set<string>()
  readonly #byHref = new Map<string, ManifestItem>()

  constructor(
    readonly opf: Document,
    path: string,
  ) {
    const { child, children } = childGetter(opf, NS.package)
    const part = (name: string) => {
      const element = child(opf.documentElement, name)
      if (!element) throw new Error(`The package document has no ${name}`)
      return element
    }
    part('metadata')
    this.manifest = children(part('manifest'), 'item')
      .filter((item) => item.hasAttribute('href'))
      .map((item) => ({
        href: resolveURL(item.getAttribute('href')!, path),
        id: item.getAttribute('id'),
        mediaType: typeOf(item),
        properties: words(item.getAttribute('properties')),
        mediaOverlay: item.getAttribute('media-overlay'),
      }))
    for (const item of this.manifest) {
      if (!this.#byHref.has(item.href)) this.#byHref.set(item.href, item)
    }

    const spine = part('spine')
    const itemrefs = children(spine, 'itemref')
    if (itemrefs.length === 0) throw new Error('The package document lists no chapters')
    this.spine = itemrefs.map((itemref) => ({
      idref: itemref.getAttribute('idref'),
      id: itemref.getAttribute('id'),
      linear: itemref.getAttribute('linear'),
      properties: words(itemref.getAttribute('properties')),
    }))
    this.cfis = fromElements(itemrefs)
    this.pageProgressionDirection = spine.getAttribute('page-progression-direction')

    const guide = child(opf.documentElement, 'guide')
    this.guide =
      guide &&
      children(guide, 'reference')
        .filter((reference) => reference.hasAttribute('href'))
        .map((reference) => ({
          label: reference.getAttribute('title'),
          type: words(reference.getAttribute('type')) ?? [],
          href: resolveURL(reference.getAttribute('href')!, path),
        }))

    this.navPath = this.getItemByProperty('nav')?.href
    const ncx =
      this.getItemByID(spine.getAttribute('toc')) ??
      this.manifest.find((item) => item.mediaType === 'application/x-dtbncx+xml')
    this.ncxPath = ncx?.href
    const cover = findCoverItem(this)
    if (cover?.mediaType.includes('html')) this.coverPage = cover
    else this.cover = cover
  }

  getItemByID(id: string | null | undefined): ManifestItem | undefined {
    return id === null || id === undefined
      ? undefined
      : this.manifest.find((item) => item.id === id)
  }

  getItemByHref(href: string): ManifestItem | undefined {
    return this.#byHref.get(href)
  }

  getItemByProperty(property: string): ManifestItem | undefined {
    return this.manifest.find((item) => item.properties?.includes(property))
  }

  /** The manifest id of the chapter that a position lies in, and the place in its document. */
  resolveCFI(cfi: string): { idref: string | null; anchor: AnchorFinder } {
    const position = splitSection(cfi)
    const steps = position?.section
    if (!position || !steps?.length) throw new Error(`${cfi} is no position in this book`)
    let itemref = toElement(this.opf, steps) as Element
    if (itemref.localName !== 'itemref') {
      // The id belongs to some other element, such as the chapter's manifest item: count instead.
      steps.at(-1)!.id = undefined
      itemref = toElement(this.opf, steps) as Element
    }
    return {
      idref: itemref.getAttribute?.('idref') ?? null,
      anchor: (doc) => toRange(doc, position.inner),
    }
  }
}
