import { type RefObject, useEffect, useLayoutEffect, useState } from 'react'
import { prefersReducedMotion } from '../../utils/mediaPreferences'
import { animate, stopAnimation } from './pageAnimation'
import { tabIndexOf } from './tabs'

/** Two tab pages fading into each other, by path. */
interface TabFade {
  from: string
  to: string
}

const FADE: KeyframeAnimationOptions = { duration: 260, easing: 'cubic-bezier(0.4, 0, 0.2, 1)' }

/** Fades between tab pages; both stay visible until the fade has played. */
export function useTabFade(layers: RefObject<ReadonlyMap<string, HTMLElement>>) {
  const [fade, setFade] = useState<TabFade | null>(null)

  useLayoutEffect(() => {
    if (!fade) return
    const source = layers.current.get(fade.from)
    const target = layers.current.get(fade.to)
    if (!source || !target || prefersReducedMotion()) return setFade(null)
    const animations = [
      animate(source, [{ opacity: 1 }, { opacity: 0 }], { ...FADE, fill: 'forwards' }),
      animate(target, [{ opacity: 0 }, { opacity: 1 }], FADE),
    ]
    let current = true
    // Also when something else has stopped one of them.
    const end = () => current && setFade(null)
    Promise.all(animations.map((animation) => animation.finished)).then(end, end)
    return () => {
      current = false
      for (const animation of animations) animation.cancel()
    }
  }, [fade, layers])

  // Layers that are not in the fade may still hold the end state of an old one, or a warm-up
  // repaint.
  useLayoutEffect(() => {
    for (const [path, layer] of layers.current) {
      if (path !== fade?.from && path !== fade?.to) stopAnimation(layer)
    }
  })

  useEffect(() => {
    const stop = () => setFade(null)
    document.addEventListener('visibilitychange', stop)
    return () => document.removeEventListener('visibilitychange', stop)
  }, [])

  return {
    fade,
    /** Begins the fade between two paths, or ends a running one when they are not two tabs. */
    startFade: (from: string, to: string) => {
      const bothTabs = tabIndexOf(from) >= 0 && tabIndexOf(to) >= 0 && from !== to
      setFade(bothTabs ? { from, to } : null)
    },
  }
}
