import { type ReactNode, type TouchEvent, useRef, useState } from 'react'
import { classNames } from '../../utils/classNames'
import { IconButton } from '../controls/Button'
import { ModalFrame } from './ModalFrame'
import { useTabStopWithoutControls } from './modalFocus'
import { useLeaving } from './useLeaving'

/** How long a sheet and its backdrop take to leave. */
const SHEET_CLOSE_MS = 260
const DRAG_CLOSE_PX = 90

interface SheetProps {
  open: boolean
  /** The user wants the sheet gone: the host sets `open` to false. */
  onClose: () => void
  /** Called when the leaving animation has played. */
  onClosed?: () => void
  /** Names the sheet; drawn as its heading unless `header` takes that place. */
  title: string
  /** Stands beside the heading: a count, say. */
  badge?: ReactNode
  subtitle?: string
  /** Puts a close button with this label beside the heading. */
  closeLabel?: string
  header?: ReactNode
  /** The header can be pulled down to close the sheet. */
  dragToClose?: boolean
  className?: string
  /** Over a book: makes the variables of that page theme available to the sheet's styles. */
  readerTheme?: string
  children: ReactNode
}

/** A panel that rises from the bottom edge over a dimmed page. */
export function Sheet({ onClosed, ...props }: SheetProps) {
  const { drawn } = useLeaving(props.open, SHEET_CLOSE_MS, onClosed)
  return drawn ? <SheetPanel {...props} /> : null
}

function SheetPanel({
  open,
  onClose,
  title,
  badge,
  subtitle,
  closeLabel,
  header,
  dragToClose = false,
  className,
  readerTheme,
  children,
}: SheetProps) {
  const bodyRef = useTabStopWithoutControls()
  const drag = useDragDown(onClose)

  // A sheet let go on its way down leaves from there.
  const offset = drag.dragging || !open ? drag.offset : 0
  return (
    <ModalFrame
      open={open}
      label={title}
      backdrop="scrim"
      className={classNames('sheet', className)}
      data-reader-theme={readerTheme}
      data-dragging={drag.dragging ? '' : undefined}
      style={offset > 0 ? { transform: `translateY(${offset}px)` } : undefined}
      onClose={onClose}
    >
      <div className="sheet-head" {...(dragToClose && drag.handlers)}>
        <i className="grabber" />
        {header ?? (
          <>
            <div className="sheet-heading">
              <h2 className="sheet-title">{title}</h2>
              {badge}
              {closeLabel && (
                <IconButton icon="close" size={20} label={closeLabel} onClick={onClose} />
              )}
            </div>
            {subtitle && <p className="sheet-subtitle">{subtitle}</p>}
          </>
        )}
      </div>
      <div ref={bodyRef} className="sheet-body">
        {children}
      </div>
    </ModalFrame>
  )
}

function useDragDown(onClose: () => void) {
  const startY = useRef(0)
  const [drag, setDrag] = useState({ dragging: false, offset: 0 })
  const pulled = ({ changedTouches }: TouchEvent) =>
    Math.max(0, (changedTouches[0]?.clientY ?? 0) - startY.current)
  const handlers = {
    onTouchStart: (event: TouchEvent) => {
      startY.current = event.changedTouches[0]?.clientY ?? 0
      setDrag({ dragging: true, offset: 0 })
    },
    onTouchMove: (event: TouchEvent) => setDrag({ dragging: true, offset: pulled(event) }),
    onTouchEnd: (event: TouchEvent) => {
      const offset = pulled(event)
      setDrag({ dragging: false, offset })
      if (offset > DRAG_CLOSE_PX) onClose()
    },
    onTouchCancel: () => setDrag({ dragging: false, offset: 0 }),
  }
  return { ...drag, handlers }
}
