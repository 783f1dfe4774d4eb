import { clamp } from '../../../utils/clamp'

type PlaybackOutcome = 'ended' | 'error' | 'stopped'

interface PlaybackOptions {
  rate?: number
  volume?: number
  /**
   * Called when something else than this module pauses the clip or lets it go on: a call, the
   * headphones, a browser that waits for a tap. Without it such a browser counts as an error.
   */
  onPausedChange?: (isPaused: boolean) => void
}

const MIN_RATE = 0.5
const MAX_RATE = 2

/**
 * Cloud and on-device sentences share one element, so only one of them sounds at a time. WebKit
 * lets an element play later than a few seconds after a tap only when a tap has started it before.
 */
let player: HTMLAudioElement | undefined
let settlePlaying: ((outcome: PlaybackOutcome) => void) | undefined

/** To be called in the tap that asks for a clip, however long that then takes to arrive. */
export function unlockPlayer(): void {
  player ??= new Audio()
  if (!player.paused) return
  stopPlayback()
  player.load()
}

/** Plays a clip in place of the one playing. Never rejects. */
export function playAudioUrl(
  url: string,
  { rate = 1, volume = 1, onPausedChange }: PlaybackOptions = {},
): Promise<PlaybackOutcome> {
  stopPlayback()
  player ??= new Audio()
  const audio = player
  return new Promise((resolve) => {
    const settle = (outcome: PlaybackOutcome) => {
      if (settlePlaying === settle) settlePlaying = undefined
      resolve(outcome)
    }
    settlePlaying = settle
    // The events also come from what this module does: after a stop, and just before the end.
    audio.onpause = audio.onplay = () => {
      if (settlePlaying === settle && !audio.ended) onPausedChange?.(audio.paused)
    }
    audio.onended = () => settle('ended')
    audio.onerror = () => settle('error')
    // Some web views put the rate back to 1 while the clip loads.
    const keepRate = () => {
      audio.playbackRate = audio.defaultPlaybackRate
    }
    audio.onloadedmetadata = audio.oncanplay = audio.onplaying = keepRate
    audio.preservesPitch = true
    audio.volume = clamp(volume, 0, 1)
    audio.preload = 'auto'
    audio.src = url
    setPlaybackRate(rate)
    audio.play().catch(({ name }: DOMException) => {
      // The second one comes from a pause before the first sound.
      const isPaused = name === 'NotAllowedError' || name === 'AbortError'
      if (!isPaused || !onPausedChange) settle('error')
      else if (settlePlaying === settle) onPausedChange(true)
    })
  })
}

/** Changes the speed of the clip that plays now. */
export function setPlaybackRate(rate: number): void {
  if (!player || !settlePlaying) return
  player.defaultPlaybackRate = Number.isFinite(rate) ? clamp(rate, MIN_RATE, MAX_RATE) : MIN_RATE
  player.playbackRate = player.defaultPlaybackRate
}

export function stopPlayback(): void {
  if (!player || !settlePlaying) return
  settlePlaying('stopped')
  player.pause()
  player.removeAttribute('src')
  player.load()
}
