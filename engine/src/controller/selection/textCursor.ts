import { pointDrawRange } from '../../point-anchor'
import { setRootAttribute } from '../../shared/chapterRoot'
import { nextContent } from '../../shared/contentBoxes'
import { isText } from '../../shared/nodeKinds'
import type { View } from '../../view'
import { framePlacement, toPagePoint } from '../frameGeometry'
import { page } from '../page'
import { stopAutoPageSession } from './autoPage'
import { getScrollContainer } from './scrollLock'

// Browsers can show a text cursor on a page (F7), with which words are selected without a mouse.

const CURSOR_KEYS = /^(Arrow.*|Home|End)$/

/** Where the last key found the cursor. Closing a lookup removes it together with the selection. */
let lastCursor: Range | undefined

/** Call it before the browser moves the cursor. */
export function onCursorKey(event: KeyboardEvent): void {
  const { view } = page
  if (!view || !CURSOR_KEYS.test(event.key)) return
  // The cursor is still on the page that is left, and would lead back there.
  if (page.runningTurns > 0) {
    event.preventDefault()
    return
  }
  const doc = event.currentTarget as Document
  setRootAttribute(doc, 'data-pointer', 'keys')
  const hasCome = placeTextCursor(doc)
  const selection = doc.getSelection()
  lastCursor = selection ? cursorOf(selection) : undefined
  const isNote = page.chapter?.doc !== doc
  if (!selection || isNote || view.renderer.scrolled) return
  // The key only fetches it: up from the first letter of the page, it would turn the page back.
  if (hasCome) event.preventDefault()
  else keepPageWhole(view, selection)
}

/**
 * Puts the cursor on the page that is read. It begins at the start of the chapter and stays behind when
 * pages turn, and the browser scrolls to it at the next key. Returns whether it has come from elsewhere.
 */
export function placeTextCursor(doc: Document): boolean {
  const shown = page.view?.lastLocation?.range
  const selection = doc.getSelection()
  if (!selection?.isCollapsed || shown?.startContainer.ownerDocument !== doc) return false
  const cursor = cursorOf(selection)
  if (cursor && isOnPage(cursor)) return false
  const { focusNode, focusOffset } = selection
  const { activeElement } = doc
  const isKept = lastCursor?.startContainer.ownerDocument === doc && isOnPage(lastCursor)
  if (activeElement && activeElement !== doc.body) selection.collapse(activeElement, 0)
  else {
    const { startContainer: node, startOffset: offset } = isKept ? lastCursor! : shown
    // The space before the first word still stands on the page before.
    const spaces = isText(node) && !isKept ? /^\s*/.exec(node.data.slice(offset))![0].length : 0
    selection.collapse(node, offset + spaces)
  }
  return !isKept && (selection.focusNode !== focusNode || selection.focusOffset !== focusOffset)
}

/** The browser scrolls for a cursor that moves, and stops between two pages. */
function keepPageWhole(view: View, selection: Selection): void {
  const { renderer } = view
  const { start } = renderer
  const { focusNode, focusOffset } = selection
  const answered = new AbortController()
  const putBack = () => {
    if (answered.signal.aborted) return
    answered.abort()
    if (selection.focusNode === focusNode && selection.focusOffset === focusOffset) return
    const cursor = cursorOf(selection)
    if (!cursor || (renderer.start === start && isOnPage(cursor))) return
    // It would hold the page where the browser has left it.
    stopAutoPageSession(view)
    const place = placeOf(cursor)
    const { startContainer: node, startOffset: offset } = place
    // On the way back it can stand at the end of a page, and the letter behind it on the next one.
    const isBack = renderer.start! < start!
    if (isBack && isText(node) && offset > 0) place.setStart(node, offset - 1)
    void renderer.scrollToAnchor?.(place)
  }
  // For a hidden heading the browser goes to the blank page before the chapter. When that scroll ends,
  // the paginator would open the chapter before.
  getScrollContainer(view)?.addEventListener('scroll', putBack, { signal: answered.signal })
  // Also a cursor that has not scrolled can be off the page. Nothing has been painted by then.
  requestAnimationFrame(putBack)
}

function cursorOf({ focusNode, focusOffset }: Selection): Range | undefined {
  const cursor = focusNode?.ownerDocument?.createRange()
  cursor?.setStart(focusNode!, focusOffset)
  return cursor
}

function isOnPage(cursor: Range): boolean {
  const box = placeOf(cursor).getClientRects()[0]
  if (!box) return true
  const frame = framePlacement(cursor.startContainer.ownerDocument!)
  const { x, y } = toPagePoint(frame, { x: box.left, y: box.top })
  return x >= 0 && x < window.innerWidth && y >= 0 && y < window.innerHeight
}

/** Between two nodes, as on an empty line, a cursor has no box and stands for what comes next. */
function placeOf(cursor: Range): Range {
  const { startContainer: node, startOffset: offset } = cursor
  if (cursor.getClientRects().length > 0) return cursor
  if (isText(node)) return pointDrawRange(node.ownerDocument, cursor)
  const place = cursor.cloneRange()
  const next = nextContent(node.childNodes[offset] ?? node.lastChild ?? node)
  if (next) place.selectNode(next.node)
  return place
}
