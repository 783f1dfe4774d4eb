import type { ReactNode } from 'react'
import { classNames } from '../../utils/classNames'
import { Icon, type IconName } from '../icons/Icon'

interface StateMessageProps {
  /** An error gets the warning mark and its colour. */
  kind?: 'empty' | 'error'
  icon?: IconName
  title: string
  /** What to do next, or what happened; each entry stays whole when the text breaks. */
  text?: string | readonly string[]
  /** The way on, usually one small button. */
  children?: ReactNode
}

/** What a screen or list says when it has nothing to show. */
export function StateMessage({ kind = 'empty', icon, title, text, children }: StateMessageProps) {
  const phrases = typeof text === 'string' ? [text] : (text ?? [])
  return (
    <div
      className={classNames('state', kind === 'error' && 'state-error')}
      role={kind === 'error' ? 'alert' : undefined}
    >
      <Icon name={icon ?? (kind === 'error' ? 'warning' : 'book')} />
      <h2>{title}</h2>
      {phrases.length > 0 && (
        <p>
          {phrases.map((phrase) => (
            <span key={phrase} className="phrase">
              {phrase}
            </span>
          ))}
        </p>
      )}
      {children}
    </div>
  )
}
