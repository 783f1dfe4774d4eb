import { clamp } from '../../../utils/clamp'

type PlaybackOutcome = 'ended' | 'error' | 'stopped'

const MIN_RATE = 0.5
const MAX_RATE = 2

/** Cloud and on-device sentences share one player, so only one of them sounds at a time. */
let playing: { audio: HTMLAudioElement; settle: (outcome: PlaybackOutcome) => void } | null = null

/** Plays a clip in place of the one playing. Never rejects. */
export function playAudioUrl(url: string, { rate = 1, volume = 1 } = {}): Promise<PlaybackOutcome> {
  stopPlayback()
  return new Promise((resolve) => {
    const audio = new Audio()
    const settle = (outcome: PlaybackOutcome) => {
      if (playing?.audio === audio) playing = null
      resolve(outcome)
    }
    playing = { audio, settle }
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
  if (!playing) return
  const { audio } = playing
  audio.defaultPlaybackRate = Number.isFinite(rate) ? clamp(rate, MIN_RATE, MAX_RATE) : MIN_RATE
  audio.playbackRate = audio.defaultPlaybackRate
}

export function stopPlayback(): void {
  if (!playing) return
  const { audio, settle } = playing
  settle('stopped')
  audio.pause()
  audio.removeAttribute('src')
  audio.load()
}
