/*
 * Turns the joined text of a book into sections, contents and landmarks, and finds where a link
 * leads. Opening splits the stream at page breaks, then looks for contents, first on a page that
 * the first section refers to, then in the index. Documents are made on demand from the bytes of a
 * section, with anchors put in where links point; loading also rewrites resources and links.
 * Offsets in the stream tie these steps together, so lookups need the lists that init fills.
 */
import { fake } from '../epubcfi'
import type { EngineBook, EngineSection, LandmarkItem, TocItem } from '../shared/book'
import { resolveFakeSpineCFI } from '../shared/fakeSpineCfi'
import { inertType } from '../shared/files/inertType'
import { ObjectUrls, type ServedResource } from '../shared/files/objectUrls'
import { decodeCharacterReferences } from '../shared/markup/characterReferences'
import { isExternalLink } from '../shared/markup/externalLink'
import { harmlessMarkup, textBlob } from '../shared/markup/harmlessDocument'
import { HTML, parseAsShown } from '../shared/markup/parseMarkup'
import { contentsFromPage } from './contentsTree'
import { LinkPlaces } from './linkPlaces'
import { anchorOf, type LinkTarget, type MarkupSection, readMarkup, withMarks } from './markup'
import type { NcxItem } from './ncx'
import type { MOBI, MobiMetadata } from './opener'
import { TextParts } from './textParts'

/** Quotes of old books are indented by this element alone. */
const STYLE = 'blockquote { margin-block: 0; margin-inline: 1em 0 }'

/**
 * A book of the older kind: one stream of markup whose links name offsets in it. Page breaks divide
 * it into sections.
 */
export class MOBI6 implements EngineBook {
  readonly mobi: MOBI
  metadata!: MobiMetadata
  sections: EngineSection[] = []
  toc?: TocItem[]
  landmarks?: LandmarkItem[]
  #markup: MarkupSection[] = []
  #targets: LinkTarget[] = []
  /**
   * The sections that are shown without anchors. Positions stored in them count their elements, so
   * they must stay as they are.
   */
  readonly #withoutAnchors = new Set<number>()
  /** What the book's index names. For the same reason no section has anchors for these. */
  readonly #indexTargets: LinkTarget[] = []
  readonly #places = new Map<number, LinkPlaces>()
  readonly #urls = new ObjectUrls()

  constructor(mobi: MOBI) {
    this.mobi = mobi
  }

  async init(): Promise<this> {
    const { mobi } = this
    const text = new TextParts()
    // The records are appended in order, because a filepos counts bytes from the start of the
    // whole text.
    for (let i = 0; i < mobi.headers.palmdoc.numTextRecords; i++) {
      text.append(await mobi.loadText(i))
    }
    const { sections, targets } = readMarkup(text.slice())
    this.#markup = sections
    this.#targets = targets
    this.sections = sections.map(({ start, end }, index) => ({
      id: index,
      cfi: fake.fromIndex(index),
      load: () => this.loadSection(index),
      createDocument: async () => this.createDocument(index),
      size: end - start,
    }))
    // A broken contents page does not keep the book from opening. Landmarks found before the
    // failure stay, and a missing or empty toc leads on to the index.
    try {
      this.#readContents()
    } catch (error) {
      console.warn(error)
    }
    if (!this.toc?.length) await this.#readIndex().catch((error) => console.warn(error))
    this.metadata = mobi.getMetadata()
    return this
  }

  resolveHref(href: string) {
    const [index, id] = this.splitTOCHref(href)
    return { index, anchor: (doc: Document) => this.getTOCFragment(doc, id) }
  }

  /**
   * Splits a link into section and element id. The digits stay as written because the anchors
   * carry them that way: filepos:0000123 is looked up as offset 123, but its id is filepos0000123.
   * A link without digits throws, while an offset behind the text gives section -1.
   */
  splitTOCHref(href: string | null | undefined): [section: number, id: string] {
    const digits = /filepos:(\d+)/.exec(href ?? '')?.[1]
    if (digits === undefined) throw new Error(`${href} is no place in this book`)
    return [this.#indexOf(Number(digits)), `filepos${digits}`]
  }

  /** The place that a link names, in a document of its section. */
  getTOCFragment(doc: Document, id: string): Element | Range | null | undefined {
    const index = this.#indexOf(Number(id.replace('filepos', '')))
    // In a section without anchors the id is not even searched for. There, and for offsets that
    // only the index names, LinkPlaces has to find the place. Section -1 gives undefined.
    const anchor = this.#withoutAnchors.has(index) ? null : doc.getElementById(id)
    return anchor ?? (this.#markup[index] && this.#placesIn(index).find(doc, id))
  }

  getCover(): Promise<Blob | undefined> {
    return this.mobi.getCover()
  }

  resolveCFI(cfi: string) {
    return resolveFakeSpineCFI(cfi, this.sections.length)
  }

  isExternal(uri: string): boolean {
    return isExternalLink(uri, 'filepos')
  }

  createDocument(index: number): Document {
    const section = this.#markup[index]!
    // Anchors go in before decoding, since targets are offsets of bytes and a character may take
    // several of them.
    const bytes = this.#withoutAnchors.has(index)
      ? section.bytes
      : withMarks(section, this.#targets, (target) => this.mobi.encode(anchorOf(target)))
    return parseAsShown(this.mobi.decode(bytes), HTML)
  }

  async loadSection(index: number): Promise<string> {
    const url = await this.#urls.hold(`section ${index}`, async (section) => {
      const doc = this.createDocument(index)
      const style = doc.createElement('style')
      style.textContent = STYLE
      doc.head.append(style)
      await this.#replaceResources(doc, section)
      return textBlob(harmlessMarkup(doc), HTML)
    })
    return url!
  }

  destroy(): void {
    this.#urls.destroy()
  }

  /** The section that holds an offset of the text, -1 behind its end. */
  #indexOf(offset: number): number {
    // The ends ascend, so the first one past the offset decides: with sections 0 to 100 and 100 to
    // 250, offset 100 falls in the second.
    return this.#markup.findIndex(({ end }) => end > offset)
  }

