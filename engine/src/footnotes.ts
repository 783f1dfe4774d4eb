import { isolate } from './footnotes/loneNote'
import { type FindNote, type NoteType, noteAround, noteAt, noteTypeOf } from './footnotes/note'
import { isFootnoteReference } from './footnotes/reference'
import type { EngineBook } from './shared/book'
import { LatestRequest } from './shared/latestRequest'
import type { SectionDocument } from './shared/renderer'
import type { View } from './view'

export { isFootnoteReference }

/** The detail of the view's `link` event. */
export interface BookLink {
  a: Element
  href: string
}

export interface FootnoteEvents {
  /** The view holds the book and is about to navigate: time to put it on the page. */
  'before-render': { view: View }
  /** The note stands alone in the view. */
  render: {
    view: View
    href: string
    type: NoteType | null
    hidden: boolean
    target: Element | Range | null | undefined
  }
}

/** Shows the note behind a link by itself, in a second view of the same book. */
export class FootnoteHandler extends EventTarget {
  /** Whether links that only look like references count as such. */
  detectFootnotes = true
  readonly #requests = new LatestRequest()

  /** Takes the `link` event of a reference; any other link is left to the caller. */
  handle(book: EngineBook, event: CustomEvent<BookLink>): Promise<void> | undefined {
    const { a, href } = event.detail
    const { yes, maybe } = isFootnoteReference(a)
    if (!yes && !(this.detectFootnotes && maybe())) return undefined
    event.preventDefault()
    const isWanted = this.#requests.begin()
    return this.#open(book, href, yes ? noteAt : noteAround, isWanted).catch((error) => {
      // A second tap has put another view in the place of this one.
      if (isWanted()) throw error
    })
  }

  async #open(
    book: EngineBook,
    href: string,
    findNote: FindNote,
    isWanted: () => boolean,
  ): Promise<void> {
    const target = await book.resolveHref(href)
    if (!target) throw new Error(`No section for ${href}`)

    const view = document.createElement('tessary-view') as View
    const shown = new Promise<void>((resolve, reject) => {
      view.addEventListener('load', (event) => {
        try {
          const { doc } = (event as CustomEvent<SectionDocument>).detail
          const note = findNote(doc, target)
          const type = noteTypeOf(note)
          const hidden = type === 'footnote' && (note as Element).localName === 'aside'
          if (note) isolate(doc, note)
          this.#emit('render', { view, href, type, hidden, target: note })
          resolve()
        } catch (error) {
          // The page would open the whole chapter in the place of the note.
          event.stopImmediatePropagation()
          reject(error)
        }
      })
    })
    // The pages of a small note window say nothing about the book's.
    await view.open(book, { countPages: false })
    if (!isWanted()) {
      view.close()
      return
    }
    // A lone note is so short that the next chapter would move up, and its note be shown instead.
    view.renderer.setAttribute('single-chapter', '')
    this.#emit('before-render', { view })
    const arrived = view.goTo(target.index).then(() => {
      throw new Error(`Could not show the section of ${href}`)
    })
    await Promise.race([shown, arrived])
  }

  #emit<K extends keyof FootnoteEvents>(type: K, detail: FootnoteEvents[K]): void {
    this.dispatchEvent(new CustomEvent(type, { detail }))
  }
}
