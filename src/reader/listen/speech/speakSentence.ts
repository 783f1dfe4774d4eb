import { getSession } from '../../../platform/account/session'
import { withTimeout } from '../../../utils/async'
import { prefetchLocalSentence, synthesizeLocalSentence } from '../onDevice/localSynthesis'
import { getLocalTtsMode } from '../onDevice/localTtsSettings'
import { playAudioUrl, stopPlayback } from './audioPlayer'
import { type CloudTtsError, type CloudVoice, isSignInRefusal } from './cloudSpeech'
import { findSentenceAudio, getOrCreateSentenceAudio, prefetchSentence } from './sentenceAudioCache'
import { type SpeechOutcome, speakWithSystemVoice, stopSystemSpeech } from './systemSpeech'

type Engine = 'cloud' | 'local' | 'system'

/** An engine's turn; the cloud may get a second one when no other engine speaks. */
type Turn = Engine | 'cloudAgain'

interface SpeechOptions {
  rate: number
  cloudVoice: CloudVoice
  /** See `playAudioUrl`. */
  onPausedChange?: (isPaused: boolean) => void
}

interface SpeechRequest extends SpeechOptions {
  text: string
  /** The cloud failed a short while ago: only what it has delivered since is played. */
  isCloudLeftOut: boolean
  /** Whether another sentence or a stop has come since. */
  isSuperseded: () => boolean
}

/** How long no sentence is waited for after the cloud failed to deliver or play one. */
const CLOUD_TTS_COOLDOWN_MS = 10 * 60_000
const NETWORK_WAIT_MS = 20_000

const speech = {
  /** Raised by every stop. */
  generation: 0,
  /** The engine that was last set to play. */
  engine: null as Engine | null,
  cloudRetryAt: 0,
  refusal: null as CloudTtsError | null,
}

const TURNS: Record<Turn, (request: SpeechRequest) => Promise<SpeechOutcome>> = {
  cloud: speakCloudSentence,
  local: speakLocalSentence,
  system: speakSystemSentence,
  cloudAgain: awaitCloudSentence,
}

/** Speaks with the first engine that succeeds, in place of whatever sounds now. Never rejects. */
export async function speakSentence(text: string, options: SpeechOptions): Promise<SpeechOutcome> {
  if (!text.trim()) return 'ended'
  stopAllSpeech()
  speech.refusal = null
  const { generation } = speech
  const isSuperseded = () => generation !== speech.generation
  const isCloudLeftOut = Date.now() < speech.cloudRetryAt
  const request = { ...options, text: text.trim(), isCloudLeftOut, isSuperseded }
  for (const turn of turnsInOrder()) {
    const outcome = await TURNS[turn](request).catch((error): SpeechOutcome => {
      console.warn(`[TTS] ${turn} engine failed:`, error)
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

export function getCurrentTtsEngine(): Engine | null {
  return speech.engine
}

/** The cloud's refusal of the last sentence for want of a sign-in. */
export function getLastCloudTtsError(): CloudTtsError | null {
  return speech.refusal
}

function turnsInOrder(): Turn[] {
  const mode = getLocalTtsMode()
  if (mode === 'off') return ['cloud', 'system', 'cloudAgain']
  if (!getSession()) return ['local', 'system']
  return mode === 'prefer'
    ? ['local', 'cloud', 'system', 'cloudAgain']
    : ['cloud', 'local', 'system', 'cloudAgain']
}

async function speakCloudSentence(request: SpeechRequest): Promise<SpeechOutcome> {
  const { text, cloudVoice, isCloudLeftOut, isSuperseded } = request
  const getAudio = isCloudLeftOut ? findSentenceAudio : getOrCreateSentenceAudio
  const url = await getAudio(text, cloudVoice)
  if (isSuperseded()) return 'stopped'
  const outcome = url ? await playClip('cloud', url, request) : 'failed'
  if (outcome === 'failed' && !isCloudLeftOut) {
    speech.cloudRetryAt = Date.now() + CLOUD_TTS_COOLDOWN_MS
  }
  return outcome
}

/** Where no other voice speaks, the cloud is waited for after all, and a gap in the network too. */
async function awaitCloudSentence(request: SpeechRequest): Promise<SpeechOutcome> {
  if (!navigator.onLine) {
    const online = new Promise((resolve) => addEventListener('online', resolve, { once: true }))
    await withTimeout(online, NETWORK_WAIT_MS, () => {})
  } else if (!request.isCloudLeftOut) return 'failed'
  if (request.isSuperseded()) return 'stopped'
  return speakCloudSentence({ ...request, isCloudLeftOut: false })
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

async function playClip(engine: Engine, url: string, { rate, onPausedChange }: SpeechRequest) {
  speech.engine = engine
  const outcome = await playAudioUrl(url, { rate, onPausedChange })
  if (outcome !== 'error') return outcome
  speech.engine = null
  return 'failed'
}
