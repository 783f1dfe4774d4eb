import { clamp } from '../../../utils/clamp'

type PlaybackOutcome = 'ended' | 'error' | 'stopped'

const MIN_RATE = 0.5
const MAX_RATE = 2

/**
 * Cloud and on-device sentences share one element, so only one of them sounds at a time. WebKit
 * lets an element play without a new tap only when it has played before.
 */
let player: HTMLAudioElement | undefined
let settlePlaying: ((outcome: PlaybackOutcome) => void) | undefined

/** Plays a clip in place of the one playing. Never rejects. */
export function playAudioUrl(url: string, { rate = 1, volume = 1 } = {}): Promise<PlaybackOutcome> {
  stopPlayback()
  player ??= new Audio()
  const audio = player
  return new Promise((resolve) => {
    const settle = (outcome: PlaybackOutcome) => {
      if (settlePlaying === settle) settlePlaying = undefined
      resolve(outcome)
    }
    settlePlaying = settle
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
    audio.play().catch(() => settle('error'))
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
