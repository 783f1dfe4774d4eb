import type { ComponentProps } from 'react'
import { classNames } from '../../utils/classNames'
import { BareButton } from './Button'

interface ChipProps extends ComponentProps<'button'> {
  /** Left out for a chip that is an action rather than a choice. */
  selected?: boolean
  /** A small figure after the label. */
  count?: number | string
}

/** A small round button: a filter, a tag, a word to pick. */
export function Chip({ selected, count, className, children, ...rest }: ChipProps) {
  return (
    <BareButton className={classNames('chip', className)} aria-pressed={selected} {...rest}>
      {children}
      {count !== undefined && <small>{count}</small>}
    </BareButton>
  )
}
