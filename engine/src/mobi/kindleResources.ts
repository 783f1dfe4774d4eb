/*
 * Gives the documents, style sheets, drawings and pictures of a book their URLs and writes these
 * over the references between them. Loading is recursive: serve and #loadBlob pass their text to
 * #replaceAll, which loads the references it finds through #load, and that may lead back to
 * #loadBlob. The holder handed along tells ObjectUrls on whose behalf a resource is loaded, and
 * #load uses it to stop at circles.
 */
import { inertType } from '../shared/files/inertType'
import { ObjectUrls, type ServedResource } from '../shared/files/objectUrls'
import { harmlessMarkup, textBlob } from '../shared/markup/harmlessDocument'
import { markupType, parseMarkup, SVG } from '../shared/markup/parseMarkup'
import { dropDeadCandidates } from '../shared/markup/srcset'
import {
  findResources,
  parseResource,
  type ResourceReference,
  replaceResources,
} from './kindleReferences'

const CSS = 'text/css'
const SVG_NAMESPACE = 'http://www.w3.org/2000/svg'

interface Source {
  loadBytes: (resource: ResourceReference) => Promise<Uint8Array>
  decode: (bytes: Uint8Array) => string
}

/** Serves what the files of a KF8 book show, each thing at a URL of its own. */
export class KindleResources {
  readonly #source: Source
  readonly #urls = new ObjectUrls()
  /** Drawings with pictures in them, which stay empty in an image element, by their reference. */
  readonly #drawings = new Map<string, Element>()

  constructor(source: Source) {
    this.#source = source
  }

  /** The lasting URL of a document that is made from a text of the book. */
  async serve(
    key: string,
    loadText: () => Promise<string>,
    parse: (text: string) => Document,
  ): Promise<string> {
    const url = await this.#urls.hold(key, async (holder) => {
      const doc = parse(await this.#replaceAll(await loadText(), holder))
      // Must follow the replacing, since loading the references is what fills #drawings. The
      // references to drawings are still in the markup then, as #load gave no URL for them.
      this.#insertDrawings(doc)
      dropDeadCandidates(doc)
      return textBlob(harmlessMarkup(doc), doc.contentType)
    })
    return url!
  }

  destroy(): void {
    this.#urls.destroy()
  }

  async #replaceAll(text: string, holder: ServedResource): Promise<string> {
    const urls = new Map<string, string>()
    for (const reference of findResources(text)) {
      const url = await this.#load(reference, holder)
      if (url) urls.set(reference, url)
    }
    return replaceResources(text, urls)
  }

  /** Nothing for what cannot be read, for what contains itself and for drawings to be inserted. */
  async #load(reference: string, holder: ServedResource): Promise<string | undefined> {
    if (this.#urls.isCircular(reference, holder)) return undefined
    try {
      const load = (self: ServedResource) => this.#loadBlob(reference, self)
      const url = await this.#urls.hold(reference, load, holder)
      // Asked after the load, because #loadBlob notes the drawing while it runs.
      return this.#drawings.has(reference) ? undefined : url
    } catch (error) {
      console.warn(`Failed to load resource ${reference}`, error)
      return undefined
    }
  }

  async #loadBlob(reference: string, self: ServedResource): Promise<Blob> {
    const resource = parseResource(reference)
    const type = resource.type?.toLowerCase() ?? ''
    const parserType = markupType(type)
    const bytes = await this.#source.loadBytes(resource)
    // Pictures, fonts and whatever has no known type go out as bytes; only markup and style sheets
    // are searched for further references.
    if (!parserType && type !== CSS) {
      return new Blob([bytes as Uint8Array<ArrayBuffer>], { type: inertType(type) })
    }
    const text = await this.#replaceAll(this.#source.decode(bytes), self)
    if (!parserType) return textBlob(text, type)
    const { doc, type: parsedType } = parseMarkup(text, parserType)
    if (type === SVG && doc.getElementsByTagNameNS(SVG_NAMESPACE, 'image').length) {
      this.#drawings.set(reference, doc.documentElement)
    }
    return textBlob(harmlessMarkup(doc), parsedType)
  }

  #insertDrawings(doc: Document): void {
    for (const image of doc.querySelectorAll('img[src^="kindle:"]')) {
      // The key is the whole reference with its mime part, so src has to match it exactly. A copy
      // is inserted, so the stored drawing can serve further images and documents.
      const drawing = this.#drawings.get(image.getAttribute('src')!)
      if (drawing) image.replaceWith(doc.importNode(drawing, true))
    }
  }
}
