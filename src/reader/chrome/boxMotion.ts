import { type RefObject, useLayoutEffect, useRef } from 'react'
import { prefersReducedMotion } from '../../utils/mediaPreferences'

interface Box {
  left: number
  top: number
  width: number
  height: number
}

const SETTLE_EASING = 'cubic-bezier(0.22, 1, 0.36, 1)'
const NOTICEABLE_PX = 2

/** Lets an element grow or shrink to its new height whenever `key` changes. */
export function useHeightMotion(ref: RefObject<HTMLElement | null>, key: unknown, ms: number) {
  useBoxMotion(ref, key, ms, (from, to) =>
    Math.abs(from.height - to.height) > NOTICEABLE_PX
      ? [from, to].map(({ height }) => ({ height: `${height}px`, overflow: 'clip' }))
      : [],
  )
}

/** Lets an element glide from its former place and size to the new ones whenever `key` changes. */
export function useFormMotion(ref: RefObject<HTMLElement | null>, key: unknown, ms: number) {
  useBoxMotion(ref, key, ms, (from, to) => {
    const move = `translate(${from.left - to.left}px, ${from.top - to.top}px)`
    const scale = `scale(${from.width / to.width}, ${from.height / to.height})`
    return [`${move} ${scale}`, 'none'].map((transform) => ({ transform, transformOrigin: '0 0' }))
  })
}

function useBoxMotion(
  ref: RefObject<HTMLElement | null>,
  key: unknown,
  duration: number,
  keyframes: (from: Box, to: Box) => Keyframe[],
): void {
  const lastBox = useRef<Box>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new key starts a motion
  useLayoutEffect(() => {
    const element = ref.current
    if (!element) return
    // The observer reports after layout effects, so this is still the box before the change.
    const from = prefersReducedMotion() ? null : lastBox.current
    const motion =
      from && element.animate(keyframes(from, boxOf(element)), { duration, easing: SETTLE_EASING })
    const observer = new ResizeObserver(() => {
      lastBox.current = boxOf(element)
    })
    observer.observe(element)
    return () => {
      observer.disconnect()
      motion?.cancel()
    }
  }, [key])
}

/** The layout box, which transforms leave alone. */
function boxOf({ offsetLeft, offsetTop, offsetWidth, offsetHeight }: HTMLElement): Box {
  return { left: offsetLeft, top: offsetTop, width: offsetWidth, height: offsetHeight }
}
