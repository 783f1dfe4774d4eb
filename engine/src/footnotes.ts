import type { EngineBook, NavigationTarget } from './shared/book'
import { LatestRequest } from './shared/latestRequest'
import { isElement } from './shared/nodeKinds'
import type { SectionDocument } from './shared/renderer'
import { isBlank } from './shared/text/blankText'
import { rangeFromTextOffsets, resolveSelectionOffsets } from './shared/text/textOffsets'
import type { View } from './view'

const OPS_NAMESPACE = 'http://www.idpf.org/2007/ops'

const REFERENCE_TYPES = ['biblioref', 'glossref', 'noteref']
const REFERENCE_ROLES = ['doc-biblioref', 'doc-glossref', 'doc-noteref']

/** What a note says of itself, the first match first. */
const NOTE_TYPES = [
  { type: 'biblioentry', role: 'doc-biblioentry', types: ['biblioentry'] },
  { type: 'definition', role: 'definition', types: ['glossdef'] },
  { type: 'endnote', role: 'doc-endnote', types: ['endnote', 'rearnote'] },
  { type: 'footnote', role: 'doc-footnote', types: ['footnote'] },
  { type: 'note', role: 'note', types: ['note'] },
] as const

export type NoteType = (typeof NOTE_TYPES)[number]['type']

/** Elements that stand inside the text of a note, never around the whole of it. */
const INLINE = 'a, span, sup, sub, em, strong, i, b, small, big'

/**
 * Whether a link refers to a note: `yes` when its markup says so, `maybe` when it is only drawn
 * like a reference. The latter is tested on demand because it costs a style computation.
 */
export function isFootnoteReference(a: Element): { yes: boolean; maybe: () => boolean } {
  const { types, roles } = wordsOf(a)
  return {
    yes:
      REFERENCE_ROLES.some((role) => roles.has(role)) || REFERENCE_TYPES.some((t) => types.has(t)),
    maybe: () =>
      !roles.has('doc-backlink') &&
      !types.has('backlink') &&
      (isSuperscript(a) ||
        (a.children.length === 1 && isSuperscript(a.children[0]!)) ||
        (a.parentElement !== null && isSuperscript(a.parentElement))),
  }
}

function wordsOf(element: Element): { types: Set<string>; roles: Set<string> } {
  // A chapter that had to be parsed as HTML knows no namespaces.
  const types = element.getAttributeNS(OPS_NAMESPACE, 'type') ?? element.getAttribute('epub:type')
  return {
    types: new Set(types?.split(/\s+/)),
    roles: new Set(element.getAttribute('role')?.split(/\s+/)),
  }
}

function isSuperscript(element: Element): boolean {
  return /^(super|\d)/.test(getComputedStyle(element).verticalAlign)
}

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

/** Copies of the whole chapters of notes that stand alone, with the place of the note in their text. */
const origins = new WeakMap<Document, { chapter: Document; start: number }>()

/** Positions are those of the chapter, so a range of a lone note must first be found there again. */
export function rangeInChapter(range: Range): Range {
  const doc = range.startContainer.ownerDocument!
  const origin = origins.get(doc)
  if (!origin) return range
  const { selStart, selEnd } = resolveSelectionOffsets(doc.body, range)
  const { chapter, start } = origin
  if (selStart === selEnd) return range
  // Found by the end of its first letter: the place before that also ends the text ahead of the note.
  const found = rangeFromTextOffsets(chapter.body, start + selStart + 1, start + selEnd)
  found?.setStart(found.startContainer, found.startOffset - 1)
  return found ?? range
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

type FindNote = (doc: Document, target: NavigationTarget) => Element | Range | null | undefined

/** The place that a true reference points to; a link to a whole section has none. */
const noteAt: FindNote = (doc, target) => {
  const place = placeOf(doc, target)
  const isMark = place && 'localName' in place && isShort(place) && !noteTypeOf(place)
  return isMark ? noteAround(doc, target) : place
}

/** A link that only looks like a reference often points at a mark inside the note, or just before it. */
const noteAround: FindNote = (doc, target) => {
  const place = placeOf(doc, target)
  const start = place && 'startContainer' in place ? elementAt(place.startContainer) : place
  if (!start) throw new Error('Failed to extract footnote')
  let note = start
  while (note.matches(INLINE) && note.parentElement) note = note.parentElement
  if (note !== doc.body) return noteBehind(start) ?? note
  const next = start.nextElementSibling
  if (!next || next.matches(INLINE)) throw new Error('Failed to extract footnote')
  return next
}

function placeOf(doc: Document, { anchor }: NavigationTarget): Element | Range | null | undefined {
  const place = typeof anchor === 'function' ? anchor(doc) : anchor
  return typeof place === 'number' ? null : place
}

function elementAt(node: Node): Element | null {
  return isElement(node) ? node : node.parentElement
}

/** A number or a single word is what a note begins with, whatever the link says. */
function isShort(element: Element): boolean {
  return element.matches(INLINE) && !/\S\s+\S/.test(element.textContent ?? '')
}

/** Converted books put all their notes into one block, with an empty anchor before each. */
function noteBehind(anchor: Element): Element | undefined {
  const anchors = Array.from(anchor.parentElement?.children ?? []).filter(
    (element) => element.id && element.matches(INLINE) && isBlank(element.textContent),
  )
  const next = anchor.nextElementSibling
  if (!next || anchors.length < 2 || !anchors.includes(anchor)) return undefined
  return getComputedStyle(next).display.startsWith('inline') ? undefined : next
}

function noteTypeOf(note: Element | Range | null | undefined): NoteType | null {
  if (!note || 'startContainer' in note) return null
  const { types, roles } = wordsOf(note)
  const found = NOTE_TYPES.find(
    (entry) => roles.has(entry.role) || entry.types.some((t) => types.has(t)),
  )
  return found?.type ?? null
}

/** Leaves nothing but the note in the body. */
function isolate(doc: Document, note: Element | Range): void {
  if (!('startContainer' in note) && note.contains(doc.body)) return
  const range = rangeOver(doc, note)
  const { selStart: start } = resolveSelectionOffsets(doc.body, range)
  origins.set(doc, { chapter: doc.cloneNode(true) as Document, start })
  const contents = range.extractContents()
  doc.body.replaceChildren(contents)
}

function rangeOver(doc: Document, note: Element | Range): Range {
  if ('startContainer' in note) return note
  const range = doc.createRange()
  // A list item or an aside would bring its own number or frame along, a hidden note stay hidden.
  const isHidden = getComputedStyle(note).display === 'none'
  if (isHidden || note.matches('li, aside')) range.selectNodeContents(note)
  else range.selectNode(note)
  return range
}
