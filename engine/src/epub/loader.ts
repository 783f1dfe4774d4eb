import { inertType } from '../shared/files/inertType'
import { ObjectUrls, type ServedResource } from '../shared/files/objectUrls'
import type { BookFiles } from '../shared/files/zipLoader'
import { isExternalLink } from '../shared/markup/externalLink'
import { harmlessMarkup, textBlob } from '../shared/markup/harmlessDocument'
import { HTML, markupType, parseMarkup, SVG, XHTML } from '../shared/markup/parseMarkup'
import { replaceCSS } from './css'
import type { ManifestItem, Resources } from './package'
import { resolveURL } from './paths'
import { replaceReferences } from './references'

const SCRIPT = /\/(x-)?(javascript|ecmascript)/
const CSS = 'text/css'
const UNKNOWN = 'application/octet-stream'

const TYPES_BY_EXTENSION = new Map([
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['png', 'image/png'],
  ['gif', 'image/gif'],
  ['svg', SVG],
  ['webp', 'image/webp'],
  ['css', CSS],
])

/** Stands in for a chapter that is missing or empty. */
export const BLANK_PAGE =
  '<html xmlns="http://www.w3.org/1999/xhtml"><head><title/></head><body/></html>'

/** Sent as "load" before an item is loaded; a listener may change it or bring the content itself. */
export interface LoadDetail {
  readonly name: string
  type: string
  allow: boolean
  data?: Content | Promise<Content>
}

/** Sent as "data" before content gets its URL; a listener may replace both. */
export interface DataDetail {
  readonly name: string
  data: Content | Promise<Content>
  type: string
}

type Content = Blob | string | null | undefined
type FileAccess = Pick<BookFiles, 'loadText' | 'loadBlob'>

/**
 * Serves every file of the book at an object URL of its own and rewrites the references between
 * them. Scripts are never served.
 */
export class Loader {
  readonly eventTarget = new EventTarget()
  /** Known before the first page is served, but not when the book begins to open. */
  isFixedLayout = false
  readonly #files: FileAccess
  readonly #resources: Pick<Resources, 'getItemByHref'>
  readonly #urls = new ObjectUrls()

  constructor(files: FileAccess, resources: Pick<Resources, 'getItemByHref'>) {
    this.#files = files
    this.#resources = resources
  }

  /** The URL of a chapter for a frame, to be let go by `unloadItem`. */
  async loadSection(item: ManifestItem): Promise<string> {
    const url = await this.#loadItem(item)
    if (url === undefined) throw new Error(`${item.href} cannot be shown`)
    return url
  }

  unloadItem(item: ManifestItem): void {
    this.#urls.release(item.href)
  }

  destroy(): void {
    this.#urls.destroy()
  }

  async #loadItem(item: ManifestItem, holder?: ServedResource): Promise<string | undefined> {
    const { href, mediaType } = item
    const detail: LoadDetail = { name: href, type: mediaType, allow: !SCRIPT.test(mediaType) }
    this.eventTarget.dispatchEvent(new CustomEvent('load', { detail }))
    const { type, allow, data } = detail
    if (!allow || SCRIPT.test(type)) return undefined
    if (this.#urls.isCircular(href, holder)) {
      // A document that shows itself, by whatever detour, gets its file with the references as written.
      const own = { href, mediaType: type }
      const load = async () => {
        // Markup is harmless only as the type it was read as, which the loading can change.
        const content = data ?? (await this.#loadHarmless(own))
        return this.#blob(href, content, own.mediaType)
      }
      return this.#urls.hold(`unchanged:${href}`, load, holder)
    }
    const load = async (resource: ServedResource) => {
      const served = type === mediaType ? item : { ...item, mediaType: type }
      const content = data ?? (await this.#loadReplaced(served, resource))
      return this.#blob(href, content, served.mediaType)
    }
    return this.#urls.hold(href, holder ? load : (self) => orBlankPage(load(self)), holder)
  }

  /** What to write in place of a reference; one that leads to nothing readable stays as it is. */
  async #loadHref(reference: string, holder: ServedResource): Promise<string> {
    if (!reference || isExternalLink(reference)) return reference
    const path = resolveURL(reference, holder.key)
    const item = this.#resources.getItemByHref(path)
    try {
      if (item) return String((await this.#loadItem(item, holder)) ?? null)
      const extension = path.slice(path.lastIndexOf('.') + 1).toLowerCase()
      const mediaType = TYPES_BY_EXTENSION.get(extension) ?? UNKNOWN
      const load = () => this.#blob(path, this.#loadHarmless({ href: path, mediaType }), mediaType)
      return (await this.#urls.hold(path, load, holder)) ?? reference
    } catch (error) {
      console.warn(`Failed to load resource${item ? '' : ' not in manifest'}: ${path}`, error)
      return reference
    }
  }

  async #loadReplaced(item: ManifestItem, resource: ServedResource): Promise<Content> {
    const load = (reference: string) => this.#loadHref(reference, resource)
    const { isFixedLayout } = this
    if (item.mediaType === CSS) {
      const css = (await this.#files.loadText(item.href)) ?? ''
      return replaceCSS(css, load, { keepSizes: isFixedLayout })
    }
    return this.#loadHarmless(item, (doc) => replaceReferences(doc, load, { isFixedLayout }))
  }

  /** The file as it is; but nothing that could run is left in markup, which can be changed before. */
  async #loadHarmless(
    item: Pick<ManifestItem, 'href' | 'mediaType'>,
    change?: (doc: Document) => Promise<void>,
  ): Promise<Content> {
    const parserType = markupType(item.mediaType)
    if (!parserType) return this.#files.loadBlob(item.href, item.mediaType)
    const text = await this.#files.loadText(item.href)
    if (!text) return undefined
    const { doc, type } = parseMarkup(text, parserType)
    if (type === HTML) item.mediaType = HTML
    await change?.(doc)
    return harmlessMarkup(doc)
  }

  async #blob(name: string, data: DataDetail['data'], type: string): Promise<Blob | undefined> {
    const detail: DataDetail = { name, data, type }
    this.eventTarget.dispatchEvent(new CustomEvent('data', { detail }))
    const content = await detail.data
    if (!(content instanceof Blob)) return content ? textBlob(content, detail.type) : undefined
    return content.size > 0 ? content.slice(0, content.size, inertType(detail.type)) : undefined
  }
}

/** Only for a missing or empty file: one that cannot be read must fail, so that the reader keeps the place. */
async function orBlankPage(chapter: Promise<Blob | undefined>): Promise<Blob> {
  return (await chapter) ?? textBlob(BLANK_PAGE, XHTML)
}
