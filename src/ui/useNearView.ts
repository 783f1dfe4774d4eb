import { type RefObject, useEffect, useEffectEvent, useRef } from 'react'

/**
 * Calls `onNear` when the element with the returned ref comes within `margin` pixels of the visible
 * part of its page body, and again if it is still there when `round` changes.
 */
export function useNearView<Target extends Element>(
  margin: number,
  onNear: (() => void) | undefined,
  round?: unknown,
): RefObject<Target | null> {
  const ref = useRef<Target>(null)
  const report = useEffectEvent(() => onNear?.())
  const isWanted = onNear !== undefined
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new observer reports at once
  useEffect(() => {
    if (!isWanted || !ref.current) return
    const observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && report(),
      // A margin around the window would be of no use: the scrolling element clips first.
      { root: ref.current.closest('.page-body'), rootMargin: `${margin}px 0px` },
    )
    observer.observe(ref.current)
    return () => observer.disconnect()
  }, [margin, isWanted, round])
  return ref
}
