/*
 * Finds the cover among the files of a book and loads it as a picture. `findCoverItem` only picks
 * a manifest item, from declarations first and from names last. `loadCover` reads the `cover` and
 * `coverPage` that the resources already hold, then tries loose files, and passes on to the next
 * source whenever one gives no picture.
 */
import type { BookFiles } from '../shared/files/zipLoader'
import { parseMarkup, XHTML } from '../shared/markup/parseMarkup'
import type { ManifestItem, Resources } from './package'
import { resolveURL } from './paths'
import { NS } from './xml'

/** The declared cover, else the item that most looks like one, down to the first picture of all. */
export function findCoverItem(
  resources: Pick<
    Resources,
    'opf' | 'manifest' | 'guide' | 'getItemByID' | 'getItemByHref' | 'getItemByProperty'
  >,
): ManifestItem | undefined {
  const { opf, manifest, guide } = resources
  // Its content attribute holds the id of a manifest item.
  const declared = [...opf.getElementsByTagNameNS('*', 'meta')].find(
    (meta) => meta.getAttribute('name') === 'cover',
  )
  const reference = guide?.find(({ type }) => type.includes('cover'))
  const pictures = manifest.filter((item) => item.mediaType.startsWith('image/'))
  const picture = (test: (id: string, href: string) => boolean) =>
    pictures.find(({ id, href }) => test(id?.toLowerCase() ?? '', href.toLowerCase()))
  // Order decides: declarations come before guesses by id or file name, so "images/cover_1.png" is
  // found by its name only when nothing before it leads to an item. The guide may name a page, so
  // the result need not be an image.
  return (
    resources.getItemByProperty('cover-image') ??
    resources.getItemByID(declared?.getAttribute('content')) ??
    (reference && resources.getItemByHref(reference.href)) ??
    picture((id) => ['cover', 'cover-image', 'coverimage'].includes(id)) ??
    picture((_, href) => /\/cover[._]|cover\.(jpg|png|jpeg|gif)$/.test(href)) ??
    picture((id) => id.includes('titlepage')) ??
    pictures[0]
  )
}

/** Covers that some shops put beside the book instead of into it. */
const LOOSE_COVERS = new Map([
  ['iTunesArtwork', 'image/jpeg'],
  ['cover.jpg', 'image/jpeg'],
  ['cover.jpeg', 'image/jpeg'],
  ['cover.png', 'image/png'],
  ['cover.gif', 'image/gif'],
])

/** The cover as a picture. Each source that proves empty or broken leaves the next one to try. */
export async function loadCover(files: BookFiles, resources: Resources): Promise<Blob | undefined> {
  const { cover, coverPage } = resources
  if (cover) {
    const picture = await loadPicture(files, cover.href, cover.mediaType)
    if (picture) return picture
  }
  if (coverPage) {
    try {
      const picture = await loadFromPage(files, resources, coverPage)
      if (picture) return picture
    } catch (error) {
      console.warn('Failed to extract cover from XHTML page:', error)
    }
  }
  // These are looked up by name without the manifest, so the table supplies the type.
  for (const [name, type] of LOOSE_COVERS) {
    const picture = await loadPicture(files, name, type)
    if (picture) return picture
  }
  return undefined
}

async function loadPicture(
  files: BookFiles,
  path: string,
  type: string,
): Promise<Blob | undefined> {
  try {
    const blob = await files.loadBlob(path, type)
    // An empty file counts as no cover. The new blob carries the type asked for, whatever the
    // files gave.
    return blob?.size ? new Blob([blob], { type }) : undefined
  } catch {
    return undefined
  }
}

async function loadFromPage(
  files: BookFiles,
  resources: Resources,
  page: ManifestItem,
): Promise<Blob | undefined> {
  const { doc } = parseMarkup((await files.loadText(page.href)) ?? '', XHTML)
  const image = doc.getElementsByTagNameNS('*', 'image')[0]
  const references = [
    doc.getElementsByTagNameNS('*', 'img')[0]?.getAttribute('src'),
    image?.getAttribute('href') ?? image?.getAttributeNS(NS.xlink, 'href'),
  ]
  for (const reference of references) {
    // Only pictures listed in the manifest are taken, since their item supplies the path and type.
    // An `img` is tried before an SVG `image`.
    const item = reference && resources.getItemByHref(resolveURL(reference, page.href))
    const picture = item && (await loadPicture(files, item.href, item.mediaType))
    if (picture) return picture
  }
  return undefined
}
