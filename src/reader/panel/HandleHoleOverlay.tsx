import { useRef, useState } from 'react'
import { type Hole, mergeHoleRects } from './handleHoles'

interface HandleHoleOverlayProps {
  holes: readonly Hole[]
  onClick?: () => void
  position?: 'fixed' | 'absolute'
  zIndex?: number
  enabled?: boolean
  /** A mouse reaches the page, where its next drag selects anew and its click ends the selection. */
  letsMouseThrough?: boolean
}

/** An invisible layer that catches every tap except those on the selection handles. */
export function HandleHoleOverlay({
  holes,
  onClick,
  position = 'fixed',
  zIndex = 50,
  enabled = true,
  letsMouseThrough = false,
}: HandleHoleOverlayProps) {
  // The layer comes up under the finger that still selects, and can get that finger's click.
  const isPressed = useRef(false)
  // It hovers before it presses, which a finger never does.
  const [isHovered, setIsHovered] = useState(false)
  const startPress = () => {
    isPressed.current = true
  }
  const finishPress = () => {
    if (isPressed.current) onClick?.()
    isPressed.current = false
  }
  if (!enabled) return null
  const areas = holes.length > 0 ? mergeHoleRects(holes, innerWidth, innerHeight) : [{ inset: 0 }]
  return areas.map((area, index) => (
    <div
      key={index}
      aria-hidden="true"
      data-hole-overlay=""
      style={{ ...area, position, zIndex, pointerEvents: isHovered ? 'none' : 'auto' }}
      onPointerEnter={({ pointerType }) =>
        setIsHovered(letsMouseThrough && pointerType === 'mouse')
      }
      onPointerDown={startPress}
      // After a long press, a busy Chromium can leave out the pointer events of the next touch.
      onTouchStart={startPress}
      onClick={finishPress}
    />
  ))
}
