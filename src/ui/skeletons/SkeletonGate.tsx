import {
  type CSSProperties,
  type ReactNode,
  useEffectEvent,
  useLayoutEffect,
  useState,
} from 'react'
import { useDelayedSkeleton } from '../delayedIndicator'

interface SkeletonGateProps {
  /** The content has what it needs to draw itself. */
  ready: boolean
  skeleton: ReactNode
  children?: ReactNode
  className?: string
  style?: CSSProperties
  /** A full-screen page below a tab: its skeleton comes sooner and may go at once. */
  route?: boolean
  /** Keeps the content hidden until it has been ready once. */
  silent?: boolean
  minVisibleMs?: number
  onSkeletonChange?: (shown: boolean) => void
}

/**
 * Shows a skeleton in place of content that loads noticeably long. The content stays mounted
 * underneath, so it keeps its state and goes on loading.
 */
export function SkeletonGate({
  ready,
  skeleton,
  children,
  className,
  style,
  route = false,
  silent = false,
  minVisibleMs = 320,
  onSkeletonChange,
}: SkeletonGateProps) {
  const [hasFocusedField, setFocusedField] = useState(false)
  const isDue = useDelayedSkeleton(
    ready,
    route ? { delayMs: 80, minVisibleMs: 0 } : { delayMs: 180, minVisibleMs },
  )
  const shown = isDue && !hasFocusedField
  const [everReady, setEverReady] = useState(ready)
  if (ready && !everReady) setEverReady(true)
  const hidden = shown || (silent && !everReady)

  const report = useEffectEvent((now: boolean) => {
    onSkeletonChange?.(now)
  })
  useLayoutEffect(() => report(shown), [shown])

  return (
    <div className={className} style={style} data-page-skeleton={shown ? '' : undefined}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only notes which field is used */}
      <div
        style={{ display: hidden ? 'none' : 'contents' }}
        // Hiding a field would take the focus from it, and lose the rest of what is being typed.
        onFocus={({ target }) => {
          if (target.matches('input, textarea')) setFocusedField(true)
        }}
      >
        {children}
      </div>
      {shown && skeleton}
    </div>
  )
}
