/*
 * Shows the label of the current value in a settings row and opens a sheet with the options on a
 * tap. The parent owns the value: a pick leaves through `onSelect` and returns as a new `value`
 * prop, while this component keeps just the open state.
 */
import { type ComponentProps, useState } from 'react'
import { SettingsRow } from '../../ui/controls/SettingsRow'
import { OptionPickerSheet } from '../../ui/overlays/OptionPickerSheet'
import { labelOf } from '../choices'

interface PickerRowProps<Value> extends Pick<ComponentProps<typeof SettingsRow>, 'icon' | 'sub'> {
  title: string
  options: readonly { value: Value; label: string }[]
  value: Value
  disabled?: boolean
  onSelect: (value: Value) => void
}

/** A row that shows the chosen option and opens the sheet with all of them. */
export function PickerRow<Value extends string | number>(props: PickerRowProps<Value>) {
  // `picker` is left with title, options, value and onSelect, which the sheet takes unchanged.
  const { icon, sub, disabled, ...picker } = props
  const [open, setOpen] = useState(false)
  return (
    <>
      <SettingsRow
        icon={icon}
        title={picker.title}
        sub={sub}
        control={labelOf(picker.options, picker.value)}
        chevron
        onClick={disabled ? undefined : () => setOpen(true)}
      />
      <OptionPickerSheet {...picker} open={open} onClose={() => setOpen(false)} />
    </>
  )
}
