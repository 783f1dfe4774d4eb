import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import type { ReaderStyle } from '../../../engine/src/protocol'
import { Spinner } from '../../ui/controls/Progress'
import type { ReaderBridge } from './bridge'
import type { OpenBook } from './openBook'
import type { ReaderBridgeCallbacks } from './pageEvents'
import { type OpeningPlace, openReaderFrame } from './readerFrame'
import './readerEngine.css'

interface ReaderEngineProps {
  book: OpenBook
  /** Read once for each frame. */
  place: OpeningPlace
  style: ReaderStyle
  bridge: ReaderBridge
  /** Each of them hears every event of the page. */
  listeners: ReaderBridgeCallbacks[]
  /** Called with every frame that the bridge has been connected to; its page has no marks yet. */
  onFrame: (frame: HTMLIFrameElement) => void
  /** Until then the book is hidden, and cannot take the focus. */
  isRevealed: boolean
  onReveal: () => void
}

/** The frame with the book in it, behind a veil until the book stands at its place. */
export function ReaderEngine({
  book,
  place,
  style,
  bridge,
  listeners,
  onFrame,
  isRevealed,
  onReveal,
}: ReaderEngineProps) {
  const container = useRef<HTMLDivElement>(null)
  const [rebuilds, setRebuilds] = useState(0)
  const styleText = JSON.stringify(style)
  const styleOnPage = useRef('')
  const currentListeners = useEffectEvent(() => listeners)

  const open = useEffectEvent(() => {
    const frame = openReaderFrame({
      container: container.current!,
      book,
      place,
      style,
      bridge,
      listeners: () => currentListeners(),
      onReveal,
      onLost: () => setRebuilds((count) => count + 1),
    })
    styleOnPage.current = styleText
    if (frame.isReused) bridge.changeStyle(style)
    onFrame(frame.element)
    return frame.close
  })
  // A layout effect ends while the frame is still in the document, from where it can be parked alive.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a rebuild opens a new frame
  useLayoutEffect(() => open(), [rebuilds])

  useEffect(() => {
    if (styleOnPage.current === styleText) return
    styleOnPage.current = styleText
    bridge.changeStyle(JSON.parse(styleText))
  }, [styleText, bridge])

  return (
    <div className="reader-engine">
      <div ref={container} className="reader-engine-frame" />
      <div
        className="reader-veil"
        data-lowered={isRevealed ? '' : undefined}
        aria-hidden={isRevealed}
      >
        <Spinner />
      </div>
    </div>
  )
}
