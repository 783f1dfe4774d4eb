import { getPronunciationAudioUrl, type PronunciationFailure } from '../db/words/pronunciation'

export type PronunciationState = 'idle' | 'loading' | 'playing' | 'error'

type StateListener = (state: PronunciationState, failure: PronunciationFailure | null) => void
type ErrorListener = (failure: PronunciationFailure) => void

export const PRONUNCIATION_FAILURE_TEXT: Readonly<Record<PronunciationFailure, string>> = {
  timeout: '发音获取超时，点击重试',
  network: '网络连接失败，无法获取发音',
  'not-found': '该词暂无发音',
  quota: '发音请求过于频繁，请稍后再试',
  unavailable: '发音服务暂不可用',
  'no-speech-engine': '当前设备无法播放发音',
  aborted: '发音已取消',
  unknown: '发音获取失败，点击重试',
}

/** Only one word sounds at a time, so the whole page shares this player. */
const player = {
  state: 'idle' as PronunciationState,
  failure: null as PronunciationFailure | null,
  /** Grows with every start and stop; what belongs to an older one comes too late. */
  generation: 0,
  audio: null as HTMLAudioElement | null,
  /** Ends the current playback. */
  finish: null as (() => void) | null,
  inFlight: null as { word: string; done: Promise<void> } | null,
  silent: false,
  owner: null as unknown,
}

const stateListeners = new Set<StateListener>()
const errorListeners = new Set<ErrorListener>()

export function getPronunciationState() {
  const { state, failure } = player
  return { state, failure }
}

function setPronunciationState(
  state: PronunciationState,
  failure: PronunciationFailure | null = null,
): void {
  player.state = state
  player.failure = failure
  for (const listener of [...stateListeners]) listener(state, failure)
  if (state !== 'error' || !failure || player.silent) return
  for (const listener of [...errorListeners]) listener(failure)
}

/** Calls the listener at once and on every change; returns the function that unsubscribes. */
export function subscribePronunciationState(listener: StateListener): () => void {
  stateListeners.add(listener)
  listener(player.state, player.failure)
  return () => stateListeners.delete(listener)
}

/** Calls the listener on failures that the user should hear about. */
export function subscribePronunciationErrors(listener: ErrorListener): () => void {
  errorListeners.add(listener)
  return () => errorListeners.delete(listener)
}

/**
 * Plays a word in place of whatever sounds now. The promise settles when the word has ended, failed
 * or been replaced. `owner` is the view that may later stop this word and no other.
 */
export function playWordPronunciation(
  word: string,
  owner: unknown = null,
  { silent = false } = {},
): Promise<void> {
  if (player.state === 'loading' && player.inFlight?.word === word) return player.inFlight.done
  stopPronunciation()
  player.silent = silent
  player.owner = owner
  player.generation += 1
  setPronunciationState('loading')
  const done = loadAndPlay(word, player.generation).finally(() => {
    if (player.inFlight?.done === done) player.inFlight = null
  })
  player.inFlight = { word, done }
  return done
}

export function stopPronunciation(): void {
  const { audio, finish } = player
  player.generation += 1
  player.silent = false
  if (audio) {
    audio.pause()
    audio.onended = null
    audio.onerror = null
  }
  player.audio = null
  player.finish = null
  player.inFlight = null
  player.owner = null
  if (finish) finish()
  else if (player.state !== 'idle') setPronunciationState('idle')
  if (hasSpeechSynthesis()) speechSynthesis.cancel()
}

/** Stops only what this view has started. */
export function stopPronunciationFor(owner: unknown): void {
  if (player.owner === owner) stopPronunciation()
}

export function hasSpeechSynthesis(): boolean {
  return !!globalThis.speechSynthesis && !!globalThis.SpeechSynthesisUtterance
}

function speakWordWithWebSpeech(word: string): void {
  if (!hasSpeechSynthesis()) return
  speechSynthesis.cancel()
  const utterance = new SpeechSynthesisUtterance(word)
  utterance.lang = 'en-US'
  utterance.rate = 0.85
  speechSynthesis.speak(utterance)
}

async function loadAndPlay(word: string, generation: number): Promise<void> {
  const { url, failure } = await getPronunciationAudioUrl(word).catch(() => ({
    url: null,
    failure: null,
  }))
  if (generation !== player.generation) return
  if (url) await playUrl(url, word)
  else speakOrFail(word, failure ?? 'unknown')
}

function playUrl(url: string, word: string): Promise<void> {
  return new Promise((settle) => {
    const audio = new Audio(url)
    let finished = false
    const finish = (failed: boolean) => {
      if (finished) return
      finished = true
      if (player.audio === audio) {
        player.audio = null
        player.finish = null
      }
      settle()
      if (failed) speakOrFail(word, 'no-speech-engine')
      else setPronunciationState('idle')
    }
    player.audio = audio
    player.finish = () => finish(false)
    audio.onended = () => finish(false)
    audio.onerror = () => finish(true)
    setPronunciationState('playing')
    audio.play().catch(() => finish(true))
  })
}

/** The device's own voice stands in for audio that could not be had. */
function speakOrFail(word: string, failure: PronunciationFailure): void {
  if (hasSpeechSynthesis()) {
    speakWordWithWebSpeech(word)
    setPronunciationState('idle')
  } else {
    setPronunciationState('error', failure)
  }
}
