import { type RefObject, type TouchEvent, useRef, type WheelEvent } from 'react'
import { dragProgress, releaseVelocity, settleCollapsed, type TouchSample } from './collapsePhysics'
import { type CoverMotion, createCoverMotion } from './coverMotion'

interface CollapsingHeaderOptions {
  collapsed: boolean
  /** Keeps its identity. */
  setCollapsed: (collapsed: boolean) => void
  rootRef: RefObject<HTMLElement | null>
  /** Its height is that of the collapsed cover. */
  taskBarRef: RefObject<HTMLElement | null>
  tapTargetRef: RefObject<HTMLElement | null>
}

interface Drag {
  startX: number
  startY: number
  /** Where the progress is measured from; absent until the cover follows the finger. */
  originY?: number
  wasScrolled: boolean
  wasCollapsed: boolean
  /** The touch began on the tap target and has stayed in place. */
  isTap: boolean
  travel: number
  samples: TouchSample[]
}

const EXPANDED_HEIGHT = 380
const COLLAPSED_HEIGHT_FALLBACK = 132
const DIRECTION_LOCK_PX = 12
const SCROLL_TOP_EPSILON = 0.5
const VELOCITY_MAX_SAMPLES = 16
const TOUCH_RECENT_MS = 500

/** Lets a finger on the home's scroll container drag the cover open and shut, and the wheel shut. */
export function useCollapsingHeader(options: CollapsingHeaderOptions) {
  const { collapsed, setCollapsed, rootRef, taskBarRef, tapTargetRef } = options
  const motionRef = useRef<CoverMotion>(null)
  const dragRef = useRef<Drag>(null)
  const lastTouchAt = useRef(Number.NEGATIVE_INFINITY)

  function motion(): CoverMotion {
    motionRef.current ??= createCoverMotion(rootRef.current!, setCollapsed)
    return motionRef.current
  }

  function onTouchStart({ touches, target, currentTarget }: TouchEvent<HTMLElement>) {
    if (touches.length !== 1 || rootRef.current?.dataset.cover === 'none') return
    lastTouchAt.current = performance.now()
    dragRef.current = {
      startX: touches[0]!.clientX,
      startY: touches[0]!.clientY,
      wasScrolled: currentTarget.scrollTop > SCROLL_TOP_EPSILON,
      wasCollapsed: collapsed,
      isTap: tapTargetRef.current?.contains(target as Node) ?? false,
      travel: EXPANDED_HEIGHT - (taskBarRef.current?.offsetHeight || COLLAPSED_HEIGHT_FALLBACK),
      samples: [],
    }
    // The end goes to the touched element, also when that was a skeleton which has left the page.
    const touch = new AbortController()
    const end = (event: Event) => {
      touch.abort()
      release(event)
    }
    target.addEventListener('touchend', end, { signal: touch.signal })
    target.addEventListener('touchcancel', end, { signal: touch.signal })
  }

  function onTouchMove({ touches, currentTarget, timeStamp }: TouchEvent<HTMLElement>) {
    const drag = dragRef.current
    if (!drag || touches.length !== 1) return
    const { clientX: x, clientY: y } = touches[0]!
    if (drag.originY === undefined) {
      const [dx, dy] = [x - drag.startX, y - drag.startY]
      if (Math.hypot(dx, dy) >= DIRECTION_LOCK_PX) drag.isTap = false
      if (Math.abs(dy) < Math.max(DIRECTION_LOCK_PX, Math.abs(dx))) return
      const isAtTop = currentTarget.scrollTop <= SCROLL_TOP_EPSILON
      if (drag.wasCollapsed ? dy < 0 || !isAtTop : dy > 0) return
      // A cover caught while it settles goes on from where it is.
      const unsettled = (motion().shown() - Number(drag.wasCollapsed)) * drag.travel
      drag.originY = (drag.wasScrolled ? y : drag.startY) + unsettled
    }
    drag.samples = [...drag.samples, { time: timeStamp, y }].slice(-VELOCITY_MAX_SAMPLES)
    motion().follow(dragProgress(drag.wasCollapsed, y - drag.originY, drag.travel))
  }

  function release({ type }: Event) {
    const drag = dragRef.current
    dragRef.current = null
    lastTouchAt.current = performance.now()
    if (!drag) return
    const { wasCollapsed, samples, startY, travel } = drag
    const last = samples.at(-1)
    if (last) {
      const speed = releaseVelocity(samples)
      const collapses = settleCollapsed(wasCollapsed, last.y - startY, travel, speed)
      motion().settle(collapses, -speed / travel)
    } else if (drag.isTap && type === 'touchend') {
      motion().settle(!wasCollapsed)
    }
  }

  /** The page can't be scrolled under an open cover. */
  function onWheel({ deltaY }: WheelEvent) {
    if (!collapsed && deltaY > 0) motion().settle(true)
  }

  return {
    scrollHandlers: { onTouchStart, onTouchMove, onWheel },
    /** The click that follows a touch on the tap target must not toggle a second time. */
    isTouchRecent: () => performance.now() - lastTouchAt.current < TOUCH_RECENT_MS,
    toggle: (target = !collapsed) => motion().settle(target),
  }
}
