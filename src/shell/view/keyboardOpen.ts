/*
 * Measures the window and the visual viewport on resize and scroll to tell whether a keyboard is
 * open.
 */
import { useEffect, useState } from 'react'

/** True while the soft keyboard covers or shrinks the page by more than `threshold` pixels. */
export function useKeyboardOpen(threshold = 150): boolean {
  // Height at the first render, against which a shrinking window is measured.
  const [baseline] = useState(() => window.innerHeight)
  const [open, setOpen] = useState(false)
  useEffect(() => {
    const viewport = window.visualViewport
    const measure = () => {
      const height = viewport?.height ?? window.innerHeight
      const covered = window.innerHeight - height - (viewport?.offsetTop ?? 0)
      const shrunk = baseline - window.innerHeight
      // With a baseline of 800, a viewport cut to 500 in an unchanged window gives `covered` 300;
      // a window shrunk to 500 along with its viewport gives `shrunk` 300. Both exceed 150.
      setOpen(Math.max(0, covered, shrunk) > threshold)
    }
    measure()
    window.addEventListener('resize', measure)
    viewport?.addEventListener('resize', measure)
    viewport?.addEventListener('scroll', measure)
    return () => {
      window.removeEventListener('resize', measure)
      viewport?.removeEventListener('resize', measure)
      viewport?.removeEventListener('scroll', measure)
    }
  }, [baseline, threshold])
  return open
}
