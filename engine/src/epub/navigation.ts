/*
 * Reads the table of contents, the page list and the landmarks of a book. Up to three attempts are
 * made in order: the navigation document as strict XML, the NCX file, and the navigation document
 * again as forgiving HTML. Each attempt goes through tryList, which turns a failure into a warning
 * and undefined, so that the next one can step in. References come out as decoded paths from the
 * root of the book.
 */
import type { LandmarkItem, TocItem } from '../shared/book'
import type { BookFiles } from '../shared/files/zipLoader'
import { HTML } from '../shared/markup/parseMarkup'
import type { Resources } from './package'
import { decodePath, resolveURL } from './paths'
import { childGetter, elementText, NS, readXml, words } from './xml'

/**
 * A list that is undefined was not found, while an empty one was found without entries;
 * readNavigation treats the two differently.
 */
interface Navigation {
  toc?: TocItem[]
  pageList?: TocItem[]
  landmarks?: LandmarkItem[]
}

/** Turns a reference in the navigation file into a path in the book. */
type Resolve = (reference: string) => string

/**
 * The contents come from the navigation document, or else from the older kind that many books still
 * carry beside it. Nothing in either can keep the book from opening.
 */
export async function readNavigation(
  files: BookFiles,
  { navPath, ncxPath, guide }: Resources,
): Promise<Navigation> {
  const nav = await tryList(navPath, async (path, resolve) =>
    parseNav(await read(files, path), resolve),
  )
  let { toc, pageList, landmarks }: Navigation = nav ?? {}
  if (!toc?.length) {
    const ncx = await tryList(ncxPath, async (path, resolve) =>
      parseNCX(await read(files, path), resolve),
    )
    // An empty contents list from the navigation document gives way only to an NCX that has
    // entries. The landmarks stay, since an NCX gives none.
    if (ncx && (!toc || ncx.toc?.length)) ({ toc, pageList } = ncx)
  }
  // A navigation document that parsed but has no contents list isn't read again; only one that
  // failed is.
  if (!toc && !nav) {
    // Better the contents of a slightly broken document than none at all.
    const lenient = await tryList(navPath, async (path, resolve) => {
      // The HTML parser doesn't throw on broken markup, and missing text simply gives a document
      // without lists.
      const text = (await files.loadText(path)) ?? ''
      return parseNav(new DOMParser().parseFromString(text, HTML), resolve)
    })
    if (lenient) ({ toc, pageList, landmarks } = lenient)
  }
  return { toc, pageList, landmarks: landmarks ?? guide }
}

async function read(files: BookFiles, path: string): Promise<Document> {
  const doc = await readXml(files, path)
  // Thrown for tryList to catch, so a missing file counts as a failed attempt like a broken one.
  if (!doc) throw new Error(`${path} is missing`)
  return doc
}

async function tryList(
  path: string | undefined,
  parse: (path: string, resolve: Resolve) => Promise<Navigation>,
): Promise<Navigation | undefined> {
  if (path === undefined) return undefined
  try {
    // resolveURL has decoded once already, so this undoes double encoding: "a%2520b.xhtml" becomes
    // "a%20b.xhtml" and then "a b.xhtml".
    return await parse(path, (reference) => decodePath(resolveURL(reference, path)))
  } catch (error) {
    console.warn(error)
    return undefined
  }
}

function parseNav(doc: Document, resolve: Resolve): Navigation {
  const { child, children, descendants } = childGetter(doc, NS.xhtml)
  // A document read as HTML has no namespaced attributes, so there the type is found only under
  // its literal name "epub:type".
  const types = (element: Element | undefined) =>
    words(element?.getAttributeNS(NS.ops, 'type') ?? element?.getAttribute('epub:type')) ?? []
  const readList = <T extends object>(
    list: Element,
    extra: (link: Element | undefined) => T,
  ): (TocItem & T)[] =>
    children(list, 'li').map((entry) => {
      // A heading that leads nowhere is a span; it keeps its label and sublist but gets no href.
      const link = child(entry, 'a') ?? child(entry, 'span')
      const href = link?.getAttribute('href')
      const sublist = child(entry, 'ol')
      return {
        label: elementText(link) || (link?.getAttribute('title') ?? ''),
        href: href ? resolve(href) : undefined,
        subitems: sublist && readList(sublist, extra),
        ...extra(link),
      }
    })
  const navigation: Navigation = {}
  for (const nav of descendants(doc, 'nav')) {
    const list = child(nav, 'ol')
    if (!list) continue
    const type = types(nav)
    // The first list of each kind is kept, and later ones of the same kind are ignored.
    if (type.includes('toc')) navigation.toc ??= readList(list, () => ({}))
    else if (type.includes('page-list')) navigation.pageList ??= readList(list, () => ({}))
    else if (type.includes('landmarks')) {
      navigation.landmarks ??= readList(list, (link) => ({ type: types(link) }))
    }
  }
  return navigation
}

function parseNCX(doc: Document, resolve: Resolve): Navigation {
  const { child, children } = childGetter(doc, NS.ncx)
  const readEntry = (entry: Element): TocItem => {
    const source = child(entry, 'content')?.getAttribute('src')
    return {
      label: elementText(child(entry, 'navLabel')),
      href: source ? resolve(source) : undefined,
    }
  }
  const readPoint = (point: Element): TocItem => {
    // Points nest to any depth. A point without children gets undefined and not an empty list, as
    // entries of the navigation document do.
    const points = children(point, 'navPoint')
    return {
      ...readEntry(point),
      subitems: points.length > 0 ? points.map(readPoint) : undefined,
    }
  }
  // Without a navMap the contents stay undefined, which lets readNavigation fall back to the
  // lenient reading.
  const map = child(doc.documentElement, 'navMap')
  const pages = child(doc.documentElement, 'pageList')
  return {
    toc: map && children(map, 'navPoint').map(readPoint),
    pageList: pages && children(pages, 'pageTarget').map(readEntry),
  }
}
