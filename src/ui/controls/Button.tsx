import type { ComponentProps, MouseEvent } from 'react'
import { classNames } from '../../utils/classNames'
import { Icon, type IconName } from '../icons/Icon'

/**
 * A button without a look. While it is disabled it does nothing but keep the focus, which browsers take
 * from a button with the attribute `disabled`.
 */
export function BareButton({ disabled, onClick, ...rest }: ComponentProps<'button'>) {
  return (
    <button
      type="button"
      aria-disabled={disabled || undefined}
      onClick={disabled ? ignoreClick : onClick}
      {...rest}
    />
  )
}

function ignoreClick(event: MouseEvent): void {
  // Nor does it submit its form.
  event.preventDefault()
  event.stopPropagation()
}

interface ButtonProps extends ComponentProps<'button'> {
  /** One filled "primary" button is enough for a screen. */
  variant?: 'primary' | 'soft' | 'plain' | 'danger'
  small?: boolean
  /** As wide as its container. */
  block?: boolean
}

export function Button({ variant = 'soft', small, block, className, ...rest }: ButtonProps) {
  return (
    <BareButton
      className={classNames(
        'btn',
        `btn-${variant}`,
        small && 'btn-small',
        block && 'btn-block',
        className,
      )}
      {...rest}
    />
  )
}

interface IconButtonProps extends ComponentProps<'button'> {
  icon: IconName
  /** What the button does, for assistive technology. */
  label: string
  size?: 16 | 20
  /** On a quiet round ground. */
  soft?: boolean
}

export function IconButton({ icon, label, size, soft, className, ...rest }: IconButtonProps) {
  return (
    <BareButton
      aria-label={label}
      className={classNames('icon-btn', soft && 'icon-btn-soft', className)}
      {...rest}
    >
      <Icon name={icon} size={size} />
    </BareButton>
  )
}
