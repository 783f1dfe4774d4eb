/*
 * Shows a floating bar over the book page for dragged words or a tapped highlight, and nothing in
 * the other phases. `control.selection` picks the case and supplies what the bar displays. Actions
 * on dragged words go through `withDragged`, which reads the newest selection after the click
 * instead of the one rendered here. Adding or deleting closes the bar only once the promise from
 * `highlights` has fulfilled.
 */
import { isAiEnabled } from '../../ai/aiService'
import { isMultiWord } from '../../ai/parse/selectionKind'
import { HIGHLIGHT_COLOR_KEYS } from '../appearance/highlightColors'
import type { ReaderSettings } from '../appearance/useReaderSettings'
import type { ReaderCommands } from '../host/bridge'
import { bookHighlights } from '../marks/highlights'
import { SelectionActionBar } from './SelectionActionBar'
import type { SelectedText, SelectionControl } from './useSelection'

interface SelectionActionsProps {
  bookId: number
  control: SelectionControl
  settings: ReaderSettings
  commands: ReaderCommands
  frame: HTMLIFrameElement
}

/** What the action bar does for a dragged selection or a tapped highlight. After a failure it stays. */
export function SelectionActions({
  bookId,
  control,
  settings,
  commands,
  frame,
}: SelectionActionsProps) {
  const { selection, openLookup, withDragged, close } = control
  const highlights = bookHighlights(bookId, commands)

  const addHighlight = ({ cfi, text }: SelectedText) =>
    cfi &&
    highlights.add(cfi, text, settings.highlightColor).then(
      // While a busy device stores it, the user may have selected other words.
      () => withDragged((current) => current.cfi === cfi && close()),
      logFailure('addHighlight'),
    )

  if (selection.phase === 'dragged') {
    const { cfi, text, pos, canHighlight } = selection.selected
    // Turning the page can leave a dragged selection without a position. The bar then disappears
    // while the phase stays, and returns with the next reported place.
    if (!cfi || !pos) return null
    return (
      <SelectionActionBar
        mode="new"
        iframeEl={frame}
        pos={pos}
        currentColor={settings.highlightColor}
        lookupLabel={isAiEnabled() && isMultiWord(text) ? '翻译' : '查词'}
        onLookup={() => withDragged(openLookup)}
        onHighlight={canHighlight ? () => withDragged(addHighlight) : undefined}
        onColorChange={settings.setHighlightColor}
        onClose={close}
      />
    )
  }
  if (selection.phase !== 'highlight') return null

  const { highlight } = selection
  const { cfi, color, word, contextText = '', wordPos, sentenceRect } = highlight
  // Passes on neither a cfi nor a snapshot, so a card made from this lookup has an empty `cfi`.
  const lookUp = (text: string) => () =>
    openLookup({ text, contextText, pos: wordPos, sentenceRect })
  return (
    <SelectionActionBar
      mode="existing"
      iframeEl={frame}
      pos={highlight.pos}
      currentColor={HIGHLIGHT_COLOR_KEYS.includes(color) ? color : settings.highlightColor}
      onLookup={word && settings.tapLookupEnabled ? lookUp(word) : undefined}
      onDelete={() => highlights.remove(cfi).then(close, logFailure('deleteHighlight'))}
      onColorChange={(next) => {
        control.recolor(next)
        // The chosen colour also becomes the one `addHighlight` uses for the next new highlight.
        void settings.setHighlightColor(next)
        highlights.recolor(cfi, next).catch(logFailure('updateColor'))
      }}
      onClose={close}
    />
  )
}

/**
 * Handles the rejection by logging it. As the second argument of `then` it runs in place of
 * `close`, which keeps the bar open.
 */
function logFailure(action: string) {
  return (error: unknown) => console.error(`[SelectionActionBar] ${action} failed:`, error)
}
