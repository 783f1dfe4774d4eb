import type { EPUB } from '../../epub'
import type { EngineBook } from '../../shared/book'
import { page } from '../page'
import { COVER_ATTRIBUTE } from './readingStyles'

/** A first section with a picture and less text than this is taken for a cover. */
const MAX_COVER_TEXT = 40

const coverHrefs = new WeakMap<EngineBook, Set<string>>()

/** Marks the pictures of a cover, which no page colour dims. */
export function markCoverImages(doc: Document, index: number): void {
  const book = page.view?.book
  if (!doc.body || !book) return
  const pictures = doc.body.querySelectorAll('img, svg')
  const known = coverHrefs.get(book) ?? getCoverHrefs(book)
  coverHrefs.set(book, known)
  const isCover =
    known.size > 0
      ? known.has(String(book.sections[index]?.id))
      : index === 0 && doc.body.textContent.replace(/\s/g, '').length < MAX_COVER_TEXT
  if (!isCover) return
  for (const picture of pictures) picture.setAttribute(COVER_ATTRIBUTE, '')
}

/** The files that an EPUB names as its cover, a picture or pages around it; other formats name none. */
function getCoverHrefs(book: EngineBook): Set<string> {
  const { resources, landmarks } = book as Partial<EPUB>
  if (!resources) return new Set()
  const { cover, coverPage, spine } = resources
  const items = [
    coverPage,
    cover,
    resources.getItemByProperty('cover'),
    ...spine
      .filter(({ properties }) => properties?.includes('cover'))
      .map(({ idref }) => resources.getItemByID(idref)),
  ]
  const places = landmarks?.filter(({ type }) => type.includes('cover')) ?? []
  return new Set([...items, ...places].flatMap((item) => item?.href?.split('#')[0] ?? []))
}
