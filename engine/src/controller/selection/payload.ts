import { rangeInChapter } from '../../footnotes/loneNote'
import type { SelectionSource } from '../../protocol'
import { buildContextSentence } from '../../sentence'
import { buildSnapshotFromRange } from '../../shared/text/contextSnapshot'
import { textOfRange } from '../../shared/text/lineBreaks'
import { withoutSoftHyphens } from '../../shared/text/softHyphens'
import type { View } from '../../view'
import { isFootNoteOpen } from '../footnoteDialog'
import { sendToHost } from '../hostEvents'
import { openViews, page } from '../page'
import { clearCustomSelection } from './customSelection'
import { followWords } from './openWords'
import { placeOf } from './placeOnPage'
import { paragraphAround } from './sentence'

/**
 * Reports a word or a selection to the app; without a range the document's own selection. Returns the
 * CFI of what it has reported.
 */
export function handleSelection(
  view: View,
  doc: Document,
  index: number,
  range = getSelectionRange(doc.getSelection()),
  source: SelectionSource = 'tap',
): string | undefined {
  const text = range ? textOfRange(range) : ''
  if (!range || !text) return undefined
  const selection = {
    index,
    lang: 'en-US',
    cfi: selectionCfi(view, index, range),
    ...placeOf(range, view),
    text,
    contextText: buildRangeContextText(range, text),
    ...buildSnapshotFromRange(range),
    source,
    canHighlight: !view.isFixedLayout,
    footnote: isFootNoteOpen(),
  }
  // The app confirms this later, but a quick second tap must already find the card open.
  page.cardVisible = true
  followWords(view, selection)
  sendToHost('onSelectionEnd', selection)
  if (source === 'tap') page.view?.deselect()
  return selection.cfi
}

export function selectionCfi(view: View, index: number, range: Range): string {
  return view.getCFI(index, rangeInChapter(range))
}

/** The first range of a selection, if it holds anything. */
export function getSelectionRange(selection: Selection | null): Range | null {
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null
  return range?.collapsed ? null : range
}

/** The sentence around a range, as it is kept with a staged word. */
function buildRangeContextText(range: Range, selected: string): string {
  const { text, start, end } = paragraphAround(range)
  return withoutSoftHyphens(buildContextSentence(text, start, end, selected.trim()))
}

export function clearSelection(): void {
  if (!page.view) return
  clearCustomSelection(false)
  page.cardVisible = false
  clearNativeSelection()
}

/** Leaves the selection with handles, over which the app may have drawn its lookup highlight. */
export function clearNativeSelection(): void {
  for (const view of openViews()) view.deselect()
  // Android can keep the system's handles up until the page's own selection is gone too.
  document.getSelection()?.removeAllRanges()
}
