import { hasSpeechSynthesis } from '../../../dictionary/pronunciationPlayer'
import { nativeBridge } from '../../../platform/nativeBridge'
import { singleFlight, sleep, withTimeout } from '../../../utils/async'
import { clamp } from '../../../utils/clamp'

export type SpeechOutcome = 'ended' | 'stopped' | 'failed'

/** "ready" and "unavailable" hold until the app restarts; in the others each sentence asks again. */
export type NativeTtsState = 'unknown' | 'ready' | 'no-voices' | 'unavailable'

const LANGUAGE = 'en-US'
const NATIVE_TTS_READY_TIMEOUT_MS = 10_000
const NATIVE_TTS_POLL_MS = 250
const NATIVE_TTS_MIN_TIMEOUT_MS = 5000
const NATIVE_TTS_MAX_TIMEOUT_MS = 60_000
const QUEUE_FLUSH = 0
/** A third of what a fast voice needs at double speed. */
const SHORTEST_WORD_MS = 50
const SHORTEST_LETTER_MS = 10
/** Web speech errors in a row that count as spoken: a broken voice must not race through the book. */
const TOLERATED_WEB_ERRORS = 2

let nativeState: NativeTtsState = 'unknown'
/** A voice that has never spoken is excused nothing: many browsers have none at all. */
let webErrors = TOLERATED_WEB_ERRORS
let utterance: AbortController | null = null

/** Speaks one sentence with the device's own voice: the phone's service or the browser's. */
export function speakWithSystemVoice(text: string, rate: number): Promise<SpeechOutcome> {
  utterance?.abort()
  utterance = new AbortController()
  const { signal } = utterance
  const stopped = new Promise<SpeechOutcome>((resolve) => {
    signal.onabort = () => resolve('stopped')
  })
  const speak = nativeBridge.isNative() ? speakWithNativeTts : speakWithWebSpeech
  return Promise.race([stopped, speak(text, rate, signal)])
}

export function stopSystemSpeech(): void {
  utterance?.abort()
  utterance = null
  if (nativeBridge.isNative()) nativeBridge.textToSpeech.stop().catch(() => {})
  if (hasSpeechSynthesis()) speechSynthesis.cancel()
}

export function getNativeTtsState(): NativeTtsState {
  return nativeState
}

/** Opens the system's screen for installing speech data; false when there is none. */
export async function openNativeTtsInstall(): Promise<boolean> {
  if (!nativeBridge.isNative()) return false
  return nativeBridge.textToSpeech.openInstall().then(
    () => true,
    () => false,
  )
}

/** Four times what a slow voice would need for the text. */
function nativeTtsTimeoutMs(text: string, rate: number): number {
  const chinese = text.match(/[\u4e00-\u9fff]/g)?.length ?? 0
  const seconds = (chinese / 4.5 + (text.length - chinese) / 2.6) / Math.max(0.5, rate)
  return clamp(Math.round(seconds * 4000), NATIVE_TTS_MIN_TIMEOUT_MS, NATIVE_TTS_MAX_TIMEOUT_MS)
}

async function speakWithWebSpeech(text: string, rate: number, signal: AbortSignal) {
  if (!hasSpeechSynthesis()) return 'failed'
  const wasHeard = startHearing(text)
  const spoken = new Promise<SpeechOutcome>((resolve) => {
    const sentence = Object.assign(new SpeechSynthesisUtterance(text), { rate, lang: LANGUAGE })
    const settle = (isSpoken: boolean) => {
      // Cancelling an utterance is reported as its error or its end.
      if (signal.aborted) return resolve('stopped')
      webErrors = isSpoken ? 0 : webErrors + 1
      resolve(webErrors > TOLERATED_WEB_ERRORS ? 'failed' : 'ended')
    }
    sentence.onend = () => settle(wasHeard())
    sentence.onerror = () => settle(false)
    speechSynthesis.speak(sentence)
  })
  return failWhenOverdue(spoken, text, rate)
}

async function speakWithNativeTts(text: string, rate: number, signal: AbortSignal) {
  if (nativeState === 'unknown' || nativeState === 'no-voices') await ensureNativeTtsReady()
  if (signal.aborted) return 'stopped'
  if (nativeState !== 'ready') return 'failed'
  const wasHeard = startHearing(text)
  const spoken = nativeBridge.textToSpeech
    .speak({ text, lang: LANGUAGE, rate, queueStrategy: QUEUE_FLUSH })
    .then(
      (): SpeechOutcome => (wasHeard() ? 'ended' : 'failed'),
      (): SpeechOutcome => 'failed',
    )
  return failWhenOverdue(spoken, text, rate)
}

/**
 * Some voices stay silent and report each text as spoken at once. The function returned tells
 * whether the fastest of voices could have spoken the text since. An English voice may rightly
 * pass over what is not written in Latin letters.
 */
function startHearing(text: string): () => boolean {
  const letters = text.match(/[\p{Script=Latin}\d]/gu)?.length ?? 0
  const shortestMs = letters && SHORTEST_WORD_MS + letters * SHORTEST_LETTER_MS
  const startedAt = performance.now()
  return () => performance.now() - startedAt >= shortestMs
}

function failWhenOverdue(spoken: Promise<SpeechOutcome>, text: string, rate: number) {
  return withTimeout(spoken, nativeTtsTimeoutMs(text, rate), (): SpeechOutcome => 'failed')
}

/** The service rejects every question until it has started. */
const ensureNativeTtsReady = singleFlight(async () => {
  const deadline = Date.now() + NATIVE_TTS_READY_TIMEOUT_MS
  while (Date.now() < deadline) {
    const answer = askForEnglish().catch(() => null)
    const speaksEnglish = await withTimeout(answer, deadline - Date.now(), () => null)
    if (speaksEnglish !== null) {
      nativeState = speaksEnglish ? 'ready' : 'no-voices'
      return
    }
    await sleep(NATIVE_TTS_POLL_MS)
  }
  nativeState = 'unavailable'
})

async function askForEnglish(): Promise<boolean> {
  const { textToSpeech } = nativeBridge
  const { voices } = await textToSpeech.getSupportedVoices()
  if (voices.length === 0) return false
  return textToSpeech.isLanguageSupported({ lang: LANGUAGE }).then(
    ({ supported }) => supported,
    () => false,
  )
}
