/*
 * Opens an EPUB and hands the reader its sections, navigation, metadata and cover. `init` goes
 * from container.xml to the package document, prepares the decoding of fonts, then turns the spine
 * into sections, which navigation and display options adjust afterwards. A section holds closures,
 * so its file is served or parsed only when one of them is called. The loader and the sections
 * share the manifest items, whose media type can change in place. Names of files pass through one
 * lookup that settles escapes before they reach the underlying files.
 */
import type {
  BookRendition,
  EngineBook,
  EngineSection,
  LandmarkItem,
  MediaOverlayInfo,
  NavigationTarget,
  TocItem,
} from '../shared/book'
import type { BookFiles } from '../shared/files/zipLoader'
import { isExternalLink } from '../shared/markup/externalLink'
import { parseMarkup, XHTML } from '../shared/markup/parseMarkup'
import { getPageSpread } from '../shared/pageSpread'
import { bookMetadata, type EpubMetadata } from './bookMetadata'
import { hideContentsPages } from './contentsPages'
import { loadCover } from './cover'
import { readDisplayOptions } from './displayOptions'
import { Encryption, type Sha1 } from './encryption'
import { BLANK_PAGE, Loader } from './loader'
import { MediaOverlay } from './mediaOverlay'
import { getIdentifier, getMetadata, type ParsedMetadata } from './metadata'
import { readNavigation } from './navigation'
import { type ManifestItem, Resources } from './package'
import { decodePath, resolveURL } from './paths'
import { NS, readOptionalXml, readXml } from './xml'

const PACKAGE_TYPE = 'application/oebps-package+xml'
const SHOWN_AS_CHAPTER = /^(text\/html$|image\/|audio\/|video\/)/
const BOOKMARKS_PREFIX = 'encoding=json+base64:'

/** An EPUB book of version 2 or 3. `init` reads it once; only then are the other members there. */
export class EPUB implements EngineBook, BookFiles {
  metadata!: EpubMetadata
  parsedMetadata!: ParsedMetadata
  dir?: string | null
  rendition!: BookRendition
  media!: MediaOverlayInfo
  sections: EngineSection[] = []
  toc?: TocItem[]
  pageList?: TocItem[]
  landmarks?: LandmarkItem[]
  resources!: Resources
  readonly #files: BookFiles & { sha1?: Sha1 }
  readonly #encryption = new Encryption()
  /** By manifest id: a spine entry that names no item has no section, which shifts those behind it. */
  readonly #sectionIndexes = new Map<string | null, number>()
  #loader!: Loader

  constructor(files: BookFiles & { sha1?: Sha1 }) {
    this.#files = files
  }

  async init(): Promise<this> {
    const path = await this.#findPackage()
    const opf = await readXml(this, path)
    if (!opf) throw new Error('Failed to load package document')
    const encrypted = await readOptionalXml(this, 'META-INF/encryption.xml')
    // Must come before the sections are made, which ask it for unreadable files.
    await this.#encryption.init(encrypted, opf, this.#files.sha1)
    this.resources = new Resources(opf, path)
    this.#loader = new Loader(
      {
        loadText: (name) => this.loadText(name),
        // Only blobs that the loader serves are decoded; `loadBlob` of the book itself returns the
        // stored bytes. A missing file skips the decoder.
        loadBlob: async (name, type) => {
          const blob = await this.loadBlob(name, type)
          return blob && this.#encryption.getDecoder(name)(blob)
        },
      },
      this.resources,
    )
    this.#makeSections()

    const { toc, pageList, landmarks } = await readNavigation(this, this.resources)
    // Needs the finished sections, and has to precede the display options: a contents page that it
    // takes out of the reading order must not count as the first page there.
    this.toc = await hideContentsPages(this.sections, toc, this.resources, this)
    this.pageList = pageList
    this.landmarks = landmarks

