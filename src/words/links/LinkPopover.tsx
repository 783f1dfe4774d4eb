/*
 * Renders a modal dialog into the document body, so that no ancestor's overflow clips it, and
 * wires the backdrop, the focus hook and the back handler to one onClose.
 */
import { type ComponentProps, useRef } from 'react'
import { createPortal } from 'react-dom'
import { useCloseOnBack } from '../../platform/navigation/overlayEvent'
import { stopping, useModalFocus } from '../../ui/overlays/modalFocus'

interface LinkPopoverProps extends ComponentProps<'div'> {
  label: string
  onClose: () => void
}

/** A floating panel at a place its owner gives, over a clear layer that closes it. */
export function LinkPopover({ label, onClose, ...panel }: LinkPopoverProps) {
  const panelRef = useRef<HTMLDivElement>(null)
  const onKeyDown = useModalFocus(panelRef, true, onClose)
  useCloseOnBack(true, onClose)
  // The owner's props are spread last, so a className or style lands on the panel, but an
  // onKeyDown passed in would replace the focus hook's handler.
  return createPortal(
    <>
      <div className="link-popover-backdrop" aria-hidden="true" onClick={stopping(onClose)} />
      <div
        ref={panelRef}
        role="dialog"
        aria-modal="true"
        aria-label={label}
        tabIndex={-1}
        onKeyDown={onKeyDown}
        {...panel}
      />
    </>,
    document.body,
  )
}
