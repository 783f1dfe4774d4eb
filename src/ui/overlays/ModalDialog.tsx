import type { ComponentProps, ReactNode } from 'react'
import { classNames } from '../../utils/classNames'
import { ModalFrame } from './ModalFrame'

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

interface DialogPanelProps extends Omit<ComponentProps<typeof ModalFrame>, 'backdrop'> {
  fixedHeight?: boolean
}

/** The dimmed window with a panel in its middle; drawn only while the dialog is open. */
export function DialogPanel({ className, fixedHeight, ...frame }: DialogPanelProps) {
  return (
    <ModalFrame
      backdrop="scrim scrim-dialog"
      className={classNames('dialog', className)}
      data-fixed-height={fixedHeight ? '' : undefined}
      {...frame}
    />
  )
}
