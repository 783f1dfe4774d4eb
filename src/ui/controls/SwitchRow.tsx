/*
 * Joins a settings row and a switch into one on/off setting; the state stays with the caller, who
 * gets the wanted value through `onChange`.
 */
import type { ComponentProps } from 'react'
import { SettingsRow } from './SettingsRow'
import { ToggleSwitch } from './ToggleSwitch'

interface SwitchRowProps
  extends Pick<ComponentProps<typeof SettingsRow>, 'icon' | 'badge' | 'sub'> {
  title: string
  /** Names the switch, where the title may be replaced by the server. */
  label?: string
  checked: boolean
  disabled?: boolean
  onChange: (next: boolean) => void
}

export function SwitchRow({ label, checked, disabled, onChange, ...row }: SwitchRowProps) {
  // An empty `label` is kept, since `??` falls back to the title only for null or undefined.
  const toggle = { label: label ?? row.title, checked, disabled, onChange }
  return <SettingsRow {...row} control={<ToggleSwitch {...toggle} />} />
}
