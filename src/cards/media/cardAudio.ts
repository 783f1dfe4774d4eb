import { cardAudioCache, findCardSound, setCardAudioUrl } from './cardMedia'

/** Only one card sound plays at a time in the whole app. */
let player: HTMLAudioElement | null = null

export function playCardAudio(url: string): void {
  stopCardAudio()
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
  player?.pause()
  player = null
}

/** Plays a card's sound file, fetching it first when it is not at hand. */
export async function playSoundFile(filename: string): Promise<void> {
  if (!filename) return
  const url = cardAudioCache.get(filename) ?? (await findCardSound(filename))
  if (!url) return
  setCardAudioUrl(filename, url)
  playCardAudio(url)
}
