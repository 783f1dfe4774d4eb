import { useLayoutEffect, useRef } from 'react'
import { clamp } from '../../utils/clamp'

const DETAIL_HEADER_COLLAPSE_START_PX = 120
const DETAIL_HEADER_COLLAPSE_END_PX = 180

/** Keeps `--bd-collapse-p` of the stage at how far the book's header has scrolled away, 0 to 1. */
export function useHeaderCollapse(ready: boolean) {
  const stageRef = useRef<HTMLDivElement>(null)
  const scrollRef = useRef<HTMLElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: new content may move the scroll position
  useLayoutEffect(() => {
    const scroller = scrollRef.current
    if (!scroller) return
    const update = () => {
      const passed = scroller.scrollTop - DETAIL_HEADER_COLLAPSE_START_PX
      const share = passed / (DETAIL_HEADER_COLLAPSE_END_PX - DETAIL_HEADER_COLLAPSE_START_PX)
      stageRef.current?.style.setProperty('--bd-collapse-p', `${clamp(share, 0, 1)}`)
    }
    update()
    scroller.addEventListener('scroll', update, { passive: true })
    return () => scroller.removeEventListener('scroll', update)
  }, [ready])
  return { stageRef, scrollRef }
}
