import type { View } from '../../view'
import { sendToHost } from '../hostEvents'
import { page } from '../page'
import { listenForAutoPage, stopAutoPageSession } from './autoPage'
import { attachHandleDragCapture } from './handleDrag'
import { listenForLongPress } from './longPress'
import { getSelectionRange, handleSelection } from './payload'
import { type SelectionPlatform, selectionPlatform } from './platform'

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
  allowNativeSelection(doc, platform !== 'android')
  reportCollapse(view, doc)
  if (platform !== 'apple') doc.addEventListener('contextmenu', (event) => event.preventDefault())
  if (platform === 'android') {
    attachHandleDragCapture(doc)
    listenForLongPress(view, doc, index)
  }
  reportRestingSelection(view, doc, index, platform)
  if (!view.isFixedLayout) listenForAutoPage(view, doc, index)
}

function allowNativeSelection(doc: Document, allowed: boolean): void {
  const style = doc.createElement('style')
  const value = allowed ? 'text' : 'none'
  style.textContent = `body { -webkit-user-select: ${value}; user-select: ${value} }`
  doc.head?.append(style)
}

/** Whoever ends a selection, the app hears of it once. */
function reportCollapse(view: View, doc: Document): void {
  let wasSelected = false
  doc.addEventListener('selectionchange', () => {
    const isSelected = getSelectionRange(doc.getSelection()) !== null
    if (wasSelected && !isSelected) {
      stopAutoPageSession(view)
      sendToHost('onSelectionCleared')
    }
    wasSelected = isSelected
  })
}

function reportRestingSelection(
  view: View,
  doc: Document,
  index: number,
  platform: SelectionPlatform,
): void {
  let timer = 0
  doc.addEventListener('selectionchange', () => {
    if (page.cardVisible && platform !== 'harmony') return
    if (!getSelectionRange(doc.getSelection())) return
    clearTimeout(timer)
    timer = window.setTimeout(() => {
      handleSelection(view, doc, index, undefined, 'drag')
    }, REST_MS[platform])
  })
}
