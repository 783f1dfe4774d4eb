import type { SectionDocument } from '../shared/renderer'
import { emit } from './events'
import { wireImages } from './images'
import { stripLinkLooks, wireLinks } from './links'
import type { Reading } from './reading'
import { wireTaps } from './taps'

/** A section became the current one: its document learns the book's language and answers taps. */
export function onLoad(reading: Reading, { doc, index }: SectionDocument): void {
  const { canonical = '', direction = '', isCJK } = reading.language
  const root = doc.documentElement
  if (!root.getAttribute('lang')) root.setAttribute('lang', canonical)
  if (!isCJK && !root.getAttribute('dir')) root.setAttribute('dir', direction)
  wire(reading, doc, index)
  reading.translator.observeDocument(doc)
  emit(reading.view, 'load', { doc, index })
}

/** In scrolled flow a neighbour can be tapped before it is current. */
export function onPreviewLoad(reading: Reading, { doc, index }: SectionDocument): void {
  stripLinkLooks(doc)
  if (reading.renderer.scrolled) wire(reading, doc, index)
  emit(reading.view, 'preview-load', { doc, index })
}

function wire(reading: Reading, doc: Document, index: number): void {
  if (reading.wiredDocuments.has(doc)) return
  reading.wiredDocuments.add(doc)
  // Links first: an image in a link that becomes text answers a press of its own.
  wireLinks(reading, doc, index)
  wireTaps(reading, doc, index)
  wireImages(reading, doc)
}
