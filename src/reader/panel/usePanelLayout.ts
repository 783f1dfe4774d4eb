import { type CSSProperties, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { watchSize } from '../../ui/watchSize'
import { measureSafeArea } from '../appearance/useSafeArea'
import { type ScreenRect, selectionHandleHoles } from './handleHoles'
import type { LookupPlace } from './lookupRecords'
import { computePanelPlacement, fitPanel } from './panelPlacement'

interface FrameMetrics {
  rect: ScreenRect
  inner: { width: number; height: number }
  /** How far the status bar reaches into the frame. */
  safeTop: number
}

/** The body's bottom padding and the panel's two borders. */
const HEIGHT_AROUND_CONTENT = 14 + 2

/** Where the open panel stands and how tall it is. The refs go on its head and on its body's content. */
export function usePanelLayout({ frame: iframe, sentenceRect, pos, rule }: LookupPlace) {
  const [frame, setFrame] = useState<FrameMetrics | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the frame may have moved since the last selection
  useLayoutEffect(() => {
    const measure = () => setFrame(iframe ? measureFrame(iframe) : null)
    measure()
    window.addEventListener('resize', measure)
    return () => window.removeEventListener('resize', measure)
  }, [iframe, sentenceRect, pos])

  const placement =
    frame &&
    computePanelPlacement({
      sentenceRect,
      pos,
      viewportW: frame.inner.width,
      viewportH: frame.inner.height,
      safeTop: frame.safeTop,
      placement: rule,
    })
  const isPlaced = placement !== null

  const headRef = useRef<HTMLDivElement>(null)
  const contentRef = useRef<HTMLDivElement>(null)
  const [contentHeight, setContentHeight] = useState(0)
  useLayoutEffect(() => {
    if (!isPlaced) return
    const parts = [headRef.current!, contentRef.current!]
    const measure = () =>
      setContentHeight(parts.reduce((sum, part) => sum + part.offsetHeight, HEIGHT_AROUND_CONTENT))
    return watchSize(measure, ...parts)
  }, [isPlaced])

  // A frame after the first placement, so that the panel fades in where it stands instead of flying there.
  const [entered, setEntered] = useState(false)
  useEffect(() => {
    if (!isPlaced) return
    const request = requestAnimationFrame(() => setEntered(true))
    return () => cancelAnimationFrame(request)
  }, [isPlaced])

  let box: CSSProperties | undefined
  if (frame && placement) {
    const { safeTop, inner, rect } = frame
    const { top, height } = fitPanel(placement, contentHeight, { safeTop, viewportH: inner.height })
    const { left, width } = placement
    box = { left: rect.left + left, top: rect.top + top, width, height }
  }
  const holes = selectionHandleHoles(frame?.rect, pos, frame?.inner)
  return { box, holes, entered: entered && isPlaced, headRef, contentRef }
}

function measureFrame(element: HTMLIFrameElement): FrameMetrics {
  const rect = element.getBoundingClientRect()
  const { innerWidth = rect.width, innerHeight = rect.height } = element.contentWindow ?? {}
  const safeTop = Math.max(measureSafeArea().top - rect.top, 0)
  return { rect, inner: { width: innerWidth, height: innerHeight }, safeTop }
}
