import type { ReactNode } from 'react'
import { Icon, type IconName } from '../../shell/look/Icon'

interface StudyMessageProps {
  icon: IconName
  title: string
  text: string
  isError?: boolean
  /** The ways on, one below the other. */
  children: ReactNode
}

/** What the study page says when there is no card to show. */
export function StudyMessage({ icon, title, text, isError, children }: StudyMessageProps) {
  return (
    <main className="study-message" role={isError ? 'alert' : 'status'}>
      <Icon name={icon} className={isError ? 'is-error' : undefined} />
      <h1>{title}</h1>
      <p>
        {text.split(/(?<=；)/).map((phrase) => (
          <span key={phrase} className="phrase">
            {phrase}
          </span>
        ))}
      </p>
      <div>{children}</div>
    </main>
  )
}
