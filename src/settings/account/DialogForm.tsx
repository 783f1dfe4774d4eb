import type { ReactNode } from 'react'

interface DialogFormProps {
  /** While the dialog's confirm button is disabled, so is the enter key. */
  disabled: boolean
  onSubmit: () => void
  children: ReactNode
}

/** The fields of an account dialog; the enter key in one of them confirms it. */
export function DialogForm({ disabled, onSubmit, children }: DialogFormProps) {
  return (
    <form
      noValidate
      onSubmit={(event) => {
        event.preventDefault()
        onSubmit()
      }}
    >
      <div className="account-form account-dialog">{children}</div>
      {/* Browsers submit a form of several fields only through a submit button. */}
      <button type="submit" hidden disabled={disabled} />
    </form>
  )
}
