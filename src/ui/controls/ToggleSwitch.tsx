interface ToggleSwitchProps {
  checked: boolean
  onChange: (next: boolean) => void
  /** The setting's name; the accessible name adds what a tap will do. */
  label: string
  disabled?: boolean
}

/** An on/off switch without state of its own. `--toggle-accent` and `--toggle-track` recolour it. */
export function ToggleSwitch({ checked, onChange, label, disabled = false }: ToggleSwitchProps) {
  return (
    <button
      type="button"
      role="switch"
      aria-checked={checked}
      aria-disabled={disabled}
      aria-label={`${checked ? '关闭' : '开启'}${label}`}
      className="switch"
      onClick={() => {
        if (!disabled) onChange(!checked)
      }}
    />
  )
}
