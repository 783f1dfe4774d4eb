import { cardAudioCache, findCardSound, setCardAudioUrl } from './cardMedia'

/** Only one card sound plays at a time in the whole app. */
let player: HTMLAudioElement | null = null

/** Counts the stops: a sound that was still being fetched then no longer plays. */
let stops = 0

export function playCardAudio(url: string): void {
  player?.pause()
  const audio = new Audio(url)
  const forget = () => {
    if (player === audio) player = null
  }
  player = audio
  audio.onended = forget
  audio.onerror = forget
  // The browser may refuse a sound that no tap has asked for.
  audio.play().catch(forget)
}

export function stopCardAudio(): void {
  stops++
  player?.pause()
  player = null
}

/** Plays a card's sound file, fetching it first when it is not at hand. */
export async function playSoundFile(filename: string): Promise<void> {
  if (!filename) return
  const stopsBefore = stops
  const url = cardAudioCache.get(filename) ?? (await findCardSound(filename))
  if (!url) return
  setCardAudioUrl(filename, url)
  if (stops === stopsBefore) playCardAudio(url)
}
