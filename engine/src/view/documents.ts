import { setRootAttribute } from '../shared/chapterRoot'
import type { SectionDocument } from '../shared/renderer'
import { emit } from './events'
import { wireImages } from './images'
import type { LanguageInfo } from './language'
import { cancelNavigation, hideLinkStyles, wireLinks } from './links'
import type { Reading } from './reading'
import { wireTaps } from './taps'

/** A section became the current one: its document learns the book's language and answers taps. */
export function onLoad(reading: Reading, { doc, index }: SectionDocument): void {
  nameLanguage(doc, reading.language)
  wire(reading, doc, index)
  reading.translator.observeDocument(doc)
  emit(reading.view, 'load', { doc, index })
}

/** Costs a new layout, unless it is done before the first. */
export function nameLanguage(doc: Document, language: LanguageInfo): void {
  const { canonical = '', direction = '', isCJK } = language
  const root = doc.documentElement
  if (!root.getAttribute('lang')) setRootAttribute(doc, 'lang', canonical)
  if (!isCJK && !root.getAttribute('dir')) setRootAttribute(doc, 'dir', direction)
}

/** In scrolled flow a neighbour can be tapped before it is current. */
export function onPreviewLoad(reading: Reading, { doc, index }: SectionDocument): void {
  hideLinkStyles(doc)
  cancelNavigation(doc)
  if (reading.renderer.scrolled) wire(reading, doc, index)
  emit(reading.view, 'preview-load', { doc, index })
}

function wire(reading: Reading, doc: Document, index: number): void {
  if (reading.wiredDocuments.has(doc)) return
  reading.wiredDocuments.add(doc)
  // Links first: an image in a link that becomes text answers a press of its own.
  wireLinks(reading, doc, index)
  cancelNavigation(doc)
  wireTaps(reading, doc, index)
  wireImages(reading, doc)
}
