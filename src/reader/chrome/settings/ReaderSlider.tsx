/*
 * Implements a slider that is controlled by its parent: pointer and keyboard both compute a next
 * value, and `change` clamps it and passes it to `onChange`. Nothing is stored here, so the thumb
 * moves only when the parent hands back a new `value`.
 */
import { type CSSProperties, type KeyboardEvent, type PointerEvent, useRef } from 'react'
import { clamp } from '../../../utils/clamp'
import './readerSlider.css'

interface ReaderSliderProps {
  ariaLabel: string
  value: number
  onChange: (value: number) => void
  min?: number
  max?: number
  step?: number
}

export function ReaderSlider({ min = 0, max = 100, step = 1, value, ...props }: ReaderSliderProps) {
  const trackRef = useRef<HTMLDivElement>(null)
  const change = (next: number) => props.onChange(clamp(next, min, max))

  function followPointer({ currentTarget, pointerId, clientX }: PointerEvent): void {
    // Moves without a pressed pointer are ignored, because capture is taken on pointerdown and the
    // browser releases it on lifting.
    if (!trackRef.current || !currentTarget.hasPointerCapture(pointerId)) return
    const { left, width } = trackRef.current.getBoundingClientRect()
    // On a track 200 wide at left 20, clientX 95 gives 37.5 with the default range, which rounds
    // to 38. Outside the track the result leaves the range and is clamped.
    change(Math.round((min + ((clientX - left) / width) * (max - min)) / step) * step)
  }

  function followKey(event: KeyboardEvent): void {
    const next = {
      ArrowLeft: value - step,
      ArrowDown: value - step,
      ArrowRight: value + step,
      ArrowUp: value + step,
      Home: min,
      End: max,
    }[event.key]
    // Other keys, Tab among them, keep their usual effect. Handled keys must not scroll the sheet
    // as well.
    if (next === undefined) return
    event.preventDefault()
    change(next)
  }

  return (
    <div
      role="slider"
      tabIndex={0}
      aria-label={props.ariaLabel}
      aria-valuemin={min}
      aria-valuemax={max}
      aria-valuenow={value}
      className="reader-slider"
      style={{ '--value': `${((value - min) / (max - min)) * 100}%` } as CSSProperties}
      onPointerDown={(event) => {
        // Capture has to come first, since `followPointer` does nothing without it. It also keeps
        // the drag going once the pointer leaves the slider.
        event.currentTarget.setPointerCapture(event.pointerId)
        followPointer(event)
      }}
      onPointerMove={followPointer}
      onKeyDown={followKey}
    >
      <div ref={trackRef} className="reader-slider-inner">
        <div className="reader-slider-track" />
        <div className="reader-slider-fill" />
        <div className="reader-slider-thumb" />
      </div>
    </div>
  )
}
