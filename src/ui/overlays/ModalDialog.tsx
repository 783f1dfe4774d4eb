import { type ReactNode, useRef } from 'react'
import { createPortal } from 'react-dom'
import { useCloseOnBack } from '../../platform/navigation/overlayEvent'
import { classNames } from '../../utils/classNames'
import { stopping, useModalFocus } from './modalFocus'

interface ModalDialogProps {
  open: boolean
  onClose: () => void
  title?: string
  /** Names a dialog that has no title. */
  label?: string
  /** The body, which scrolls when it is long. */
  children: ReactNode
  footer?: ReactNode
  /** Keeps two thirds of the window's height, however short the body is. */
  fixedHeight?: boolean
  footerSeparator?: boolean
}

/** A centred panel with a title, a scrolling body and a footer. */
export function ModalDialog({
  open,
  onClose,
  title,
  label = title,
  children,
  footer,
  fixedHeight = false,
  footerSeparator = true,
}: ModalDialogProps) {
  if (!open) return null
  return (
    <DialogPanel label={label} fixedHeight={fixedHeight} onClose={onClose}>
      {title && <h2 className="dialog-title">{title}</h2>}
      <div className="dialog-body">{children}</div>
      {footer && (
        <div className="dialog-footer" data-separator={footerSeparator ? '' : undefined}>
          {footer}
        </div>
      )}
    </DialogPanel>
  )
}

interface DialogPanelProps {
  /** False while the panel plays its leaving animation. */
  open?: boolean
  label?: string
  className?: string
  fixedHeight?: boolean
  onClose: () => void
  /** In place of `onClose` for the back button. */
  onBack?: () => void
  children: ReactNode
}

/** The dimmed window with a panel in its middle; drawn only while the dialog is open. */
export function DialogPanel({
  open = true,
  label,
  className,
  fixedHeight,
  onClose,
  onBack = onClose,
  children,
}: DialogPanelProps) {
  const panelRef = useRef<HTMLDivElement>(null)
  const onKeyDown = useModalFocus(panelRef, open, onClose)
  useCloseOnBack(open, onBack)
  return createPortal(
    <>
      <div className="scrim scrim-dialog" aria-hidden="true" onClick={stopping(onClose)} />
      <div
        ref={panelRef}
        role="dialog"
        aria-modal="true"
        aria-label={label}
        tabIndex={-1}
        className={classNames('dialog', className)}
        data-fixed-height={fixedHeight ? '' : undefined}
        onClick={stopping()}
        onKeyDown={onKeyDown}
      >
        {children}
      </div>
    </>,
    document.body,
  )
}
