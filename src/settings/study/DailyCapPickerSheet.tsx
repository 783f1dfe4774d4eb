/*
 * Picks a cap from a scrolling list in which the scroll position determines the number. Each
 * scroll event restarts a timer, and once the wheel rests, `settle` turns the position into a cap
 * and reports it. Closing settles first and then closes the sheet; when that is done, `onClose`
 * gives the parent the final cap.
 */
import { useEffect, useId, useLayoutEffect, useRef, useState } from 'react'
import { Button } from '../../ui/controls/Button'
import { Sheet } from '../../ui/overlays/Sheet'
import { clampDailyCap, DAILY_CAP_MAX, DAILY_CAP_MIN } from './dailyCap'
import './dailyCap.css'

interface DailyCapPickerSheetProps {
  value: number
  /** Called whenever the wheel comes to rest on another number. */
  onChange: (value: number) => void
  /**
   * `changed` compares with the cap at opening, so a wheel turned away and back gives false.
   */
  onClose: (value: number, changed: boolean) => void
}

/**
 * Must equal the height of a rendered row, since positions are turned into caps and back with it.
 */
const CAP_WHEEL_ROW_PX = 36
const SETTLE_MS = 140
const CAPS = Array.from({ length: DAILY_CAP_MAX - DAILY_CAP_MIN + 1 }, (_, i) => DAILY_CAP_MIN + i)

/** A wheel of all caps; open for as long as it is mounted. */
export function DailyCapPickerSheet({ value, onChange, onClose }: DailyCapPickerSheetProps) {
  // Kept from the first render, because the parent passes a new `value` after each `onChange`.
  const [initial] = useState(value)
  const [selected, setSelected] = useState(value)
  const [open, setOpen] = useState(true)
  const wheelRef = useRef<HTMLDivElement>(null)
  const settleTimer = useRef(0)
  const id = useId()

  useLayoutEffect(() => {
    // Set before the first paint, so the wheel does not visibly jump. A cap of 20 gives (20 - 1) *
    // 36 = 684 px.
    wheelRef.current!.scrollTop = (initial - DAILY_CAP_MIN) * CAP_WHEEL_ROW_PX
  }, [initial])
  useEffect(() => () => clearTimeout(settleTimer.current), [])

  const settle = () => {
    clearTimeout(settleTimer.current)
    // Between two rows the nearer one wins: 700 px gives 1 + 19.44 = 20.44, hence 20.
    const cap = clampDailyCap(DAILY_CAP_MIN + wheelRef.current!.scrollTop / CAP_WHEEL_ROW_PX)
    if (cap === selected) return
    setSelected(cap)
    onChange(cap)
  }
  const close = () => {
    if (!open) return
    // A close within SETTLE_MS of the last scroll would otherwise lose the number the wheel stands
    // on.
    settle()
    setOpen(false)
  }

  return (
    <Sheet
      open={open}
      title="每日上限"
      onClose={close}
      onClosed={() => onClose(selected, selected !== initial)}
    >
      <p className="t-sub muted cap-wheel-hint">
        上下滑动选择，{DAILY_CAP_MIN}–{DAILY_CAP_MAX} 张
      </p>
      <div className="cap-wheel">
        <div
          ref={wheelRef}
          role="listbox"
          aria-label="每日新卡上限"
          aria-activedescendant={`${id}-${selected}`}
          tabIndex={0}
          onScroll={() => {
            clearTimeout(settleTimer.current)
            // Once the sheet is closing, scrolling no longer starts a timer.
            if (open) settleTimer.current = window.setTimeout(settle, SETTLE_MS)
          }}
        >
          {CAPS.map((cap) => (
            // biome-ignore lint/a11y/useFocusableInteractive: the list keeps the focus and scrolls by keys
            <div key={cap} id={`${id}-${cap}`} role="option" aria-selected={cap === selected}>
              {cap}
            </div>
          ))}
        </div>
      </div>
      <Button block onClick={close}>
        完成
      </Button>
    </Sheet>
  )
}
