import { getSession } from '../../../platform/account/session'
import { prefetchLocalSentence, synthesizeLocalSentence } from '../onDevice/localSynthesis'
import { getLocalTtsMode } from '../onDevice/localTtsSettings'
import { playAudioUrl, stopPlayback } from './audioPlayer'
import { type CloudTtsError, type CloudVoice, isSignInRefusal } from './cloudSpeech'
import { getOrCreateSentenceAudio, prefetchSentence } from './sentenceAudioCache'
import { type SpeechOutcome, speakWithSystemVoice, stopSystemSpeech } from './systemSpeech'

type Engine = 'cloud' | 'local' | 'system'

interface SpeechOptions {
  rate: number
  cloudVoice: CloudVoice
}

interface SpeechRequest extends SpeechOptions {
  text: string
  /** Whether another sentence or a stop has come since. */
  isSuperseded: () => boolean
}

/** How long the cloud is left out after it failed to deliver or play a sentence. */
const CLOUD_TTS_COOLDOWN_MS = 10 * 60_000

const speech = {
  /** Raised by every stop. */
  generation: 0,
  /** The engine that was last set to play. */
  engine: null as Engine | null,
  cloudRetryAt: 0,
  refusal: null as CloudTtsError | null,
}

const ENGINES: Record<Engine, (request: SpeechRequest) => Promise<SpeechOutcome>> = {
  cloud: speakCloudSentence,
  local: speakLocalSentence,
  system: speakSystemSentence,
}

/** Speaks with the first engine that succeeds, in place of whatever sounds now. Never rejects. */
export async function speakSentence(text: string, options: SpeechOptions): Promise<SpeechOutcome> {
  if (!text.trim()) return 'ended'
  stopAllSpeech()
  speech.refusal = null
  const { generation } = speech
  const isSuperseded = () => generation !== speech.generation
  const request = { ...options, text: text.trim(), isSuperseded }
  for (const engine of enginesInOrder()) {
    const outcome = await ENGINES[engine](request).catch((error): SpeechOutcome => {
      console.warn(`[TTS] ${engine} engine failed:`, error)
      if (isSignInRefusal(error) && !isSuperseded()) speech.refusal = error
      return 'failed'
    })
    if (isSuperseded()) return 'stopped'
    if (outcome !== 'failed') return outcome
  }
  return 'failed'
}

/** Gets the audio of a coming sentence ready with the engine that is likely to speak it. */
export function prefetchNextSentence(text: string, { cloudVoice }: { cloudVoice: CloudVoice }) {
  const mode = getLocalTtsMode()
  const fallsBack = mode === 'fallback' && (speech.engine === 'local' || !getSession())
  if (mode === 'prefer' || fallsBack) prefetchLocalSentence(text)
  else prefetchSentence(text, cloudVoice)
}

/** A request on its way is not aborted: its audio still lands in the cache. */
export function stopAllSpeech(): void {
  speech.generation++
  stopSystemSpeech()
  stopPlayback()
}

/** The cloud's refusal of the last sentence for want of a sign-in. */
export function getLastCloudTtsError(): CloudTtsError | null {
  return speech.refusal
}

function enginesInOrder(): Engine[] {
  const mode = getLocalTtsMode()
  if (mode === 'off') return ['cloud', 'system']
  if (!getSession()) return ['local', 'system']
  return mode === 'prefer' ? ['local', 'cloud', 'system'] : ['cloud', 'local', 'system']
}

async function speakCloudSentence(request: SpeechRequest): Promise<SpeechOutcome> {
  if (Date.now() < speech.cloudRetryAt) return 'failed'
  const url = await getOrCreateSentenceAudio(request.text, request.cloudVoice)
  if (request.isSuperseded()) return 'stopped'
  const outcome = url ? await playClip('cloud', url, request) : 'failed'
  if (outcome === 'failed') speech.cloudRetryAt = Date.now() + CLOUD_TTS_COOLDOWN_MS
  return outcome
}

async function speakLocalSentence(request: SpeechRequest): Promise<SpeechOutcome> {
  const { url } = await synthesizeLocalSentence(request.text)
  return request.isSuperseded() ? 'stopped' : playClip('local', url, request)
}

async function speakSystemSentence({ text, rate }: SpeechRequest): Promise<SpeechOutcome> {
  // The user is asked to sign in instead.
  if (speech.refusal) return 'failed'
  speech.engine = 'system'
  return speakWithSystemVoice(text, rate)
}

async function playClip(engine: Engine, url: string, { rate }: SpeechRequest) {
  speech.engine = engine
  const outcome = await playAudioUrl(url, { rate })
  if (outcome !== 'error') return outcome
  speech.engine = null
  return 'failed'
}
