import { type ComponentProps, type SyntheticEvent, useRef } from 'react'
import { createPortal } from 'react-dom'
import { useCloseOnBack } from '../../platform/navigation/overlayEvent'
import { useModalFocus } from './modalFocus'

interface ModalFrameProps extends ComponentProps<'div'> {
  /** False while the panel plays its leaving animation. */
  open?: boolean
  /** Names the panel. */
  label?: string
  /** The class of the layer under the panel. */
  backdrop: string
  onClose: () => void
  /** In place of `onClose` for the back button. */
  onBack?: () => void
}

/** A panel above the page that holds the focus; a tap beside it, Escape and the back button close it. */
export function ModalFrame({
  open = true,
  role = 'dialog',
  label,
  backdrop,
  onClose,
  onBack = onClose,
  onKeyDown,
  ...panel
}: ModalFrameProps) {
  const panelRef = useRef<HTMLDivElement>(null)
  const modal = useModalFocus(panelRef, open, onClose)
  useCloseOnBack(open, onBack)
  const leaving = open ? undefined : ''
  return createPortal(
    <>
      <div
        className={backdrop}
        data-leaving={leaving}
        aria-hidden="true"
        onClick={stopping(onClose)}
      />
      {/* biome-ignore lint/a11y: the role is "dialog" or "menu" */}
      <div
        ref={panelRef}
        role={role}
        aria-modal={role === 'dialog' || undefined}
        aria-label={label}
        tabIndex={-1}
        data-leaving={leaving}
        onClick={stopping()}
        onFocus={modal.onFocus}
        onKeyDown={(event) => {
          onKeyDown?.(event)
          modal.onKeyDown(event)
        }}
        {...panel}
      />
    </>,
    document.body,
  )
}

/** Events of an overlay drawn into the body still climb to its React parent, which did not mean them. */
function stopping(action?: () => void): (event: SyntheticEvent) => void {
  return (event) => {
    event.stopPropagation()
    action?.()
  }
}
