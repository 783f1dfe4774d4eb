import { useState } from 'react'
import { useCloseOnBack } from '../../platform/navigation/overlayEvent'
import type { BottomPanel } from './ReaderPanels'

export type ChromeState = ReturnType<typeof useChromeState>

/**
 * Which of the reader's controls are up. `shown` means the bars, or in the classic mode the menu
 * keys, so that a change of mode in an open panel keeps the controls in their other form.
 */
export function useChromeState(isClassic: boolean) {
  const [shown, setShown] = useState(false)
  const [panel, setPanel] = useState<BottomPanel | null>(null)

  function hide(): void {
    setShown(false)
    setPanel(null)
  }
  useCloseOnBack(shown, hide)
  // The classic menu goes with its panel.
  useCloseOnBack(panel !== null, isClassic ? hide : () => setPanel(null))

  return {
    shown,
    panel,
    setPanel,
    show: (): void => setShown(true),
    hide,
  }
}
