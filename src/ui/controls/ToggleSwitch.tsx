import type { CSSProperties } from 'react'
import { classNames } from '../../utils/classNames'

interface ToggleSwitchProps {
  checked: boolean
  onChange: (next: boolean) => void
  /** The setting's name; the accessible name adds what a tap will do. */
  label: string
  disabled?: boolean
  className?: string
  style?: CSSProperties
}

/** An on/off switch without state of its own. `--toggle-accent` and `--toggle-track` recolour it. */
export function ToggleSwitch({
  checked,
  onChange,
  label,
  disabled = false,
  className,
  style,
}: ToggleSwitchProps) {
  return (
    <button
      type="button"
      role="switch"
      aria-checked={checked}
      aria-disabled={disabled}
      aria-label={`${checked ? '关闭' : '开启'}${label}`}
      className={classNames('switch', className)}
      style={style}
      onClick={() => {
        if (!disabled) onChange(!checked)
      }}
    />
  )
}
