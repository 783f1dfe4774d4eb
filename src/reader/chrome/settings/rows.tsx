import type { ComponentProps } from 'react'
import { SegmentedControl } from '../../../ui/controls/SegmentedControl'
import { ToggleSwitch } from '../../../ui/controls/ToggleSwitch'
import { Icon } from '../../../ui/icons/Icon'

interface SwitchRowProps extends ComponentProps<typeof ToggleSwitch> {
  /** What the row shows, where that differs from the switch's `label`. */
  title?: string
  note?: string
}

export function SwitchRow({ title, note, ...toggle }: SwitchRowProps) {
  return (
    <div className="reader-sheet-row">
      <span>
        {title ?? toggle.label}
        {note && <small className="reader-settings-note">{note}</small>}
      </span>
      <ToggleSwitch {...toggle} />
    </div>
  )
}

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
