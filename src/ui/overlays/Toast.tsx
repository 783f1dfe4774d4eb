import { type CSSProperties, useEffect, useEffectEvent, useState } from 'react'
import { createPortal } from 'react-dom'

/** How far below the top safe area the bubble stands, in pixels, where it hangs from the top. */
const TOAST_ANCHOR_OFFSETS = {
  overlay: 64,
  'below-header': 56,
  'below-controls': 172,
  center: undefined,
  bottom: undefined,
} as const

const LEAVE_MS = 300

export interface ToastProps {
  /** The text to show; null asks the toast to go. The owner clears it in `onDismiss`. */
  message: string | null
  /** Called when the toast has gone; after an action it is called twice. */
  onDismiss: () => void
  action?: { label: string; onClick: () => void } | null
  /** Null keeps the toast until it is tapped. */
  durationMs?: number | null
  anchor?: keyof typeof TOAST_ANCHOR_OFFSETS
  tone?: 'default' | 'ok' | 'error' | 'primary'
}

/** A short message in a bubble, optionally with one action. */
export function Toast({
  message,
  onDismiss,
  action = null,
  durationMs = 1600,
  anchor = 'overlay',
  tone = 'default',
}: ToastProps) {
  const [shown, setShown] = useState({ asked: message, text: message, leaving: false })
  if (message !== shown.asked) {
    setShown(
      message === null
        ? { ...shown, asked: null, leaving: shown.text !== null }
        : { asked: message, text: message, leaving: false },
    )
  }
  const { text, leaving } = shown

  useEffect(() => {
    if (text === null || leaving || durationMs === null) return
    const timer = setTimeout(
      () => setShown((current) => ({ ...current, leaving: true })),
      durationMs,
    )
    return () => clearTimeout(timer)
  }, [text, leaving, durationMs])

  const dismiss = useEffectEvent(() => onDismiss())
  useEffect(() => {
    if (!leaving) return
    const timer = setTimeout(() => {
      setShown((current) => ({ ...current, text: null, leaving: false }))
      dismiss()
    }, LEAVE_MS)
    return () => clearTimeout(timer)
  }, [leaving])

  if (text === null) return null
  const offset = TOAST_ANCHOR_OFFSETS[anchor]
  const style =
    offset === undefined ? undefined : ({ '--toast-top': `${offset}px` } as CSSProperties)
  const bubble = {
    className: 'toast',
    'data-tone': tone,
    'data-leaving': leaving ? '' : undefined,
  }
  return createPortal(
    <div
      className="toast-layer"
      role={tone === 'error' ? 'alert' : 'status'}
      data-anchor={anchor}
      style={style}
    >
      {durationMs === null ? (
        <button type="button" {...bubble} onClick={() => setShown({ ...shown, leaving: true })}>
          {text}
        </button>
      ) : (
        <div {...bubble}>
          {text}
          {action && (
            <button
              type="button"
              onClick={() => {
                action.onClick()
                onDismiss()
              }}
            >
              {action.label}
            </button>
          )}
        </div>
      )}
    </div>,
    document.body,
  )
}
