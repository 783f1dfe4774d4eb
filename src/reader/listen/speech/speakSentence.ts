import { getSession } from '../../../platform/account/session'
import { sleep } from '../../../utils/async'
import { prefetchLocalSentence, synthesizeLocalSentence } from '../onDevice/localSynthesis'
import { getLocalTtsMode } from '../onDevice/localTtsSettings'
import { playAudioUrl, stopPlayback } from './audioPlayer'
import { CloudTtsError, type CloudVoice } from './cloudSpeech'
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
/** How long a sentence waits for a lost network, and how often it is asked for meanwhile. */
const NETWORK_WAIT_MS = 20_000
const NETWORK_RETRY_MS = 3000

const speech = {
  /** Raised by every stop. */
  generation: 0,
  /** The engine that was last set to play. */
  engine: null as Engine | null,
  cloudRetryAt: 0,
  cloudError: null as CloudTtsError | null,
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
  speech.cloudError = null
  const { generation } = speech
  const isSuperseded = () => generation !== speech.generation
  const isCloudLeftOut = Date.now() < speech.cloudRetryAt
  const request = { ...options, text: text.trim(), isCloudLeftOut, isSuperseded }
  for (const turn of turnsInOrder()) {
    const outcome = await TURNS[turn](request).catch((error): SpeechOutcome => {
      console.warn(`[TTS] ${turn} engine failed:`, error)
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

/** Why the cloud has not delivered the last sentence. */
export function getLastCloudTtsError(): CloudTtsError | null {
  return speech.cloudError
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
  let url: string | null = null
  let cloudError: CloudTtsError | null = null
  try {
    url = await getAudio(text, cloudVoice)
  } catch (error) {
    console.warn('[TTS] no cloud audio:', error)
    if (error instanceof CloudTtsError) cloudError = error
  }
  if (isSuperseded()) return 'stopped'
  speech.cloudError = cloudError
  const outcome = url ? await playClip('cloud', url, request) : 'failed'
  if (outcome === 'failed' && !isCloudLeftOut && cloudError?.code !== 'AUTH') {
    speech.cloudRetryAt = Date.now() + CLOUD_TTS_COOLDOWN_MS
  }
  return outcome
}

/** Where no other voice speaks, the cloud is waited for after all, and a gap in the network too. */
async function awaitCloudSentence(request: SpeechRequest): Promise<SpeechOutcome> {
  const deadline = performance.now() + NETWORK_WAIT_MS
  const askAgain = () => speakCloudSentence({ ...request, isCloudLeftOut: false })
  let outcome = request.isCloudLeftOut ? await askAgain() : 'failed'
  // The browser can take itself for online while no request gets through.
  while (
    outcome === 'failed' &&
    speech.cloudError?.code === 'NETWORK' &&
    performance.now() < deadline
  ) {
    await sleep(NETWORK_RETRY_MS)
    outcome = request.isSuperseded() ? 'stopped' : await askAgain()
  }
  return outcome
}

async function speakLocalSentence(request: SpeechRequest): Promise<SpeechOutcome> {
  const { url } = await synthesizeLocalSentence(request.text)
  return request.isSuperseded() ? 'stopped' : playClip('local', url, request)
}

async function speakSystemSentence({ text, rate }: SpeechRequest): Promise<SpeechOutcome> {
  // The user is asked to sign in instead.
  if (speech.cloudError?.code === 'AUTH') return 'failed'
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
