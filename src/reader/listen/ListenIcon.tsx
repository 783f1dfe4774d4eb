import { Icon } from '../../ui/icons/Icon'
import type { TtsState } from './playbackStore'
import './ttsPanel.css'

/** What a press on a listen button will do. */
export function listenLabel(state: TtsState, loginRequired: boolean): string {
  if (state === 'playing') return '暂停朗读'
  if (state !== 'idle') return '继续朗读'
  return loginRequired ? '登录后可朗读' : '开始朗读'
}

/** The speaker of the listen buttons, with a lock while listening needs a sign-in. */
export function ListenIcon({ locked, size }: { locked: boolean; size?: 16 | 20 }) {
  return (
    <span className="tts-icon">
      <Icon name="speaker" size={size} />
      {locked && <ListenLockBadge />}
    </span>
  )
}

function ListenLockBadge() {
  return (
    <span className="tts-lock" data-tts-lock-badge="" aria-hidden="true">
      <Icon name="lock" />
    </span>
  )
}
