/*
 * Provides the inputs, the consent tick and the error line that the account pages and dialogs are
 * built from. The special inputs wrap one labelled input, giving it defaults and, for codes and
 * passwords, a button beside it. Nothing here keeps what was typed or ticked: values come in as
 * props and changes go out through callbacks.
 */
import { type ComponentProps, type ReactNode, useId } from 'react'
import { Button, IconButton } from '../../ui/controls/Button'
import { Icon } from '../../ui/icons/Icon'
import type { CodeSender } from './useAccountForm'
import './account.css'

interface FieldProps extends ComponentProps<'input'> {
  label: string
  /** In dialogs the placeholder is all that shows. */
  hideLabel?: boolean
}

/** A labelled input; `children` stand beside it. */
export function Field({ label, hideLabel, children, ...input }: FieldProps) {
  // Unique for each mounted field, so two password fields on one page keep their labels apart.
  const id = useId()
  return (
    <div className="account-field">
      <label htmlFor={id} className={hideLabel ? 'sr-only' : 't-sub sec'}>
        {label}
      </label>
      <div>
        <input id={id} className="input" autoCapitalize="none" spellCheck={false} {...input} />
        {children}
      </div>
    </div>
  )
}

/**
 * The props are spread after the defaults, so a caller can replace any of them, as the e-mail
 * binding dialog does with the placeholder.
 */
export function EmailField(props: Partial<FieldProps>) {
  return (
    <Field
      label="邮箱"
      inputMode="email"
      autoComplete="email"
      placeholder="you@example.com"
      {...props}
    />
  )
}

export function PhoneField(props: Partial<FieldProps>) {
  return <Field label="手机号" type="tel" autoComplete="tel" placeholder="11 位手机号" {...props} />
}

/**
 * The sender supplies the button's text and disabled state; checking the address or number before
 * sending is up to onSend.
 */
interface CodeFieldProps extends Partial<FieldProps> {
  sender: CodeSender
  onSend: () => void
}

export function CodeField({ sender, onSend, ...props }: CodeFieldProps) {
  return (
    <Field
      label="验证码"
      inputMode="numeric"
      autoComplete="one-time-code"
      maxLength={6}
      placeholder="6 位验证码"
      {...props}
    >
      <Button className="account-send" disabled={sender.disabled} onClick={onSend}>
        {sender.label}
      </Button>
    </Field>
  )
}

interface PasswordFieldProps extends FieldProps {
  /** What the eye button says it shows or hides. */
  secretName?: string
  shown: boolean
  onShownChange: (shown: boolean) => void
}

export function PasswordField({
  secretName = '密码',
  shown,
  onShownChange,
  ...props
}: PasswordFieldProps) {
  // The caller's props come last, so the login form can turn new-password into current-password.
  return (
    <Field type={shown ? 'text' : 'password'} autoComplete="new-password" {...props}>
      <IconButton
        className="account-eye"
        icon={shown ? 'eye-off' : 'eye'}
        size={20}
        label={`${shown ? '隐藏' : '显示'}${secretName}`}
        onClick={() => onShownChange(!shown)}
      />
    </Field>
  )
}

interface TickLineProps {
  label: string
  ticked: boolean
  /**
   * Receives the wanted state, the opposite of `ticked`. The parent must store it, or the tick
   * stays as it was.
   */
  onChange: (ticked: boolean) => void
  children?: ReactNode
}

/** A round tick with its sentence, which is the label unless `children` are given. */
export function TickLine({ label, ticked, onChange, children }: TickLineProps) {
  const id = useId()
  // A label may point at a button, so a click on the sentence also toggles the tick. The button
  // holds only an icon, hence its aria-label and aria-pressed.
  return (
    <div className="account-tick t-sub sec">
      <button
        id={id}
        type="button"
        aria-label={label}
        aria-pressed={ticked}
        onClick={() => onChange(!ticked)}
      >
        <Icon name="check" size={16} />
      </button>
      <label htmlFor={id}>{children ?? label}</label>
    </div>
  )
}

export function ErrorLine({ error }: { error: string | null }) {
  if (!error) return null
  return (
    <div className="field-error" role="alert">
      {error}
    </div>
  )
}
