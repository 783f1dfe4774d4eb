import { type FocusEvent, type KeyboardEvent, type RefObject, useEffect, useRef } from 'react'
import { moveFocusTo, withParents } from '../focus'
import { useEscapeKey } from './useEscapeKey'

const FOCUSABLE =
  'a[href], button:not(:disabled), input:not(:disabled), select, textarea, [tabindex]:not([tabindex="-1"])'

/**
 * Moves the focus into a modal panel while it is open and gives it back afterwards; Escape closes
 * the panel. The panel takes the returned handlers, which also keep Tab inside it.
 */
export function useModalFocus(
  panelRef: RefObject<HTMLElement | null>,
  open: boolean,
  onClose: () => void,
): { onFocus: (event: FocusEvent) => void; onKeyDown: (event: KeyboardEvent) => void } {
  // A field of the panel may take the focus before the effect below sees where it was.
  const leftRef = useRef<Element | null>(null)
  // Not on the panel: a control that has gone leaves the focus on the body.
  useEscapeKey(open, onClose)
  useEffect(() => {
    const panel = panelRef.current
    if (!open || !panel) return
    const active = document.activeElement
    const isInside = panel.contains(active)
    const wayBack = withParents(isInside ? leftRef.current : active)
    if (!isInside) panel.focus({ preventScroll: true })
    return () => {
      leftRef.current = null
      const focused = document.activeElement
      // A dialog or page that comes in this panel's place may have taken the focus already.
      if (focused !== document.body && !panel.contains(focused)) return
      const dialogs = document.querySelectorAll('[aria-modal]:not([data-leaving])')
      const below = [...dialogs].reverse()
      ;[...wayBack, ...below].find(moveFocusTo)
    }
  }, [open, panelRef])

  return {
    onFocus({ currentTarget, relatedTarget }) {
      if (!currentTarget.contains(relatedTarget)) leftRef.current ??= relatedTarget
    },
    onKeyDown(event) {
      if (event.key !== 'Tab') return
      event.stopPropagation()
      keepInside(event, panelRef.current)
    },
  }
}

/** Makes a scrolling part that holds only text a stop for Tab, so that the keys can scroll it. */
export function useTabStopWithoutControls(): RefObject<HTMLDivElement | null> {
  const ref = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (ref.current?.querySelector(FOCUSABLE)) ref.current.removeAttribute('tabindex')
    else ref.current?.setAttribute('tabindex', '0')
  })
  return ref
}

function keepInside(event: KeyboardEvent, panel: HTMLElement | null): void {
  const stops = [...(panel?.querySelectorAll<HTMLElement>(FOCUSABLE) ?? [])].filter(
    (stop) => stop.getClientRects().length > 0,
  )
  const first = stops[0]
  const last = stops[stops.length - 1]
  const active = document.activeElement
  const leaves = event.shiftKey ? active === first || active === panel : active === last
  if (!first || leaves) {
    event.preventDefault()
    ;(event.shiftKey ? last : first)?.focus()
  }
}
