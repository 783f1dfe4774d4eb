import { useEffect, useState } from 'react'

/** A keyboard has gone this long after its field was left. */
const KEYBOARD_LEAVE_MS = 500

/** True while the soft keyboard covers or shrinks the page by more than `threshold` pixels. */
export function useKeyboardOpen(threshold = 150): boolean {
  const [open, setOpen] = useState(false)
  useEffect(() => {
    const viewport = window.visualViewport
    let fullHeight = window.innerHeight
    let leaving: ReturnType<typeof setTimeout> | undefined
    const measure = () => {
      // The keyboard comes only to a field with the focus; a turned phone or a zoomed page is none.
      if (!isTyping()) fullHeight = window.innerHeight
      const height = viewport?.height ?? window.innerHeight
      const covered = window.innerHeight - height - (viewport?.offsetTop ?? 0)
      const shrunk = fullHeight - window.innerHeight
      setOpen(Math.max(0, covered, shrunk) > threshold)
    }
    // A window made smaller by hand during typing looks like a keyboard until the field is left.
    const measureLater = () => {
      clearTimeout(leaving)
      leaving = setTimeout(measure, KEYBOARD_LEAVE_MS)
    }
    measure()
    window.addEventListener('focusout', measureLater)
    window.addEventListener('resize', measure)
    viewport?.addEventListener('resize', measure)
    viewport?.addEventListener('scroll', measure)
    return () => {
      clearTimeout(leaving)
      window.removeEventListener('focusout', measureLater)
      window.removeEventListener('resize', measure)
      viewport?.removeEventListener('resize', measure)
      viewport?.removeEventListener('scroll', measure)
    }
  }, [threshold])
  return open
}

function isTyping(): boolean {
  return document.activeElement?.matches('input, textarea, [contenteditable]') ?? false
}
