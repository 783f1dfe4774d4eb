import type { ReactNode } from 'react'
import { BareButton } from '../controls/Button'
import { DialogPanel } from './ModalDialog'

interface ConfirmDialogProps {
  open: boolean
  title: string
  titleClassName?: string
  titleColor?: string
  message?: ReactNode
  /** Drawn below the message. */
  children?: ReactNode
  confirmDisabled?: boolean
  confirmLabel?: string
  cancelLabel?: string
  confirmColor?: string
  cancelColor?: string
  /** Only the confirm button, over the full width. */
  singleButton?: boolean
  onConfirm: () => void
  /** Also called by a tap beside the panel, Escape and the back button. */
  onCancel: () => void
  /** For a question that the back button must not answer. */
  onBack?: () => void
}

/** For a question whose "yes" deletes nothing. */
export const HARMLESS = { confirmColor: 'var(--primary)', cancelColor: 'var(--text-sec)' }

export function ConfirmDialog({
  open,
  title,
  titleClassName = 't-lead',
  titleColor = 'var(--text)',
  message,
  children,
  confirmDisabled = false,
  confirmLabel = '确认',
  cancelLabel = '取消',
  confirmColor = 'var(--rose)',
  cancelColor = 'var(--primary)',
  singleButton = false,
  onConfirm,
  onCancel,
  onBack,
}: ConfirmDialogProps) {
  if (!open) return null
  return (
    <DialogPanel label={title} onClose={onCancel} onBack={onBack}>
      <div className="dialog-head">
        <h2 className={titleClassName} style={{ color: titleColor }}>
          {title}
        </h2>
        {message && <p>{message}</p>}
        {children}
      </div>
      <div className="dialog-foot">
        {!singleButton && (
          <button type="button" style={{ color: cancelColor }} onClick={onCancel}>
            {cancelLabel}
          </button>
        )}
        <BareButton style={{ color: confirmColor }} disabled={confirmDisabled} onClick={onConfirm}>
          {confirmLabel}
        </BareButton>
      </div>
    </DialogPanel>
  )
}