  #readContents(): void {
    // Marked before the first parse, so that the document read here has no anchors either. The
    // contents page below follows the same order.
    this.#withoutAnchors.add(0)
    this.landmarks = landmarksOf(this.createDocument(0))
    const page = this.landmarks.find(({ type }) => type.includes('toc'))
    if (!page) return
    const { index } = this.resolveHref(page.href!)
    if (!this.#markup[index]) throw new Error('The contents page lies outside the book')
    this.#withoutAnchors.add(index)
    this.toc = contentsFromPage(this.createDocument(index))
  }

  /** The contents of a book that has no page for them. */
  async #readIndex(): Promise<void> {
    const entries = await this.mobi.getNCX()
    if (entries) this.toc = this.#toToc(entries)
  }

  #toToc(entries: NcxItem[]): TocItem[] {
    // An entry without an offset cannot be a link, so its children take its place in the list;
    // without children it vanishes.
    return entries.flatMap(({ label, offset, children }) => {
      const subitems = children && this.#toToc(children)
      if (offset === undefined) return subitems ?? []
      this.#indexTargets.push({ digits: String(offset), offset })
      return { label: decodeCharacterReferences(label), href: `filepos:${offset}`, subitems }
    })
  }

  #placesIn(index: number): LinkPlaces {
    // Divides the targets by whether createDocument writes an anchor for them into this section.
    // Link targets get one unless the section is shown without; index entries get none of their
    // own.
    const [anchored, unanchored] = this.#withoutAnchors.has(index)
      ? [[], [...this.#targets, ...this.#indexTargets]]
      : [this.#targets, this.#indexTargets]
    const places =
      this.#places.get(index) ??
      new LinkPlaces(this.#markup[index]!, unanchored, anchored, this.mobi)
    this.#places.set(index, places)
    return places
  }

  async #replaceResources(doc: Document, section: ServedResource): Promise<void> {
    for (const image of doc.querySelectorAll('img[recindex]')) {
      await this.#showResource(image, 'recindex', 'src', section)
    }
    // On these elements recindex names a still picture, so its URL goes into poster while src
    // holds the sound or film.
    for (const media of doc.querySelectorAll('[mediarecindex]')) {
      await this.#showResource(media, 'mediarecindex', 'src', section)
      if (media.hasAttribute('recindex')) {
        await this.#showResource(media, 'recindex', 'poster', section)
      }
    }
    // The digits are copied with their leading zeros, so that splitTOCHref arrives at the id of
    // the anchor.
    for (const link of doc.querySelectorAll('a[filepos]')) {
      link.setAttribute('href', `filepos:${link.getAttribute('filepos')}`)
    }
  }

  /** Puts the URL of the record that one attribute names into another attribute. */
  async #showResource(
    element: Element,
    from: 'recindex' | 'mediarecindex',
    to: 'src' | 'poster',
    section: ServedResource,
  ): Promise<void> {
    const number = element.getAttribute(from)
    // The markup counts records from 1 and loadResource from 0, so 00001 becomes 0.
    const index = Number(number) - 1
    // A record that cannot be loaded leaves its element without the new attribute, and the rest of
    // the section still loads.
    try {
      const load = async () => {
        return new Blob([(await this.mobi.loadResource(index)) as Uint8Array<ArrayBuffer>], {
          type: inertType(),
        })
      }
      const url = await this.#urls.hold(`resource ${index}`, load, section)
      element.setAttribute(to, url!)
    } catch (error) {
      const kind = from === 'recindex' ? 'image' : 'media'
      console.warn(`Failed to load ${kind} ${number}`, error)
    }
  }
}

function landmarksOf(doc: Document): LandmarkItem[] {
  return [...doc.getElementsByTagName('reference')].flatMap((reference) => {
    const filepos = reference.getAttribute('filepos')
    if (filepos === null) return []
    return {
      label: reference.getAttribute('title'),
      type: reference.getAttribute('type')?.split(/\s+/) ?? [],
      href: `filepos:${filepos}`,
    }
  })
}
