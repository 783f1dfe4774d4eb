import { memo, type ReactNode, Suspense, useCallback } from 'react'
import { AwaitedPageBar } from './AwaitedPageBar'

interface TabPageLayerProps {
  path: string
  visible: boolean
  ariaHidden: boolean
  /** Only while two layers fade into each other. */
  zIndex?: number
  registerEl: (path: string, element: HTMLElement | null) => void
  children: ReactNode
}

/** A full-size layer that keeps a tab page alive; a change of route leaves the hidden ones alone. */
export const TabPageLayer = memo(function TabPageLayer({
  path,
  visible,
  ariaHidden,
  zIndex,
  registerEl,
  children,
}: TabPageLayerProps) {
  const ref = useCallback(
    (element: HTMLElement | null) => registerEl(path, element),
    [path, registerEl],
  )
  return (
    <div
      ref={ref}
      className="tab-page-layer"
      data-tab-page={path}
      inert={!visible}
      aria-hidden={ariaHidden}
      style={{ opacity: visible ? 1 : 0, pointerEvents: visible ? 'auto' : 'none', zIndex }}
    >
      {/* The layer is there before its page's code: the warm-up looks for it only once. */}
      <Suspense fallback={<AwaitedPageBar />}>{children}</Suspense>
    </div>
  )
})
