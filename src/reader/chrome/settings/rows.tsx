/*
 * Supplies two row layouts for the settings views, one around a segmented control and one as a
 * button that leads to another page.
 */
import type { ComponentProps } from 'react'
import { SegmentedControl } from '../../../ui/controls/SegmentedControl'
import { Icon } from '../../../ui/icons/Icon'

/**
 * The type parameter ties the value, the choices and the `onChange` argument together. `title`
 * replaces only the visible text, while `label` still goes to the control, so a short heading can
 * stand beside a fuller name.
 */
export function SegmentedRow<Value extends string | number>({
  title,
  ...control
}: ComponentProps<typeof SegmentedControl<Value>> & { title?: string }) {
  return (
    <div className="reader-sheet-row reader-settings-choice">
      <span>{title ?? control.label}</span>
      <SegmentedControl {...control} />
    </div>
  )
}

/** Opens a sub-view; its children are the value in force. */
export function NavigationRow({ title, children, ...button }: ComponentProps<'button'>) {
  return (
    <button type="button" className="reader-sheet-row reader-settings-link" {...button}>
      {title}
      <span className="one-line">{children}</span>
      <Icon name="chevron" size={16} />
    </button>
  )
}
