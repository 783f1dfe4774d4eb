import { useRef, useState } from 'react'
import type {
  AnnotationClickData,
  Events,
  HighlightColor,
  ReaderSelection,
  SelectionPosition,
  SentenceViewportRect,
} from '../../../engine/src/protocol'
import type { ContextSnapshot } from '../../db/database'
import { passMessage } from '../../utils/passMessage'
import type { ReaderCommands } from '../host/bridge'
import type { ReaderBridgeCallbacks } from '../host/pageEvents'

/** A word or passage of the book with its surroundings. */
export interface SelectedText {
  text: string
  /** The sentence around it. */
  contextText: string
  snapshot?: ContextSnapshot
  cfi?: string
  pos?: SelectionPosition
  sentenceRect?: SentenceViewportRect | null
  canHighlight?: boolean
}

/** What the user's last touch of the text has opened. */
export type Selection =
  /** `isChanging` while the user may be selecting other words in place of those just let go. */
  | { phase: 'none'; isChanging?: boolean }
  /** `nonce` tells a repeated lookup of one word from an unchanged one. */
  | { phase: 'lookup'; selected: SelectedText; nonce: number }
  | { phase: 'dragged'; selected: SelectedText }
  | { phase: 'highlight'; highlight: AnnotationClickData }

export interface SelectionControl {
  selection: Selection
  openLookup: (selected: SelectedText) => void
  /** Acts on the dragged words, unless the user has let go of them by now. */
  withDragged: (act: (selected: SelectedText) => void) => Promise<void>
  /** Shows the tapped highlight in another colour. */
  recolor: (color: HighlightColor) => void
  /** Closes the lookup panel or the action bar. */
  close: () => void
  callbacks: ReaderBridgeCallbacks
}

interface SelectionOptions {
  commands: ReaderCommands
  tapLookupEnabled: boolean
  onOpen: () => void
}

/** The tap that closed a lookup can be reported once more, and must not open it again. */
const LOOKUP_REOPEN_GUARD_MS = 400
/** How long it takes to drag over other words; they are reported only once they rest. */
const CHANGE_MS = 3000

const NO_SELECTION: Selection = { phase: 'none' }

/** Decides what taps and drags in the text open and close. */
export function useSelection(options: SelectionOptions): SelectionControl {
  const { commands, tapLookupEnabled, onOpen } = options
  const [selection, setSelection] = useState<Selection>(NO_SELECTION)
  // The page can report several changes before the next render.
  const latest = useRef(selection)
  const nonce = useRef(0)
  const lastClosed = useRef<{ selected: SelectedText; at: number }>(null)

  function change(next: Selection): void {
    latest.current = next
    setSelection(next)
  }

  function open(next: Selection): void {
    change(next)
    onOpen()
  }

  function openLookup(selected: SelectedText): void {
    open({ phase: 'lookup', selected, nonce: ++nonce.current })
  }

  async function withDragged(act: (selected: SelectedText) => void): Promise<void> {
    // A busy browser delivers a click ahead of earlier news of the selection: first the page must hear
    // of its change, then the app.
    await passMessage(window)
    await passMessage(window)
    if (latest.current.phase === 'dragged') act(latest.current.selected)
  }

  function close(): void {
    const { current } = latest
    if (current.phase === 'lookup') {
      lastClosed.current = { selected: current.selected, at: Date.now() }
    }
    change(NO_SELECTION)
    commands.setCardVisible(false)
    commands.clearSelection()
    commands.hideLookupHighlight()
  }

  function onSelectionEnd(report: ReaderSelection): void {
    const isSame = ({ text, cfi }: SelectedText) => text === report.text && cfi === report.cfi
    const { current } = latest
    const closed = lastClosed.current
    const isEcho =
      closed && Date.now() - closed.at < LOOKUP_REOPEN_GUARD_MS && isSame(closed.selected)
    const isSecondTap = current.phase === 'lookup' && isSame(current.selected)
    if (isEcho || isSecondTap || !report.text) close()
    else if (report.source === 'drag') open({ phase: 'dragged', selected: selectedTextOf(report) })
    else if (tapLookupEnabled) openLookup(selectedTextOf(report))
    else close()
  }

  /** The page has ended it already, and the user may be selecting anew: nothing there is cleared. */
  function onSelectionCleared(): void {
    if (latest.current.phase !== 'dragged') return
    const changing: Selection = { phase: 'none', isChanging: true }
    change(changing)
    setTimeout(() => latest.current === changing && change(NO_SELECTION), CHANGE_MS)
    commands.setCardVisible(false)
  }

  /** The text has moved, as after the device was turned, and what is open goes on standing by it. */
  function onSelectionMoved(place: Events['onSelectionMoved']): void {
    const { current } = latest
    if (current.phase === 'none') return
    // A dragged selection stays when its page is turned: its handles can turn pages.
    if (!place && current.phase !== 'dragged') close()
    else if (current.phase !== 'highlight') {
      const { pos, sentenceRect } = place ?? {}
      change({ ...current, selected: { ...current.selected, pos, sentenceRect } })
    } else if (place) {
      const { pos, sentenceRect } = place
      const moved = { pos, wordPos: pos, sentenceRect: sentenceRect ?? undefined }
      change({ ...current, highlight: { ...current.highlight, ...moved } })
    }
  }

  function recolor(color: HighlightColor): void {
    const { current } = latest
    if (current.phase === 'highlight') {
      change({ ...current, highlight: { ...current.highlight, color } })
    }
  }

  return {
    selection,
    openLookup,
    withDragged,
    recolor,
    close,
    callbacks: {
      onSelectionEnd,
      onSelectionCleared,
      onSelectionMoved,
      onAnnotationClick: (highlight) => open({ phase: 'highlight', highlight }),
      onClick: () => (latest.current === NO_SELECTION ? commands.setCardVisible(false) : close()),
    },
  }
}

function selectedTextOf(report: ReaderSelection): SelectedText {
  const { text, contextText = '', cfi, pos, sentenceRect, canHighlight } = report
  const { snapshotText, hlStart, hlEnd } = report
  const hasSnapshot = snapshotText !== undefined && hlStart !== undefined && hlEnd !== undefined
  const snapshot = hasSnapshot ? { snapshotText, hlStart, hlEnd } : undefined
  return { text, contextText, cfi, pos, sentenceRect, canHighlight, snapshot }
}
