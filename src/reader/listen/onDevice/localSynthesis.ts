import { nativeBridge } from '../../../platform/nativeBridge'
import { createSerialQueue } from '../../../utils/async'
import { errorMessage } from '../../../utils/errorMessage'
import { failAs, LocalTtsError } from './localTtsError'
import {
  activeLocalTtsSettings,
  getLocalTtsMode,
  isLocalTtsPlatform,
  type LocalModelId,
  resolveInstalledModel,
} from './localTtsSettings'
import { normalizeTtsText } from './spokenText'

interface LocalSentenceAudio {
  /** What the web view can play. */
  url: string
  /** The clip's file on the device. */
  path: string
  durationMs: number
  /** The text as it was spoken. */
  text: string
}

const LOCAL_SENTENCE_CACHE_SIZE = 6
const OOV_WORDS_NAMED = 5

/** Holds pending results, so a prefetch and the playing of a sentence share one synthesis. */
const localSentenceCache = new Map<string, Promise<LocalSentenceAudio>>()
let initialisedLocalModel: LocalModelId | null = null
const enqueueInit = createSerialQueue()

/** Speaks a sentence into a file, always at speed 1; rejects with a `LocalTtsError`. */
export async function synthesizeLocalSentence(
  sentence: string,
  { voice = activeLocalTtsSettings().voice } = {},
): Promise<LocalSentenceAudio> {
  if (!isLocalTtsPlatform()) throw new LocalTtsError('UNSUPPORTED', '仅 Android App 支持离线语音')
  const model = resolveInstalledModel(activeLocalTtsSettings().model)
  if (!model || getLocalTtsMode() === 'off') {
    throw new LocalTtsError('UNSUPPORTED', '离线语音未启用或模型未下载')
  }
  const text = normalizeTtsText(sentence)
  if (!text) throw new LocalTtsError('SYNTH_FAILED', '空白文本')
  const key = [model, voice, text].join('|')
  return localSentenceCache.get(key) ?? cacheLocalSentence(key, synthesize(model, voice, text))
}

export function prefetchLocalSentence(text: string): void {
  // A failure shows again when the sentence's turn comes.
  synthesizeLocalSentence(text).catch(() => {})
}

/** After a model's files have changed: nothing made with the old ones is used again. */
export function forgetLocalModel(model: LocalModelId): void {
  if (initialisedLocalModel === model) initialisedLocalModel = null
  localSentenceCache.clear()
}

/** Whether a sentence still makes sense without the words that the model cannot pronounce. */
export function isTolerableOov(text: string, oov: readonly string[]): boolean {
  if (oov.length === 0) return true
  const words = text.match(/\S+/g)?.length ?? 0
  return oov.length <= 3 && words - oov.length >= 3 && oov.length / words <= 0.34
}

function cacheLocalSentence(key: string, synthesis: Promise<LocalSentenceAudio>) {
  localSentenceCache.set(key, synthesis)
  if (localSentenceCache.size > LOCAL_SENTENCE_CACHE_SIZE) {
    localSentenceCache.delete(localSentenceCache.keys().next().value!)
  }
  synthesis.catch(() => {
    if (localSentenceCache.get(key) === synthesis) localSentenceCache.delete(key)
  })
  return synthesis
}

async function synthesize(
  model: LocalModelId,
  sid: number,
  text: string,
): Promise<LocalSentenceAudio> {
  const { localTts } = nativeBridge
  await initLocalTtsModel(model)
  const { oov } = await localTts.checkText({ text }).catch(failAs('INIT_FAILED'))
  if (!isTolerableOov(text, oov)) {
    throw new LocalTtsError('OOV', `词表外单词：${oov.slice(0, OOV_WORDS_NAMED).join(', ')}`, oov)
  }
  const { path, durationMs } = await localTts
    .synthesize({ text, sid, speed: 1 })
    .catch(failAs('SYNTH_FAILED'))
  return { url: nativeBridge.convertFileSrc(path), path, durationMs, text }
}

/** The plugin holds one model at a time and loads it once. */
function initLocalTtsModel(model: LocalModelId): Promise<void> {
  return enqueueInit(async () => {
    if (initialisedLocalModel === model) return
    initialisedLocalModel = null
    try {
      await nativeBridge.localTts.init({ model })
    } catch (error) {
      const message = errorMessage(error)
      const code = message.includes('MODEL_MISSING') ? 'MODEL_MISSING' : 'INIT_FAILED'
      throw new LocalTtsError(code, message)
    }
    initialisedLocalModel = model
  })
}
