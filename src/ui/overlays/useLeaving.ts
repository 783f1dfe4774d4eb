import { useEffect, useEffectEvent, useState } from 'react'
import { prefersReducedMotion } from '../../utils/mediaPreferences'

/**
 * Keeps a closed overlay drawn until its leaving animation has played.
 * `onGone` is called once after each closing.
 */
export function useLeaving(
  open: boolean,
  leaveMs: number,
  onGone?: () => void,
): { drawn: boolean; leaving: boolean } {
  const [drawn, setDrawn] = useState(open)
  if (open && !drawn) setDrawn(true)
  const leaving = drawn && !open
  const finish = useEffectEvent(() => {
    setDrawn(false)
    onGone?.()
  })
  useEffect(() => {
    if (!leaving) return
    const timer = setTimeout(() => finish(), prefersReducedMotion() ? 0 : leaveMs)
    return () => clearTimeout(timer)
  }, [leaving, leaveMs])
  return { drawn: open || drawn, leaving }
}
