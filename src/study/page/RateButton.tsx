/*
 * Draws one rating key and turns a tap or a longer press into a call of `onRate`. Pointer-down
 * notes where the finger landed and starts a timer; the click that follows ends the hold and
 * passes the answer on. A solid key answers touch with ripples and delays a tap's answer slightly,
 * while a light key passes it on at once. While `pressed` is set the key is disabled and any hold
 * is dropped.
 */
import {
  type CSSProperties,
  type MouseEvent,
  type PointerEvent,
  useEffect,
  useRef,
  useState,
} from 'react'
import { formatInterval } from '../../db/study/scheduler'
import { classNames } from '../../utils/classNames'
import './rateButton.css'

const HOLD_MS = 220
const HOLD_FADE_MS = 280
const TAP_RIPPLE_MS = 500
/** Lets the ripple of a tap begin before the card goes. */
const TAP_DELAY_MS = 50

interface RateButtonProps {
  label: string
  /** Seconds until the card would come back. */
  interval?: number
  fill: string
  /** This rating is being given. */
  pressed: boolean
  /** The answer that Enter gives. */
  usual?: boolean
  onRate: () => void
  /** "light" is the study tray's: a quiet key with a coloured bar. */
  variant?: 'solid' | 'light'
  barColor?: string
}

interface Point {
  x: number
  y: number
}

export function RateButton({
  label,
  interval,
  fill,
  pressed,
  usual = false,
  onRate,
  variant = 'solid',
  barColor = fill,
}: RateButtonProps) {
  const isSolid = variant === 'solid'
  const point = useRef<Point>({ x: 0, y: 0 })
  const { hold, wasHeld, startHold, endHold } = useHold(pressed)
  const [taps, setTaps] = useState<(Point & { id: number })[]>([])

  function onPointerDown({ currentTarget, clientX, clientY }: PointerEvent) {
    if (pressed) return
    // Ripples are placed from the key's own corner, so the page position is converted: a touch at
    // 130 on a key whose left edge is at 100 gives x = 30.
    const box = currentTarget.getBoundingClientRect()
    point.current = { x: clientX - box.left, y: clientY - box.top }
    startHold()
  }

  function onClick(event: MouseEvent) {
    event.stopPropagation()
    endHold()
    // After a hold the ripple has already been seen, so the answer goes out without the delay.
    // `wasHeld` stands first because it also clears the mark, whatever the variant.
    if (wasHeld() || !isSolid) return onRate()
    const ripple = { ...point.current, id: performance.now() }
    setTaps((shown) => [...shown, ripple])
    // Removes this ripple by identity, so that quick taps in a row each keep their own for the
    // full time.
    setTimeout(() => setTaps((shown) => shown.filter((tap) => tap !== ripple)), TAP_RIPPLE_MS)
    setTimeout(onRate, TAP_DELAY_MS)
  }

  return (
    <button
      type="button"
      className={classNames('rate', `rate-${variant}`, interval === undefined && 'rate-bare')}
      style={{ '--tone': isSolid ? fill : barColor } as CSSProperties}
      disabled={pressed}
      data-usual={usual ? '' : undefined}
      data-tint={pressed ? 1 : hold ? 2 : 0}
      onPointerDown={onPointerDown}
      onPointerUp={endHold}
      onPointerLeave={endHold}
      onPointerCancel={endHold}
      onClick={onClick}
    >
      {label}
      {interval !== undefined && <small>{formatInterval(interval)}</small>}
      {isSolid && hold && (
        <i className="rate-ripple" data-hold={hold} style={placeOf(point.current)} />
      )}
      {taps.map((tap) => (
        <i key={tap.id} className="rate-ripple" style={placeOf(tap)} />
      ))}
    </button>
  )
}

/** A finger that stays longer than a tap: its ripple grows until it leaves. */
function useHold(pressed: boolean) {
  // Runs from null to "held" after 220 ms, to "released" when the finger leaves, and back to null
  // 280 ms later.
  const [hold, setHold] = useState<'held' | 'released' | null>(null)
  // Kept apart from `hold`, which has already moved on to "released" when the click asks whether
  // there was a hold.
  const held = useRef(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  if (pressed && hold) setHold(null)
  useEffect(() => {
    // Stops a hold that is still being timed from starting after the rating has been given.
    if (pressed) clearTimeout(timer.current)
  }, [pressed])
  useEffect(() => () => clearTimeout(timer.current), [])

  return {
    hold,
    /** Returns true once for each hold. */
    wasHeld() {
      const answer = held.current
      held.current = false
      return answer
    },
    startHold() {
      held.current = false
      clearTimeout(timer.current)
      timer.current = setTimeout(() => {
        held.current = true
        setHold('held')
      }, HOLD_MS)
    },
    endHold() {
      // One press ends twice, at pointer-up and again at the click. The second call must leave the
      // fade timer alone, or `hold` would stay at "released".
      if (hold === 'released') return
      clearTimeout(timer.current)
      // A tap shorter than `HOLD_MS` ends here: its timer is cleared and no hold was ever shown.
      if (hold !== 'held') return
      setHold('released')
      timer.current = setTimeout(() => setHold(null), HOLD_FADE_MS)
    },
  }
}

function placeOf({ x, y }: Point): CSSProperties {
  return { left: x, top: y }
}
