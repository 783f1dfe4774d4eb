import { useEffect, useRef } from 'react'

/** Handlers to spread on an element. The click that ends a long press is swallowed. */
export function useLongPress(onLongPress: () => void, delayMs: number) {
  const press = useRef({ timer: 0, fired: false }).current
  const cancel = () => clearTimeout(press.timer)
  useEffect(() => () => clearTimeout(press.timer), [press])
  return {
    onTouchStart() {
      cancel()
      press.fired = false
      press.timer = window.setTimeout(() => {
        press.fired = true
        onLongPress()
      }, delayMs)
    },
    onTouchMove: cancel,
    onTouchEnd: cancel,
    onTouchCancel: cancel,
    onClickCapture(event: React.MouseEvent) {
      if (!press.fired) return
      press.fired = false
      event.preventDefault()
      event.stopPropagation()
    },
  }
}
