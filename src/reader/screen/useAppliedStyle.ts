import { useEffect, useState } from 'react'
import type { PageTurnStyle } from '../../../engine/src/protocol'
import { type ReaderTheme, themeOfBackground } from '../appearance/pageThemes'
import type { ReadingMode } from '../appearance/readerSettings'
import { PAGE_TURN_STYLES } from '../appearance/readerStyle'

interface AppliedStyle {
  theme: ReaderTheme
  layout: ReadingMode
}

/** After this long the screen follows the settings without the page's confirmation. */
const APPLIED_LAYOUT_FALLBACK_MS = 600

/**
 * The theme and layout that the page shows now. The controls around it follow these, not the
 * settings, so that both change at once.
 */
export function useAppliedStyle({ theme, layout }: AppliedStyle) {
  const [applied, setApplied] = useState<AppliedStyle>({ theme, layout })
  const isBehind = applied.theme !== theme || applied.layout !== layout
  useEffect(() => {
    if (!isBehind) return
    const timer = setTimeout(() => setApplied({ theme, layout }), APPLIED_LAYOUT_FALLBACK_MS)
    return () => clearTimeout(timer)
  }, [isBehind, theme, layout])

  return {
    ...applied,
    onStyleApplied(backgroundColor: string, pageTurnStyle: PageTurnStyle | null): void {
      const shown = themeOfBackground(backgroundColor)
      if (shown) setApplied({ theme: shown, layout: layoutOf(pageTurnStyle) ?? applied.layout })
    },
  }
}

function layoutOf(style: PageTurnStyle | null): ReadingMode | undefined {
  const modes = Object.keys(PAGE_TURN_STYLES) as ReadingMode[]
  return modes.find((mode) => PAGE_TURN_STYLES[mode] === style)
}
