import { createEmitter } from '../../utils/store'

export type TtsState = 'idle' | 'playing' | 'paused' | 'paused-by-lookup'

export interface SentencePosition {
  sectionIndex: number
  /** Within the section; −1 when the page does not know it. */
  sentenceIndex: number
}

export interface TtsSentence {
  text: string
  cfi: string | null
  position: SentencePosition
}

export interface TtsPlaybackSnapshot {
  state: TtsState
  /** The sentence being read, or read last. */
  sentence: TtsSentence | null
  rate: number
  /** Where a pause for a lookup began. */
  resumePosition: SentencePosition | null
}

export const TTS_RATES = [0.75, 1, 1.25, 1.5, 2] as const

/** What listening shows and decides on. It knows neither the speech engines nor the page. */
export class TtsPlaybackStore {
  #snapshot: TtsPlaybackSnapshot = { state: 'idle', sentence: null, rate: 1, resumePosition: null }
  readonly #changes = createEmitter((error) => console.warn('[TTS] listener failed:', error))

  readonly subscribe = this.#changes.subscribe
  readonly getSnapshot = (): TtsPlaybackSnapshot => this.#snapshot

  isPlaying(): boolean {
    return this.#snapshot.state === 'playing'
  }

  isActive(): boolean {
    return this.#snapshot.state !== 'idle'
  }

  start(): void {
    this.#set({ state: 'playing', resumePosition: null })
  }

  pause(): void {
    if (this.isActive()) this.#set({ state: 'paused' })
  }

  resume(): void {
    if (this.isActive()) this.#set({ state: 'playing' })
  }

  pauseForLookup(): void {
    const resumePosition = this.#snapshot.sentence?.position ?? null
    if (this.isActive()) this.#set({ state: 'paused-by-lookup', resumePosition })
  }

  /** False when it was not a lookup that paused the listening. */
  resumeAfterLookup(): boolean {
    if (this.#snapshot.state !== 'paused-by-lookup') return false
    this.#set({ state: 'playing' })
    return true
  }

  stop(): void {
    this.#set({ state: 'idle', sentence: null, resumePosition: null })
  }

  /** Returns the rate that now applies. */
  setRate(value: number): number {
    const rate = normalizeTtsRate(value)
    this.#set({ rate })
    return rate
  }

  onSentence(sentence: TtsSentence): void {
    this.#set({ sentence })
  }

  /** Whether the current sentence changed during the pause for a lookup. */
  needsRewind(): boolean {
    const { resumePosition: paused, sentence } = this.#snapshot
    if (!paused || !isValidTtsPosition(paused)) return false
    return !sentence || !sameTtsPosition(sentence.position, paused)
  }

  #set(change: Partial<TtsPlaybackSnapshot>): void {
    this.#snapshot = { ...this.#snapshot, ...change }
    this.#changes.emit()
  }
}

export function isValidTtsPosition({ sectionIndex, sentenceIndex }: SentencePosition): boolean {
  return [sectionIndex, sentenceIndex].every((index) => Number.isInteger(index) && index >= 0)
}

function sameTtsPosition(a: SentencePosition, b: SentencePosition): boolean {
  return a.sectionIndex === b.sectionIndex && a.sentenceIndex === b.sentenceIndex
}

/** One of `TTS_RATES`; 1 for any other value. */
function normalizeTtsRate(value: number): number {
  return TTS_RATES.find((known) => Math.abs(known - value) < 1e-6) ?? 1
}
