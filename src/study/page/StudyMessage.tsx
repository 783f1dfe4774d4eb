/*
 * Lays out a full-page message with an icon, a title, a text and the buttons passed as children,
 * and builds the load error from the same layout. An error is announced to screen readers at once,
 * other messages when they are idle.
 */
import type { ReactNode } from 'react'
import { Button } from '../../ui/controls/Button'
import { Icon, type IconName } from '../../ui/icons/Icon'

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
  // The text is cut after each "；", which stays with the phrase before it, so the load error's
  // text gives two spans. Phrases serve as keys and must differ within one text.
  return (
    <main className="study-message" aria-live={isError ? 'assertive' : 'polite'}>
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

export function StudyLoadError({ onRetry }: { onRetry: () => void }) {
  return (
    <StudyMessage
      isError
      icon="warning"
      title="学习数据加载失败"
      text="本地数据可能异常，请重试；仍失败可尝试从备份恢复"
    >
      <Button variant="primary" onClick={onRetry}>
        重试
      </Button>
    </StudyMessage>
  )
}
