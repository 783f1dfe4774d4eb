import { useRef, useState } from 'react'
import type { BottomPanel } from './ReaderPanels'
import type { SubViewCloser } from './settings/ReaderSettingsPanel'

export type ChromeState = ReturnType<typeof useChromeState>

/**
 * Which of the reader's controls are up. `shown` means the bars, or in the classic mode the menu
 * keys, so that a change of mode in an open panel keeps the controls in their other form.
 */
export function useChromeState() {
  const [shown, setShown] = useState(false)
  const [panel, setPanel] = useState<BottomPanel | null>(null)
  const subViewCloser = useRef<SubViewCloser>(null)

  function hide(): void {
    setShown(false)
    setPanel(null)
  }

  return {
    shown,
    panel,
    setPanel,
    show: (): void => setShown(true),
    hide,
    registerSubViewCloser(closer: SubViewCloser | null): void {
      subViewCloser.current = closer
    },
    /** For the back button: closes the innermost thing that is open; false when nothing is. */
    closeInnermost(isClassic: boolean): boolean {
      if (panel && subViewCloser.current?.()) return true
      if (panel && !isClassic) setPanel(null)
      else hide()
      return shown || panel !== null
    },
  }
}
