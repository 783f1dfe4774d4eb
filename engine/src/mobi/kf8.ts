/*
 * Opens a KF8 book and serves its sections, contents, landmarks and link targets. init has to run
 * first: it reads the flows, which give the text stream its length, then the skeletons, from which
 * the sections are made, and then the contents and the guide. A link is resolved in two steps,
 * because its offset counts stored bytes: the position is noted in the fragment places, and
 * reading the section's bytes turns it into a selector that is later applied to the shown
 * document.
 */
import { fake } from '../epubcfi'
import type {
  BookRendition,
  EngineBook,
  EngineSection,
  LandmarkItem,
  NavigationTarget,
  PageSide,
  TocItem,
} from '../shared/book'
import { resolveFakeSpineCFI } from '../shared/fakeSpineCfi'
import { decodeCharacterReferences } from '../shared/markup/characterReferences'
import { isExternalLink } from '../shared/markup/externalLink'
import { parseMarkup, XHTML } from '../shared/markup/parseMarkup'
import { readFlows, type TextFlow } from './flows'
import { FragmentPlaces } from './fragmentPlaces'
import {
  type FragmentPosition,
  makePosURI,
  parsePosURI,
  type ResourceReference,
} from './kindleReferences'
import { KindleResources } from './kindleResources'
import type { NcxItem } from './ncx'
import type { MOBI, MobiMetadata } from './opener'
import { readPageSides } from './pageSides'
import type { Kf8Header } from './records/headers'
import { getIndexData } from './records/indexData'
import { assemble, fragmentBytes, readSkeletons, type Skeleton } from './skeletons'
import { isPresent } from './structure'
import { TextStream } from './textStream'

/**
 * A book of the newer kind. Its files lie in the text as skeletons with their fragments; links name a
 * fragment and an offset in it.
 */
