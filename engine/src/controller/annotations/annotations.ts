/*
 * Keeps the annotations of the open book in the shared store and passes them to the view for
 * drawing. Adding and removing change the store first and the view second, so a section that is
 * shown later can be filled from the store by its index. The view's events come back here: a draw
 * request picks the shape, and a tap is turned into a message to the app, with the annotation
 * looked up by its value.
 */
import { Overlayer } from '../../overlayer'
import type { AnnotationClickData, HighlightColor } from '../../protocol'
import { textOfRange } from '../../shared/text/lineBreaks'
import { withoutSoftHyphens } from '../../shared/text/softHyphens'
import type { Annotation, View, ViewEvents } from '../../view'
import { sendToHost } from '../hostEvents'
import { page } from '../page'
import { isClickSuppressed } from '../selection/customSelection'
import { followWords } from '../selection/openWords'
import { getPosition } from '../selection/placeOnPage'
import { getSentenceViewportRect } from '../selection/sentenceRect'
import {
  annotations,
  annotationsByValue,
  forgetAnnotation,
  storeAnnotation,
} from './annotationStore'
import { buildRibbonOpts } from './bookmarks'
import { HIGHLIGHT_COLORS } from './highlights'

/** Keeps an annotation and draws it where its section is on screen. */
export async function addAnnotation(annotation: Annotation): Promise<void> {
  storeAnnotation(sectionIndexOf(annotation.value), annotation)
  await page.view?.addAnnotation(annotation)
}

export async function removeAnnotation(value: string): Promise<void> {
  // The view gets the stored object, found by its value; a value that is not in the store changes
  // nothing.
  const annotation = annotationsByValue.get(value)
  if (!annotation) return
  forgetAnnotation(sectionIndexOf(value), annotation)
  await page.view?.deleteAnnotation(annotation)
}

export async function renderAnnotations(list: Annotation[] | undefined): Promise<void> {
  // One after the other: a drawing that fails ends the loop, and the rest of the list is not
  // stored either.
  for (const { id, value, type, color, note } of list ?? []) {
    await addAnnotation({ id, value, type, color, note })
  }
}

/** Draws everything that belongs to a section, for example on a new annotation layer. */
export function drawSection(view: View, index: number): void {
  for (const annotation of annotations.get(index) ?? []) {
    view.addAnnotation(annotation).catch((error) => console.error(error))
  }
}

/** The second step of a CFI leads to the section. Steps count in twos and may carry ids. */
function sectionIndexOf(value: string): number {
  // In "epubcfi(/6/14[ch]!/4/2)" the piece at position 2 is "14[ch]!", which parses to 14 and
  // gives section (14 - 2) / 2 = 6. Without such a step the result is NaN, under which no real
  // section looks.
  const [, , step = ''] = value.split('/')
  return (Number.parseInt(step, 10) - 2) / 2
}

export function onDrawAnnotation({
  draw,
  annotation,
  doc,
  range,
}: ViewEvents['draw-annotation']): void {
  const { renderer } = page.view ?? {}
  const options = { color: annotation.color, writingMode: renderer?.writingMode }
  if (annotation.type === 'highlight') draw(Overlayer.highlight, options)
  else if (annotation.type === 'underline') draw(Overlayer.underline, options)
  else if (annotation.type === 'ribbon' && !renderer?.scrolled) {
    // A ribbon takes its column from these options instead of a colour; in scrolled flow none is
    // drawn.
    draw(Overlayer.ribbon, buildRibbonOpts(doc, range))
  }
}

/** A tapped highlight, and the word under the tap, which the app can look up. */
export function onShowAnnotation(
  view: View,
  { value, range, wordRange }: ViewEvents['show-annotation'],
): void {
  const annotation = annotationsByValue.get(value)
  const isSelecting = page.chapter?.doc.getSelection()?.isCollapsed === false
  if (!annotation || isSelecting || isClickSuppressed()) return
  const click: AnnotationClickData = {
    cfi: value,
    color: colorNameOf(annotation.color),
    pos: getPosition(range),
  }
  const word = withoutSoftHyphens(wordRange?.toString() ?? '').trim()
  if (wordRange && word) {
    Object.assign(click, {
      word,
      wordPos: getPosition(wordRange),
      contextText: textOfRange(range),
    })
    const sentenceRect = getSentenceViewportRect(range, view)
    if (sentenceRect) click.sentenceRect = sentenceRect
  }
  // The word fields must be in place by now, since both calls below take the same object.
  followWords(view, click)
  page.cardVisible = true
  sendToHost('onAnnotationClick', click)
}

/**
 * The fill has to match the table character for character; anything else is reported as blue.
 */
function colorNameOf(fill: unknown): HighlightColor {
  const names = Object.keys(HIGHLIGHT_COLORS) as HighlightColor[]
  return names.find((name) => HIGHLIGHT_COLORS[name] === fill) ?? 'blue'
}
