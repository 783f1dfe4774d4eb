import { Children, type ReactNode } from 'react'
import { classNames } from '../../utils/classNames'
import { Icon, type IconName } from '../icons/Icon'
import { ToggleSwitch } from './ToggleSwitch'

interface SettingsGroupProps {
  label?: string
  children: ReactNode
}

/** A card of rows divided by hairlines, under an optional heading. */
export function SettingsGroup({ label, children }: SettingsGroupProps) {
  if (Children.count(children) === 0) return null
  return (
    <section className="group">
      {label && <h2 className="group-label">{label}</h2>}
      <div className="inset-grouped">{children}</div>
    </section>
  )
}

interface SettingsRowProps {
  icon?: IconName
  title: ReactNode
  /** A short mark right after the title, such as "Beta 测试". */
  badge?: string
  sub?: ReactNode
  subTone?: 'muted' | 'danger'
  /** What stands at the right end: a switch, a value, buttons. */
  control?: ReactNode
  chevron?: boolean
  /** Makes the whole row answer a tap; controls in it keep their own. */
  onClick?: () => void
  /** The hub marks its badges as news; the pages below it keep them quiet. */
  variant?: 'hub' | 'sub'
  tone?: 'account' | 'theme' | 'study' | 'reading' | 'data' | 'about'
}

export function SettingsRow({
  icon,
  title,
  badge,
  sub,
  subTone = 'muted',
  control,
  chevron = false,
  onClick,
  variant = 'sub',
  tone,
}: SettingsRowProps) {
  const text = (
    <>
      <span className="row-title">
        {title}
        {badge && (
          <span className={classNames('badge', variant === 'hub' && 'badge-new')}>{badge}</span>
        )}
      </span>
      {sub && (
        <span className={classNames('row-sub', subTone === 'danger' && 'danger')}>{sub}</span>
      )}
    </>
  )
  return (
    <div className="row">
      {icon && (
        <span className="tile" data-tone={tone}>
          <Icon name={icon} />
        </span>
      )}
      {onClick ? (
        <button type="button" className="row-main row-hit" onClick={onClick}>
          {text}
        </button>
      ) : (
        <span className="row-main">{text}</span>
      )}
      {control !== undefined && <span className="row-control row-value">{control}</span>}
      {chevron && <Icon name="chevron" className="chevron" />}
    </div>
  )
}

interface SwitchRowProps extends Pick<SettingsRowProps, 'icon' | 'badge' | 'sub'> {
  title: string
  /** Names the switch, where the title may be replaced by the server. */
  label?: string
  checked: boolean
  disabled?: boolean
  onChange: (next: boolean) => void
}

/** A setting that is on or off. */
export function SwitchRow({ label, checked, disabled, onChange, ...row }: SwitchRowProps) {
  const toggle = { label: label ?? row.title, checked, disabled, onChange }
  return <SettingsRow {...row} control={<ToggleSwitch {...toggle} />} />
}
