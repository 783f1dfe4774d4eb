import {
  type CSSProperties,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
} from 'react'
import { classNames } from '../../utils/classNames'
import { ModalFrame } from './ModalFrame'

export type MenuAnchor = Pick<DOMRect, 'top' | 'right' | 'bottom'>

interface MenuProps {
  label: string
  /** From `placeMenu`. */
  place: CSSProperties
  className?: string
  /** Plays the leaving animation. */
  closing?: boolean
  onClose: () => void
  /** Buttons with the role "menuitem". */
  children: ReactNode
}

const WIDTH = 140
const ITEM_HEIGHT = 36
const PADDING = 8
const EDGE = 8
const GAP = 14

/** A small floating list of actions; a tap beside it, Escape and the back button close it. */
export function Menu({ label, place, className, closing = false, onClose, children }: MenuProps) {
  useCloseOnNewWidth(onClose)
  return (
    <ModalFrame
      open={!closing}
      role="menu"
      label={label}
      backdrop="menu-backdrop"
      className={classNames('menu', className)}
      style={place}
      onClose={onClose}
      onKeyDown={goToNextItem}
    >
      {children}
    </ModalFrame>
  )
}

/** Below the anchor and flush with its right edge; above it when there is no room below. */
export function placeMenu(anchor: MenuAnchor, itemCount: number, extraHeight = 0): CSSProperties {
  const height = PADDING + itemCount * ITEM_HEIGHT + extraHeight
  const left = Math.min(Math.max(anchor.right - WIDTH, EDGE), window.innerWidth - EDGE - WIDTH)
  const below = anchor.bottom + GAP
  const overflow = below + height - window.innerHeight
  if (overflow <= 0) return { left, top: below }
  const above = anchor.top - GAP - height
  return above >= EDGE
    ? { left, top: above, transformOrigin: 'bottom right' }
    : { left, top: Math.max(EDGE, below - overflow - EDGE) }
}

/** The anchor moves with the window's width. The height also changes when a keyboard goes away. */
function useCloseOnNewWidth(onClose: () => void): void {
  const close = useEffectEvent(onClose)
  useEffect(() => {
    const width = window.innerWidth
    const onResize = () => {
      if (window.innerWidth !== width) close()
    }
    window.addEventListener('resize', onResize)
    return () => window.removeEventListener('resize', onResize)
  }, [])
}

/** The arrow keys go round the items. */
function goToNextItem(event: KeyboardEvent<HTMLElement>): void {
  if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return
  event.preventDefault()
  const items = [...event.currentTarget.querySelectorAll<HTMLElement>('button:enabled')]
  const at = items.indexOf(document.activeElement as HTMLElement)
  const next = event.key === 'ArrowDown' ? (at + 1) % items.length : Math.max(at, 0) - 1
  items.at(next)?.focus()
}
