import type { ComponentProps } from 'react'
import { Icon } from '../icons/Icon'
import './checkbox.css'

/** A round check mark; it takes its name from a label around it or from `aria-label`. */
export function Checkbox(props: Omit<ComponentProps<'input'>, 'type' | 'className'>) {
  return (
    <span className="checkbox">
      <input type="checkbox" {...props} />
      <Icon name="check" size={16} />
    </span>
  )
}
