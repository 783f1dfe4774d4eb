import { type ReactNode, type TouchEvent, useRef, useState } from 'react'
import { useEscapeKey } from '../../ui/overlays/useEscapeKey'
import { useLeaving } from '../../ui/overlays/useLeaving'
import { useFocusInPanel } from '../screen/readerFocus'
import { useFormMotion, useHeightMotion } from './boxMotion'
import './readerSheet.css'

interface ReaderSheetProps {
  open: boolean
  /** The user wants the sheet gone: the host sets `open` to false. */
  onClose: () => void
  /** Names the sheet for assistive technology. */
  label: string
  /** A drawer stands on the bottom bar; a card floats above the classic keys. */
  variant: 'drawer' | 'card'
  /** As high as its content, all the room between the bars, or the whole screen. */
  size: 'content' | 'tall' | 'screen'
  /** Stays fixed above the scroll area. */
  header?: ReactNode
  /** A change replaces the content with a short transition. */
  contentKey: string
  children: ReactNode
}

const SHEET_EXIT_MS = 260
const SHEET_CONTENT_SWITCH_MS = 200
const SHEET_FORM_CHANGE_MS = 260
const SHEET_DRAG_MIN_PX = 50
const SHEET_DRAG_FRACTION = 0.2
const SHEET_FLING_PX_PER_S = 300

/** The panel that rises over the page. Unlike the app's sheets it dims nothing and leaves the bars usable. */
export function ReaderSheet(props: ReaderSheetProps) {
  const { drawn } = useLeaving(props.open, SHEET_EXIT_MS)
  return drawn ? <SheetPanel {...props} /> : null
}

/** The scroll area of the sheet that an element stands in. */
export function sheetScrollerOf(element: Element | null): HTMLElement | null {
  return element?.closest<HTMLElement>('[data-drawer-scroller]') ?? null
}

function SheetPanel({ open, onClose, variant, contentKey, ...props }: ReaderSheetProps) {
  const panelRef = useRef<HTMLElement>(null)
  const scrollerRef = useRef<HTMLDivElement>(null)
  const [firstKey, setFirstKey] = useState<string | null>(contentKey)
  if (firstKey !== null && firstKey !== contentKey) setFirstKey(null)
  const drag = useDragDown(onClose)
  useHeightMotion(panelRef, contentKey, SHEET_CONTENT_SWITCH_MS)
  useFormMotion(panelRef, variant, SHEET_FORM_CHANGE_MS)

  useFocusInPanel(scrollerRef, open, contentKey)
  useEscapeKey(open, onClose)

  return (
    <div className="reader-sheet-layer" data-variant={variant} data-size={props.size} inert={!open}>
      <div className="reader-sheet-backdrop" aria-hidden="true" onClick={onClose} />
      <section
        ref={panelRef}
        role="dialog"
        aria-label={props.label}
        className="reader-sheet"
        style={drag.offset ? { transform: `translateY(${drag.offset}px)`, transition: 'none' } : {}}
        {...(variant === 'drawer' && drag.handlers)}
      >
        <div className="reader-sheet-handle" />
        {props.header}
        <div
          key={contentKey}
          ref={scrollerRef}
          tabIndex={-1}
          className="reader-sheet-scroller"
          data-drawer-scroller=""
          data-switched={firstKey === null ? '' : undefined}
        >
          {props.children}
        </div>
      </section>
    </div>
  )
}

function useDragDown(onClose: () => void) {
  const start = useRef<{ y: number; time: number }>(null)
  const [offset, setOffset] = useState(0)
  const pulled = ({ changedTouches }: TouchEvent) =>
    start.current ? Math.max(0, (changedTouches[0]?.clientY ?? 0) - start.current.y) : 0
  const release = () => {
    start.current = null
    setOffset(0)
  }
  const handlers = {
    onTouchStart({ target, changedTouches, timeStamp }: TouchEvent) {
      // A scrolled list and a slider keep the finger for themselves.
      const touched = target as Element
      if (sheetScrollerOf(touched)?.scrollTop || touched.closest('[role="slider"]')) return
      start.current = { y: changedTouches[0]?.clientY ?? 0, time: timeStamp }
    },
    onTouchMove: (event: TouchEvent) => setOffset(pulled(event)),
    onTouchEnd(event: TouchEvent<HTMLElement>) {
      if (!start.current) return
      const distance = pulled(event)
      const seconds = Math.max(1, event.timeStamp - start.current.time) / 1000
      const height = event.currentTarget.offsetHeight
      const isFar = distance > Math.max(SHEET_DRAG_MIN_PX, height * SHEET_DRAG_FRACTION)
      if (isFar || distance / seconds > SHEET_FLING_PX_PER_S) onClose()
      release()
    },
    onTouchCancel: release,
  }
  return { offset, handlers }
}