export class KF8 implements EngineBook {
  readonly mobi: MOBI
  metadata!: MobiMetadata
  sections: EngineSection[] = []
  toc?: TocItem[]
  landmarks?: LandmarkItem[]
  dir?: string
  rendition!: BookRendition
  readonly #header: Kf8Header
  #skeletons: Skeleton[] = []
  /** The section that holds a fragment, by the fragment's number. */
  readonly #sectionOfFragment = new Map<number, number>()
  #flows: TextFlow[] = []
  #text!: TextStream
  /** One file that is no XHTML makes the reader take all that follow for HTML. */
  #type: DOMParserSupportedType = XHTML
  readonly #places = new FragmentPlaces()
  /**
   * The callbacks reach for this.mobi when they are called; the constructor has not set it yet
   * when this field is initialised.
   */
  readonly #resources = new KindleResources({
    loadBytes: (resource) => this.#loadResource(resource),
    decode: (bytes) => this.mobi.decode(bytes),
  })

  constructor(mobi: MOBI, header: Kf8Header) {
    this.mobi = mobi
    this.#header = header
  }

  async init(): Promise<this> {
    const { mobi } = this
    const loadRecord = (index: number) => mobi.loadRecord(index)
    this.#flows = await readFlows(this.#header.fdst, loadRecord)
    this.#text = new TextStream({
      loadText: (index) => mobi.loadText(index),
      numTextRecords: mobi.headers.palmdoc.numTextRecords,
      length: this.#flows.at(-1)?.end,
    })
    this.#skeletons = await readSkeletons(this.#header, loadRecord)
    await this.#makeSections()
    // A book with damaged contents or guide still opens. The contents are assigned first, so they
    // remain when the guide alone fails.
    try {
      const contents = await mobi.getNCX()
      this.toc = contents && this.#toToc(contents)
      this.landmarks = await this.#readGuide()
    } catch (error) {
      console.warn(error)
    }
    const { exth = {} } = mobi.headers
    this.dir = exth.pageProgressionDirection
    // A resolution of 600x800 gives the strings 600 and 800; if either side is missing, there is
    // no viewport.
    const [width, height] = exth.originalResolution?.split('x') ?? []
    this.rendition = {
      layout: exth.fixedLayout === 'true' ? 'pre-paginated' : 'reflowable',
      viewport: width && height ? { width, height } : undefined,
    }
    this.metadata = mobi.getMetadata()
    return this
  }

  /**
   * Rejects when the href has no fragment and offset in it, and gives undefined when no section
   * holds the fragment. The anchor runs later, on the document that is shown.
   */
  async resolveHref(href: string): Promise<NavigationTarget | undefined> {
    const position = parsePosURI(href)
    const index = this.getIndexByFID(position.fid)
    const skeleton = this.#skeletons[index]
    if (!skeleton) return undefined
    // Null would mean that the fragment was read and no name found, so only undefined calls for
    // reading. The place must be noted before the bytes are loaded, because lookUp fills only
    // noted places.
    if (this.#places.selectorOf(position) === undefined) {
      this.#places.want(position)
      await this.#loadBytes(skeleton)
    }
    return { index, anchor: (doc) => this.getTOCFragment(doc, position) }
  }

  splitTOCHref(href: string | null | undefined): [section: number, position: FragmentPosition] {
    const position = parsePosURI(href)
    return [this.getIndexByFID(position.fid), position]
  }

  /**
   * Gives null both for a place without a name and for one whose fragment has not been read, so a
   * section must be loaded before its contents entries can be found.
   */
  getTOCFragment(doc: Document, position: FragmentPosition): Element | null {
    const selector = this.#places.selectorOf(position)
    return selector ? doc.querySelector(selector) : null
  }

  getCover(): Promise<Blob | undefined> {
    return this.mobi.getCover()
  }

  resolveCFI(cfi: string) {
    return resolveFakeSpineCFI(cfi, this.sections.length)
  }

  isExternal(uri: string): boolean {
    return isExternalLink(uri, 'kindle')
  }

  /** The first section that holds a fragment of this number, -1 when none does. */
  getIndexByFID(fid: number): number {
    return this.#sectionOfFragment.get(fid) ?? -1
  }

  destroy(): void {
    this.#resources.destroy()
  }

  async #makeSections(): Promise<void> {
    const sides = await this.#readPageSides()
    this.sections = this.#skeletons.map((skeleton, index) => {
      for (const { index: fid } of skeleton.fragments) {
        // If several files list the same fragment number, the first keeps it.
        if (!this.#sectionOfFragment.has(fid)) this.#sectionOfFragment.set(fid, index)
      }
      // A file without fragments shows nothing, but it counts in stored positions.
      if (!skeleton.fragments.length) return { linear: 'no' }
      return {
        id: index,
        cfi: fake.fromIndex(index),
        load: () => this.#loadSection(skeleton, index),
        createDocument: async () => this.#parse(await this.#loadText(skeleton)),
        size: skeleton.totalLength,
        pageSpread: sides.get(index),
      }
    })
  }

  /** The list lies somewhere among the pictures and fonts. */
  async #readPageSides(): Promise<Map<number, PageSide | undefined>> {
    const { mobi } = this
    const magics: Promise<string | undefined>[] = []
    for (let i = this.#header.resourceStart; i < mobi.pdb.numRecords; i++) {
      // A record that cannot be read counts as no match and keeps its slot, so that the position
      // in this list plus resourceStart is the record's number.
      magics.push(mobi.loadMagic(i).catch(() => undefined))
    }
    const position = (await Promise.all(magics)).lastIndexOf('RESC')
    if (position < 0) return new Map()
    const record = await mobi.loadRecord(this.#header.resourceStart + position)
    return readPageSides(record, (bytes) => mobi.decode(bytes))
  }

  /** Entries without a position are left out; those below them take their place. */
  #toToc(items: NcxItem[]): TocItem[] {
    return items.flatMap(({ label, pos, children }) => {
      const subitems = children && this.#toToc(children)
      const [fid, off] = pos ?? []
      if (fid === undefined) return subitems ?? []
      // Noted now, the place is looked up when its section is read. The offset falls back to 0 as
      // in makePosURI, so that the parsed href asks for the same place.
      this.#places.want({ fid, off: off ?? 0 })
      return { label: decodeCharacterReferences(label), href: makePosURI(fid, off), subitems }
    })
  }

  async #readGuide(): Promise<LandmarkItem[] | undefined> {
    const { guide } = this.#header
    if (!isPresent(guide)) return undefined
    const { table, cncx } = await getIndexData(guide, (index) => this.mobi.loadRecord(index))
    // A missing label becomes an empty string. The fragment number is the first value of tag 6,
    // else of tag 3; with neither, the href names fragment 0.
    return table.map(({ name, tagMap }) => ({
      label: cncx.get(tagMap.get(1)?.[0] ?? -1) ?? '',
      type: name.split(/\s+/),
      href: makePosURI(tagMap.get(6)?.[0] ?? tagMap.get(3)?.[0]),
    }))
  }

  #loadSection(skeleton: Skeleton, index: number): Promise<string> {
    const loadText = () => this.#loadText(skeleton)
    return this.#resources.serve(`section ${index}`, loadText, (text) => this.#parse(text))
  }

  async #loadText(skeleton: Skeleton): Promise<string> {
    return this.mobi.decode(assemble(skeleton, await this.#loadBytes(skeleton)))
  }

  /** The stored bytes of a file. On the way the places that links name in it are looked up. */
  async #loadBytes(skeleton: Skeleton): Promise<Uint8Array> {
    const { offset, totalLength, fragments } = skeleton
    const bytes = await this.#text.read(offset, offset + totalLength)
    for (const fragment of fragments) {
      const decode = (part: Uint8Array) => this.mobi.decode(part)
      // Offsets in links count from the start of the fragment's own bytes, so the lookup works on
      // those and not on the assembled file. Places looked up before are skipped.
      this.#places.lookUp(fragment.index, fragmentBytes(skeleton, bytes, fragment), decode)
    }
    return bytes
  }

  #parse(text: string): Document {
    const { doc, type } = parseMarkup(text, this.#type)
    this.#type = type
    return doc
  }

  /**
   * Embedded resources are numbered from 1 and flows from 0, where flow 0 is the book itself:
   * embed:0001 loads resource 0, flow:0001 the second flow. An unknown flow throws, and
   * KindleResources then leaves the reference as it is.
   */
  async #loadResource({ kind, number }: ResourceReference): Promise<Uint8Array> {
    if (kind === 'embed') return this.mobi.loadResource(number - 1)
    const flow = this.#flows[number]
    if (!flow) throw new Error(`The book has no text flow ${number}`)
    return this.#text.read(flow.start, flow.end)
  }
}
