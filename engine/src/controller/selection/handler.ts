import { addStyleOnce, setRootAttribute } from '../../shared/chapterRoot'
import type { View } from '../../view'
import { sendToHost } from '../hostEvents'
import { page } from '../page'
import { listenForAutoPage, stopAutoPageSession } from './autoPage'
import { listenForEndingTap } from './endingTap'
import { attachHandleDragCapture } from './handleDrag'
import { listenForLongPress } from './longPress'
import { followMousePress, selectedDocuments } from './nativeSelection'
import { getSelectionRange, handleSelection, selectionCfi } from './payload'

/** How long a selection must rest to count as finished: no system tells when its handles are let go. */
const REST_MS: Record<SelectionPlatform, number> = {
  windows: 500,
  apple: 500,
  harmony: 600,
  android: 600,
}

const boundDocuments = new WeakSet<Document>()

/** Turns gestures in a chapter document into selection reports; a second call does nothing. */
export function setSelectionHandler(view: View, doc: Document, index: number): void {
  if (boundDocuments.has(doc)) return
  boundDocuments.add(doc)
  const platform = selectionPlatform()
  ensureSelectionCss(doc)
  followNativeSelection(view, doc, index)
  followMousePress(doc)
  listenForEndingTap(doc)
  if (platform !== 'apple') doc.addEventListener('contextmenu', (event) => event.preventDefault())
  if (platform === 'android') {
    attachHandleDragCapture(doc)
    listenForLongPress(view, doc, index)
    doc.addEventListener('pointerdown', ({ pointerType }) => {
      setRootAttribute(doc, 'data-pointer', pointerType)
    })
  }
  if (!view.isFixedLayout) listenForAutoPage(view, doc, index)
}

/**
 * Phones and tablets of Apple send clicks only from what looks as if it could be clicked: without the
 * pointer a tap on a word would never reach the listeners of its document.
 */
const TAPPABLE_TEXT = `@media (pointer: coarse) {
  html { cursor: pointer; -webkit-tap-highlight-color: transparent }
}`

/** A long press is made with a finger; a mouse and keys, as on a Linux desktop, select in the system's way. */
const DESKTOP_SELECTS = `:root:is([data-pointer="mouse"], [data-pointer="keys"]) body {
  -webkit-user-select: text;
  user-select: text;
}`

const PLATFORM_CSS: Partial<Record<SelectionPlatform, string>> = {
  apple: TAPPABLE_TEXT,
  android: DESKTOP_SELECTS,
}

/** On Android the page draws selections itself. */
export function ensureSelectionCss(doc: Document): void {
  const platform = selectionPlatform()
  const value = platform === 'android' ? 'none' : 'text'
  const css = `body { -webkit-user-select: ${value}; user-select: ${value} }`
  addStyleOnce(doc, 'nuvik-selection-style', css + (PLATFORM_CSS[platform] ?? ''))
}

/**
 * Reports a selection once it rests, and its end, whatever has caused them. To the app, a selection
 * that changes has ended: its actions must never reach words that are no longer selected. What is
 * selected under the app's lookup card is ignored.
 */
function followNativeSelection(view: View, doc: Document, index: number): void {
  const platform = selectionPlatform()
  let reportedCfi: string | undefined
  let timer = 0
  const report = () => {
    if (page.cardVisible && !reportedCfi && platform !== 'harmony') return
    reportedCfi = handleSelection(view, doc, index, undefined, 'drag')
  }
  doc.addEventListener('selectionchange', () => {
    clearTimeout(timer)
    const range = getSelectionRange(doc.getSelection())
    if (range) {
      selectedDocuments.add(doc)
      // The event also comes when the words have been marked, or when the page has turned under them.
      if (reportedCfi && reportedCfi !== selectionCfi(view, index, range)) {
        reportedCfi = undefined
        sendToHost('onSelectionCleared')
      }
      timer = window.setTimeout(report, REST_MS[platform])
    } else if (selectedDocuments.delete(doc)) {
      reportedCfi = undefined
      stopAutoPageSession(view)
      sendToHost('onSelectionCleared')
    }
  })
}

/** How a chapter is selected in; the last class is every system that is none of the others. */
type SelectionPlatform = 'windows' | 'harmony' | 'apple' | 'android'

function selectionPlatform(): SelectionPlatform {
  const { platform, userAgent } = navigator
  if (platform.includes('Win')) return 'windows'
  if (userAgent.includes('Phone; OpenHarmony')) return 'harmony'
  return /Mac|iPhone|iPad/.test(platform) ? 'apple' : 'android'
}
