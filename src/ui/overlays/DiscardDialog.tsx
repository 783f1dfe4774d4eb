/*
 * Puts the question about unsaved changes to the user through ConfirmDialog: cancelling runs only
 * `onStay`, while confirming runs `onStay` first and `onDiscard` after it.
 */
import { ConfirmDialog } from './ConfirmDialog'

interface DiscardDialogProps {
  open: boolean
  onStay: () => void
  onDiscard: () => void
}

/** Asks before an editor is left with unsaved changes. */
export function DiscardDialog({ open, onStay, onDiscard }: DiscardDialogProps) {
  return (
    <ConfirmDialog
      open={open}
      title="放弃修改？"
      message="有未保存的修改，退出后不保留。"
      cancelLabel="继续编辑"
      confirmLabel="放弃"
      onCancel={onStay}
      onConfirm={() => {
        onStay()
        onDiscard()
      }}
    />
  )
}
