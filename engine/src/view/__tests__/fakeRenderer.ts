/*
 * Stands in for a renderer in tests, with an iframe for the section and events sent by hand. A
 * navigation waits for its target, loads the section if another one is showing, resolves the
 * anchor to a range, then sends "relocate" and "navigated". The section on show is shared state
 * that reports and anchors depend on, so a navigation has to succeed before a test calls for a
 * report.
 */
import type { EngineBook, NavigationTarget } from '../../shared/book'
import type {
  AnnotationLayer,
  Renderer,
  RendererContent,
  RendererEvents,
  RendererLocation,
} from '../../shared/renderer'

/** Shows one section at a time in a plain frame and reports it the way the real renderers do. */
export class FakeRenderer extends HTMLElement implements Renderer {
  scrolled = false
  pages = 12
  page = 1
  cardGestureBusy = false
  #book?: EngineBook
  #current?: RendererContent & { index: number }

  open(book: EngineBook): void {
    this.#book = book
  }

  async goTo(pending: Parameters<Renderer['goTo']>[0]): Promise<void> {
    const target = await pending
    // A missing target or an index outside the book, such as the -1 that bookOf gives for an
    // unknown href, ends here without an event.
    const section = target && this.#book!.sections[target.index]
    if (!section) return
    if (this.#current?.index !== target.index) await this.#show(target.index)
    const anchor = this.#place(target)
    this.relocate({ reason: 'anchor', range: anchor, fraction: 0 })
    this.#tell('navigated', null)
  }

  /**
   * Needs a section on show. The report is spread last, so a test can replace the default range,
   * size or even index.
   */
  relocate(report: Partial<RendererLocation>): void {
    const { index, doc } = this.#current!
    const range = doc.createRange()
    range.selectNodeContents(doc.querySelector('p')?.firstChild ?? doc.body)
    this.#tell('relocate', { index, range, size: 0.1, ...report })
  }

  getContents(): RendererContent[] {
    return this.#current ? [this.#current] : []
  }

  /**
   * Turning pages moves nothing; a test announces a move through relocate.
   */
  async prev(): Promise<void> {}
  async next(): Promise<void> {}
  async scrollToAnchor(): Promise<void> {}
  destroy(): void {}

  async #show(index: number): Promise<void> {
    const url = await this.#book!.sections[index]!.load!()
    const frame = document.createElement('iframe')
    frame.style.cssText =
      'position: fixed; left: 0; top: 40px; width: 300px; height: 400px; border: 0'
    // The listener is in place before the frame gets its address and is attached, so the load
    // event cannot be missed.
    const loaded = new Promise((resolve) => frame.addEventListener('load', resolve))
    frame.src = url
    this.replaceChildren(frame)
    await loaded
    const doc = frame.contentDocument!
    // Set before the events go out, because attach writes to this record and listeners may ask for
    // the contents.
    this.#current = { doc, index }
    const attach = (overlayer: AnnotationLayer) => {
      this.#current!.overlayer = overlayer
    }
    this.#tell('create-overlayer', { doc, index, attach })
    this.#tell('load', { doc, index })
  }

  #place({ anchor }: NavigationTarget): Range {
    const { doc } = this.#current!
    const place = typeof anchor === 'function' ? anchor(doc) : anchor
    // Recognised by a property, since a range made in the frame belongs to another window and
    // would fail an instanceof check here. Numbers and elements fall through to the first
    // paragraph's text, or the body.
    if (place && typeof place === 'object' && 'startContainer' in place) return place
    const range = doc.createRange()
    range.selectNodeContents(doc.querySelector('p')?.firstChild ?? doc.body)
    return range
  }

  #tell<K extends keyof RendererEvents>(type: K, detail: RendererEvents[K]): void {
    this.dispatchEvent(new CustomEvent(type, { detail }))
  }
}

/** A book of chapters given as the markup of their bodies. */
export function bookOf(chapters: string[], more: Partial<EngineBook> = {}): EngineBook {
  const markup = (body: string) => `<!doctype html><title>Test</title><body>${body}</body>`
  return {
    metadata: { title: 'Test', language: 'en' },
    sections: chapters.map((body, index) => ({
      id: `c${index}`,
      size: 15000,
      load: () => URL.createObjectURL(new Blob([markup(body)], { type: 'text/html' })),
      createDocument: async () => new DOMParser().parseFromString(markup(body), 'text/html'),
    })),
    toc: chapters.map((_, index) => ({ label: `Chapter ${index}`, href: `c${index}` })),
    // "c1#note" gives index 1 and a lookup of the id "note"; "c1" alone gives anchor 0.
    resolveHref: (href) => {
      const [id, fragment] = href.split('#')
      const index = chapters.findIndex((_, position) => `c${position}` === id)
      return { index, anchor: fragment ? (doc) => doc.getElementById(fragment) : 0 }
    },
    splitTOCHref: (href) => (href ?? '').split('#') as [string, string?],
    getTOCFragment: (doc, id) => doc.getElementById(id as string),
    isExternal: (uri) => /^\w+:/.test(uri),
    ...more,
  }
}
