import { type CSSProperties, type KeyboardEvent, type PointerEvent, useRef } from 'react'
import { clamp } from '../../../utils/clamp'
import './readerSlider.css'

interface ReaderSliderProps {
  ariaLabel: string
  /** From 0 to 100. */
  value: number
  onChange: (value: number) => void
}

export function ReaderSlider({ ariaLabel, value, onChange }: ReaderSliderProps) {
  const trackRef = useRef<HTMLDivElement>(null)
  const change = (next: number) => onChange(clamp(next, 0, 100))

  function followPointer({ currentTarget, pointerId, clientX }: PointerEvent): void {
    if (!trackRef.current || !currentTarget.hasPointerCapture(pointerId)) return
    const { left, width } = trackRef.current.getBoundingClientRect()
    change(Math.round(((clientX - left) / width) * 100))
  }

  function followKey(event: KeyboardEvent): void {
    const next = {
      ArrowLeft: value - 1,
      ArrowDown: value - 1,
      ArrowRight: value + 1,
      ArrowUp: value + 1,
      Home: 0,
      End: 100,
    }[event.key]
    if (next === undefined) return
    event.preventDefault()
    change(next)
  }

  return (
    <div
      role="slider"
      tabIndex={0}
      aria-label={ariaLabel}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={value}
      className="reader-slider"
      style={{ '--value': `${value}%` } as CSSProperties}
      onPointerDown={(event) => {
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