    const { parsed, rendition, media } = getMetadata(opf)
    this.rendition = rendition
    this.media = media
    this.dir = this.resources.pageProgressionDirection
    await this.#applyDisplayOptions()
    // Read after the display options, which may have filled in the layout on this same object.
    this.#loader.isFixedLayout = rendition.layout === 'pre-paginated'
    this.parsedMetadata = parsed
    this.metadata = bookMetadata(parsed, getIdentifier(opf))
    return this
  }

  loadText(path: string) {
    return this.#files.loadText(this.#nameOf(path))
  }

  loadBlob(path: string, type?: string) {
    return this.#files.loadBlob(this.#nameOf(path), type)
  }

  getSize(path: string) {
    return this.#files.getSize(this.#nameOf(path))
  }

  /** Sends "load" and "data" whenever a file of the book is about to be shown. */
  get transformTarget(): EventTarget {
    return this.#loader.eventTarget
  }

  /** A fresh copy of a document, read the same way as the one that is shown. */
  async loadDocument(item: ManifestItem): Promise<Document> {
    const text = (await this.loadText(item.href)) || BLANK_PAGE
    const { doc, type } = parseMarkup(text, item.mediaType as DOMParserSupportedType)
    // The parser may settle on another type than the manifest gave; keeping it on the item lets
    // the loader start from the same one.
    item.mediaType = type
    return doc
  }

  resolveHref(href: string): NavigationTarget | undefined {
    const [path = '', fragment] = href.split('#')
    const item = this.resources.getItemByHref(decodePath(path))
    if (!item) return undefined
    // An item that is in the manifest but not in the spine gives index -1, while an unknown path
    // has already given undefined. Without a fragment the anchor function returns 0.
    return {
      index: this.#sectionIndexes.get(item.id) ?? -1,
      anchor: fragment ? (doc) => this.getTOCFragment(doc, fragment) : () => 0,
    }
  }

  resolveCFI(cfi: string): NavigationTarget {
    const { idref, anchor } = this.resources.resolveCFI(cfi)
    return { index: this.#sectionIndexes.get(idref) ?? -1, anchor }
  }

  splitTOCHref(href: string | null | undefined): string[] {
    return href?.split('#') ?? []
  }

  getTOCFragment(doc: Document, id: string): Element | null {
    // Older markup marks places by `name` instead of `id`. Escaping keeps a quote in the fragment
    // from breaking the selector.
    return doc.getElementById(id) ?? doc.querySelector(`[name="${CSS.escape(id)}"]`)
  }

  isExternal(uri: string): boolean {
    return isExternalLink(uri)
  }

  getCover(): Promise<Blob | undefined> {
    return loadCover(this, this.resources)
  }

  getMediaOverlay(): MediaOverlay {
    return new MediaOverlay(this.sections, this)
  }

  /** Bookmarks that a well-known library program leaves in the books it manages. */
  async getCalibreBookmarks(): Promise<unknown> {
    const text = await this.loadText('META-INF/calibre_bookmarks.txt')
    if (!text?.startsWith(BOOKMARKS_PREFIX)) return undefined
    return JSON.parse(atob(text.slice(BOOKMARKS_PREFIX.length)))
  }

  destroy(): void {
    this.#loader.destroy()
  }

  /** Paths keep the escapes of "&", "#" and the like, which the names of files seldom have. */
  #nameOf(path: string): string {
    // A name with escapes is tried as written first, and a size of 0 counts as not found:
    // "a%26b.xhtml" then becomes "a&b.xhtml". A lone percent sign, as in "50%.xhtml", cannot be
    // decoded and stays as it is.
    if (!path.includes('%') || this.#files.getSize(path) > 0) return path
    try {
      return decodeURIComponent(path)
    } catch {
      return path
    }
  }

  async #findPackage(): Promise<string> {
    const container = await readXml(this, 'META-INF/container.xml')
    if (!container) throw new Error('Failed to load container file')
    const rootFile = [...container.getElementsByTagNameNS(NS.container, 'rootfile')].find(
      (file) => file.getAttribute('media-type') === PACKAGE_TYPE,
    )
    if (!rootFile) throw new Error('No package document defined in container')
    return rootFile.getAttribute('full-path') ?? ''
  }

  #makeSections(): void {
    // `index` counts spine entries and picks the CFI, while `sections.length` counts what was
    // kept. With entries a, unknown, c the last gets the CFI at 2 but becomes section 1.
    for (const [index, { idref, linear, properties }] of this.resources.spine.entries()) {
      const item = this.resources.getItemByID(idref)
      if (!item) {
        console.warn(`Could not find item with ID "${idref}" in manifest`)
        continue
      }
      // One unreadable chapter stops the whole book from opening; an unreadable file outside the
      // spine is not checked here.
      if (this.#encryption.isUnreadable(item.href)) throw new Error('This book is copy-protected')
      // Old and careless books call their pages all sorts of things, which a frame would show as source.
      if (!SHOWN_AS_CHAPTER.test(item.mediaType)) item.mediaType = XHTML
      // An item that the spine lists twice makes two sections; links go to the first.
      if (!this.#sectionIndexes.has(idref)) this.#sectionIndexes.set(idref, this.sections.length)
      this.sections.push({
        id: item.href,
        load: () => this.#loader.loadSection(item),
        unload: () => this.#loader.unloadItem(item),
        createDocument: () => this.loadDocument(item),
        size: this.getSize(item.href),
        cfi: this.resources.cfis[index],
        linear,
        pageSpread: getPageSpread(properties),
        resolveHref: (href) => resolveURL(href, item.href),
        mediaOverlay: this.resources.getItemByID(item.mediaOverlay),
      })
    }
  }

  async #applyDisplayOptions(): Promise<void> {
    const { isFixedLayout, opensToSpread } = await readDisplayOptions(this)
    // A layout that the package gave wins over this option.
    if (isFixedLayout) this.rendition.layout ??= 'pre-paginated'
    if (opensToSpread) return
    const first = this.sections.find(({ linear }) => linear !== 'no')
    // A first page that stands alone goes on the right, or on the left in a right-to-left book. A
    // side given in the spine stays.
    if (first) first.pageSpread ??= this.dir === 'rtl' ? 'left' : 'right'
  }
}
