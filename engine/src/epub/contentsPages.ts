import type { EngineSection, TocItem } from '../shared/book'
import type { BookFiles } from '../shared/files/zipLoader'
import { collapseSpace } from '../shared/text/collapseSpace'
import { ownTextFilter } from '../shared/text/ownText'
import type { Resources } from './package'
import { decodePath, withoutFragment } from './paths'

/** Contents pages stand near the front; looking further would only cost time. */
const SEARCHED_SECTIONS = 15
const FEWEST_TARGETS = 5
/** How much of the contents a page must lead to: one that is named as contents, and any other. */
const NAMED_COVERAGE = 0.8
const COVERAGE = 0.9
/** Room for a heading. A title page or a dedication in the same file is longer, and must be read. */
const MOST_OTHER_TEXT = 60
const BLOCKS = 'p, li, tr, dt, dd, div, section, blockquote, h1, h2, h3, h4, h5, h6'

/**
 * Many books carry their table of contents as pages too. The reader has its own, so these pages leave
 * the reading order, yet keep their place in it: positions and links into them still work.
 * @returns the table of contents without the entries that lead into such pages
 */
export async function hideContentsPages(
  sections: EngineSection[],
  toc: TocItem[] | undefined,
  resources: Resources,
  files: BookFiles,
): Promise<TocItem[] | undefined> {
  const hide = (href: string) => {
    const isLast = sections.every(({ id, linear }) => id === href || linear === 'no')
    if (isLast) return
    resources.hiddenTocHrefs.add(href)
    for (const section of sections.filter(({ id }) => id === href)) {
      section.nuvikHiddenToc = true
      section.linear = 'no'
    }
  }
  for (const href of markedPages(resources)) {
    const section = sections.find(({ id }) => id === href)!
    try {
      if (!holdsMore(await section.createDocument!())) hide(href)
    } catch (error) {
      console.warn(error)
    }
  }
  const unmarked = toc && (await findStaticTocPage(sections, toc, resources, files))
  if (unmarked) hide(unmarked)
  if (!toc || resources.hiddenTocHrefs.size === 0) return toc
  return prune(toc, new Set([...resources.hiddenTocHrefs].map(decodePath)))
}

/** The pages that the package itself calls its contents. */
function markedPages(resources: Resources): string[] {
  const { spine, guide = [], cover, coverPage } = resources
  const named = guide
    // A list that is only a part of its file must not take the rest of the file along.
    .filter(({ type, href }) => type.includes('toc') && !href.includes('#'))
    .filter(({ href }) => !titlePaths(resources).has(href))
    .map(({ href }) => href)
  return [resources.navPath, ...named].filter((href) => {
    const item = href === undefined ? undefined : resources.getItemByHref(href)
    return (
      item !== undefined &&
      item !== cover &&
      item !== coverPage &&
      spine.some(({ idref }) => idref === item.id)
    )
  }) as string[]
}

function titlePaths({ guide = [] }: Resources): Set<string> {
  return new Set(
    guide
      .filter(({ type }) => type.includes('cover') || type.includes('title-page'))
      .map(({ href }) => withoutFragment(href)),
  )
}

/** Finds a page that nothing marks: most of it is links, and they lead where the contents lead. */
async function findStaticTocPage(
  sections: EngineSection[],
  toc: TocItem[],
  resources: Resources,
  files: BookFiles,
): Promise<string | undefined> {
  const targets = new Set(targetsOf(toc))
  if (targets.size < FEWEST_TARGETS) return undefined
  const titles = titlePaths(resources)
  const fewestLinks = Math.max(FEWEST_TARGETS, targets.size * NAMED_COVERAGE)
  for (const section of sections.slice(0, SEARCHED_SECTIONS)) {
    const path = section.id as string
    if (section.nuvikHiddenToc || isCover(path, resources)) continue
    const isNamed = /^(toc|contents|tableofcontents|目录)[-_]?\d*$/i.test(baseName(path))
    if (!isNamed && titles.has(path)) continue
    try {
      // Most chapters hold too few links to be worth parsing.
      const text = (await files.loadText(path)) ?? ''
      if ((text.match(/href/gi)?.length ?? 0) < fewestLinks) continue
      const doc = await section.createDocument!()
      const { links, linkShare } = readLinks(doc, section)
      if (links.size < FEWEST_TARGETS || holdsMore(doc)) continue
      const coverage = [...targets].filter((target) => links.has(target)).length / targets.size
      if (isNamed ? coverage >= NAMED_COVERAGE : coverage >= COVERAGE && linkShare >= 0.5) {
        return path
      }
    } catch (error) {
      console.warn(error)
    }
  }
  return undefined
}

function isCover(path: string, { cover, coverPage }: Resources): boolean {
  return path === cover?.href || path === coverPage?.href
}

function targetsOf(items: TocItem[]): string[] {
  return items.flatMap(({ href, subitems }) => [
    ...(href ? [withoutFragment(href)] : []),
    ...targetsOf(subitems ?? []),
  ])
}

function baseName(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1).replace(/\.[^.]*$/, '')
}

function readLinks(doc: Document, section: EngineSection) {
  const links = new Set<string>()
  let linkLength = 0
  for (const link of doc.querySelectorAll('a[href]')) {
    const href = link.getAttribute('href')!
    if (!href || href.startsWith('#')) continue
    links.add(withoutFragment(decodePath(section.resolveHref!(href))))
    linkLength += collapseSpace(link.textContent).length
  }
  const length = collapseSpace(doc.body?.textContent ?? '').length
  return { links, linkShare: length > 0 ? linkLength / length : 0 }
}

/** Whether a page has more to read or to see than its links and what stands beside them. */
function holdsMore(doc: Document): boolean {
  const pictures = Array.from(doc.querySelectorAll('img, svg'))
  if (pictures.some((picture) => !picture.closest('a'))) return true
  const kinds = NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT
  const walker = doc.createTreeWalker(doc.body, kinds, ownTextFilter)
  let length = 0
  while (walker.nextNode()) {
    const { parentElement, data } = walker.currentNode as Text
    const block = parentElement?.closest(BLOCKS)
    if (block && !block.querySelector('a[href]')) length += collapseSpace(data).length
  }
  return length > MOST_OTHER_TEXT
}

/** An entry that leads into a hidden page goes with everything below it. */
function prune(items: TocItem[], hidden: Set<string>): TocItem[] {
  return items
    .filter(({ href }) => !href || !hidden.has(withoutFragment(href)))
    .map((item) => (item.subitems ? { ...item, subitems: prune(item.subitems, hidden) } : item))
}
