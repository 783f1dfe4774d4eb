import { Overlayer, READ_ALOUD_KEY_PREFIX } from '../overlayer'
import { pointDrawRange } from '../point-anchor'
import type { NavigationTarget } from '../shared/book'
import type { AnnotationLayer, SectionDocument } from '../shared/renderer'
import { getWordRangeAtPoint } from '../word-range'
import { type Annotation, emit } from './events'
import { findPlace, goTo, resolveNavigation } from './navigation'
import { type AnnotatedContent, annotatedContent, type Reading } from './reading'
import { isBesideNote } from './taps'

/** Sets the key of a bookmark's ribbon apart from a highlight at the same place. */
export const RIBBON_KEY_PREFIX = 'nuvik-ribbon:'
export const SEARCH_PREFIX = 'tessary-search:'
const SEARCH_COLOR = '#39c5bbaa'

/** Marks that lie under a tap without answering it. */
const SILENT_PREFIXES = [SEARCH_PREFIX, RIBBON_KEY_PREFIX, READ_ALOUD_KEY_PREFIX, 'nuvik-lookup']

interface AnnotationPlace {
  index: number
  /** The contents entry of the section, or the empty text. */
  label: string
}

/** Makes the annotation layer of a section and has its marks drawn on it. */
export function createLayer(reading: Reading, { doc, index }: SectionDocument): AnnotationLayer {
  const { searchResults, view } = reading
  const layer = new Overlayer(doc)
  doc.addEventListener('click', (event) => onLayerClick(reading, layer, index, event), {
    capture: true,
  })
  for (const annotation of searchResults.get(index) ?? []) {
    addAnnotation(reading, annotation).catch((error) => console.warn(error))
  }
  emit(view, 'create-overlay', { index })
  return layer
}

function onLayerClick(
  reading: Reading,
  layer: AnnotationLayer,
  index: number,
  event: MouseEvent,
): void {
  // A chapter that is entered again gets a new layer, which replaces this one.
  if (annotatedContent(reading, index)?.overlayer !== layer) return
  // A tap beside an open note only closes it.
  if (isBesideNote(event.currentTarget as Document)) return
  const [value, range] = layer.hitTest(event)
  if (!value || !range || SILENT_PREFIXES.some((prefix) => value.startsWith(prefix))) return
  event.preventDefault()
  event.stopPropagation()
  const doc = event.currentTarget as Document
  const wordRange = getWordRangeAtPoint(doc, event.clientX, event.clientY)
  emit(reading.view, 'show-annotation', { value, index, range, wordRange })
}

/** Draws an annotation if its section is on screen, or removes it; tells where a user's one lies. */
export async function addAnnotation(
  reading: Reading,
  annotation: Annotation,
  remove = false,
): Promise<AnnotationPlace | undefined> {
  const { value } = annotation
  const prefix = [RIBBON_KEY_PREFIX, SEARCH_PREFIX].find((known) => value.startsWith(known)) ?? ''
  // Awaited also because a new layer is attached only after the event that asks for its marks.
  const target = await resolveNavigation(reading, value.slice(prefix.length))
  if (!target) throw new Error(`No place in the book for the annotation ${value}`)
  const { index, anchor } = target

  const content = annotatedContent(reading, index)
  content?.overlayer.remove(value)
  if (content && !remove) draw(reading, annotation, content, anchor)
  if (prefix) return undefined
  return { index, label: reading.progress?.toc.getProgress(index)?.label ?? '' }
}

function draw(
  { view }: Reading,
  annotation: Annotation,
  { doc, overlayer }: AnnotatedContent,
  anchor: NavigationTarget['anchor'],
): void {
  const { value } = annotation
  const place = findPlace(doc, anchor)
  if (!place) return
  if (value.startsWith(SEARCH_PREFIX)) {
    overlayer.add(value, place, Overlayer.outline, { color: SEARCH_COLOR })
    return
  }
  const range = value.startsWith(RIBBON_KEY_PREFIX) ? pointDrawRange(doc, place) : place
  emit(view, 'draw-annotation', {
    draw: (drawing, options) => overlayer.add(value, range, drawing, options),
    annotation,
    doc,
    range,
  })
}

/** Goes to an annotation and reports it as if it had been tapped. */
export async function showAnnotation(reading: Reading, { value }: Annotation): Promise<void> {
  const target = await goTo(reading, value)
  if (!target) return
  const { index, anchor } = target
  const doc = reading.renderer.getContents().find((content) => content.index === index)?.doc
  const range = doc && findPlace(doc, anchor)
  if (range) emit(reading.view, 'show-annotation', { value, index, range })
}
