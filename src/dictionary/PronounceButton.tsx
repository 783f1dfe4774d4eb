import { type CSSProperties, type MouseEvent, useEffect, useId, useSyncExternalStore } from 'react'
import { Spinner } from '../ui/controls/Progress'
import { useDelayedSpinner } from '../ui/delayedIndicator'
import { Icon } from '../ui/icons/Icon'
import { classNames } from '../utils/classNames'
import {
  getPronunciationState,
  type PronunciationState,
  playWordPronunciation,
  stopPronunciation,
  stopPronunciationFor,
  subscribePronunciationState,
} from './pronunciationPlayer'
import './pronounceButton.css'

interface PronounceButtonProps {
  word: string
  /** "well" stands among the lookup panel's actions, "chip" in a line of text. */
  variant?: 'well' | 'chip'
  className?: string
  style?: CSSProperties
}

const LABELS: Record<PronunciationState, string> = {
  idle: '朗读单词',
  loading: '正在准备发音',
  playing: '停止朗读',
  error: '发音失败，点击重试',
}

const SPINNER_TIMING = { delayMs: 120, minVisibleMs: 120, alwaysDelay: true }

const readState = () => getPronunciationState().state

/** Plays a word. Every such button shows the state of the page's one player. */
export function PronounceButton({
  word,
  variant = 'well',
  className,
  style,
}: PronounceButtonProps) {
  const state = useSyncExternalStore(subscribePronunciationState, readState)
  const showsSpinner = useDelayedSpinner(state === 'loading', SPINNER_TIMING)
  const owner = useId()

  // A word that is still loading must not start to sound after its button has gone.
  useEffect(
    () => () => {
      if (readState() === 'loading') stopPronunciationFor(owner)
    },
    [owner],
  )

  const togglePlayback = (event: MouseEvent) => {
    event.stopPropagation()
    if (state === 'playing') stopPronunciation()
    else if (state !== 'loading') void playWordPronunciation(word, owner)
  }

  return (
    <button
      type="button"
      className={classNames('pronounce-btn', `pronounce-btn-${variant}`, className)}
      style={style}
      data-state={state}
      aria-label={LABELS[state]}
      onClick={togglePlayback}
    >
      {showsSpinner ? (
        <Spinner />
      ) : (
        <Icon name={state === 'playing' ? 'speaker' : 'speaker-low'} size={16} />
      )}
    </button>
  )
}
