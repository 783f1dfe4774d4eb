import type { View } from '../../view'
import { getSelectionRange } from './payload'
import { getPosition } from './placeOnPage'
import { getScrollContainer, lockScroll, unlockScroll } from './scrollLock'

/** How long a selection must rest at the end of the page before the page turns. */
const TURN_DELAY_MS = 1000
/** From this share of the window's height on, a selection has come to the bottom. */
const BOTTOM = 0.9
/** A handle that is dragged changes the selection more often than this. */
const DRAG_PAUSE_MS = 400
/** After a turn the selection is checked again until the new page has been reported. */
const FIRST_RECHECK_MS = 80
const RECHECK_MS = 120
const MAX_RECHECKS = 12

/** One selection from its start to its end, over as many pages as it takes. */
interface Session {
  page: string
  /** Pages that have been turned already; each turns once. */
  turned: Set<string>
  /** The turn that will come when the selection rests. */
  pending: { from: string; timer: number } | null
  /** The page whose successor has not been reported yet. */
  awaited: { from: string; timer: number } | null
  /** Where the text stood at the start or after the last turn. */
  scrollLeft: number
  /** Stops holding the text there. */
  held: AbortController | null
  changedAt: number
}

const sessions = new WeakMap<View, Session>()

/** Turns the page under a native selection that has reached its end, so that it can go on there. */
export function listenForAutoPage(view: View, doc: Document, index: number): void {
  doc.addEventListener('selectstart', () => {
    const container = getScrollContainer(view)
    if (container) startSession(view, container)
  })
  doc.addEventListener('selectionchange', () => followSelection(view, doc, index))
  doc.addEventListener('pointerup', () => {
    const session = sessions.get(view)
    session?.held?.abort()
    if (session) session.held = null
  })
  holdUnderMouse(view, doc)
}

/** The browser scrolls for a mouse that selects near the window's edge, and stops between two pages. */
function holdUnderMouse(view: View, doc: Document): void {
  doc.addEventListener('pointerdown', ({ pointerType, button }) => {
    if (pointerType === 'mouse' && button === 0 && !view.renderer.scrolled) lockScroll(view)
  })
  const release = ({ pointerType }: PointerEvent) => {
    if (pointerType === 'mouse') unlockScroll()
  }
  doc.addEventListener('pointerup', release)
  doc.addEventListener('pointercancel', release)
}

export function stopAutoPageSession(view: View): void {
  const session = sessions.get(view)
  if (!session) return
  sessions.delete(view)
  clearTimeout(session.pending?.timer)
  clearTimeout(session.awaited?.timer)
  session.held?.abort()
}

function startSession(view: View, { scrollLeft }: HTMLElement): Session {
  stopAutoPageSession(view)
  const session: Session = {
    page: '',
    turned: new Set(),
    pending: null,
    awaited: null,
    scrollLeft,
    held: null,
    changedAt: 0,
  }
  sessions.set(view, session)
  return session
}

function followSelection(view: View, doc: Document, index: number): void {
  const visible = view.lastLocation?.range
  const selected = getSelectionRange(doc.getSelection())
  const container = getScrollContainer(view)
  if (view.renderer.scrolled || !visible || !selected || !container) return
  if (visible.endContainer.ownerDocument !== doc) return
  const session = sessions.get(view) ?? startSession(view, container)
  const page = pageKey(view, index)
  if (session.awaited && session.awaited.from !== page) endWait(session, 'awaited')
  if (session.page !== page) session.scrollLeft = container.scrollLeft
  session.page = page
  session.changedAt = performance.now()

  const isAtEnd =
    selected.compareBoundaryPoints(Range.END_TO_END, visible) >= 0 &&
    getPosition(selected).bottom >= BOTTOM
  if (session.pending && (session.pending.from !== page || !isAtEnd)) endWait(session, 'pending')
  if (!isAtEnd) holdText(view, doc, session, container)
  else if (!session.pending && !session.turned.has(page)) {
    endWait(session, 'awaited')
    const timer = window.setTimeout(() => turn(view, doc, session, container), TURN_DELAY_MS)
    session.pending = { from: page, timer }
  }
}

async function turn(view: View, doc: Document, session: Session, container: HTMLElement) {
  const from = session.page
  session.turned.add(from)
  try {
    await view.next()
    session.scrollLeft = container.scrollLeft
  } catch (error) {
    console.warn('The page could not be turned under the selection', error)
  }
  // On the new page the selection may already rest at the end again.
  if (session.pending?.from === from) session.pending = null
  if (sessions.get(view) === session) scheduleRecheck(doc, session, from)
}

function scheduleRecheck(doc: Document, session: Session, from: string, attempt = 1): void {
  const timer = window.setTimeout(
    () => {
      if (attempt < MAX_RECHECKS) scheduleRecheck(doc, session, from, attempt + 1)
      else session.awaited = null
      doc.dispatchEvent(new Event('selectionchange'))
    },
    attempt === 1 ? FIRST_RECHECK_MS : RECHECK_MS,
  )
  session.awaited = { from, timer }
}

function endWait(session: Session, wait: 'pending' | 'awaited'): void {
  clearTimeout(session[wait]?.timer)
  session[wait] = null
}

/**
 * The browser scrolls on by itself while the end of a selection is dragged towards the next page. Nothing
 * tells when a finger lets go of the system's handles, and afterwards pages must turn again.
 */
function holdText(view: View, doc: Document, session: Session, container: HTMLElement): void {
  if (session.held) return
  session.held = new AbortController()
  const { signal } = session.held
  container.addEventListener(
    'scroll',
    () => {
      if (performance.now() - session.changedAt > DRAG_PAUSE_MS) return
      const selected = getSelectionRange(doc.getSelection())
      const visible = view.lastLocation?.range
      if (selected && visible?.startContainer === selected.endContainer) {
        container.scrollLeft = session.scrollLeft
      }
    },
    { signal },
  )
}

/** Changes whenever another page is reported. */
function pageKey({ lastLocation }: View, index: number): string {
  const { cfi, location, chapterLocation } = lastLocation ?? {}
  return [index, cfi, location?.current, chapterLocation?.current].join('|')
}
