import type { ComponentProps } from 'react'
import { classNames } from '../../utils/classNames'
import { Icon, type IconName } from '../icons/Icon'

interface ButtonProps extends ComponentProps<'button'> {
  /** One filled "primary" button is enough for a screen. */
  variant?: 'primary' | 'soft' | 'plain' | 'danger'
  small?: boolean
  /** As wide as its container. */
  block?: boolean
}

export function Button({ variant = 'soft', small, block, className, ...rest }: ButtonProps) {
  return (
    <button
      type="button"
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
    <button
      type="button"
      aria-label={label}
      className={classNames('icon-btn', soft && 'icon-btn-soft', className)}
      {...rest}
    >
      <Icon name={icon} size={size} />
    </button>
  )
}
