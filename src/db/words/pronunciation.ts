import { singleFlight } from '../../utils/async'
import { buildSettings } from '../../utils/buildSettings'
import { createInertUrl } from '../../utils/markup/inertUrl'
import { SERVER_ORIGIN } from '../../utils/network/serverOrigin'
import { ServerError, serverRequest } from '../../utils/network/serverRequest'
import { getMediaUrl, storeMedia } from '../media'

const TTS_ACCENT = 'us'
const TTS_TIMEOUT_MS = 15_000

const AUDIO_TYPE = 'audio/mpeg'

export type PronunciationFailure =
  | 'timeout'
  | 'network'
  | 'not-found'
  | 'quota'
  | 'unavailable'
  | 'no-speech-engine'
  | 'aborted'
  | 'unknown'

/** Why a download failed, and what the user is told about it. */
const FAILURE_KINDS = {
  WORD_NOT_FOUND: 'not-found',
  RATE_LIMITED: 'quota',
  TTS_DISABLED: 'unavailable',
  UPSTREAM_ERROR: 'unknown',
  NETWORK_ERROR: 'network',
  TIMEOUT: 'timeout',
  ABORTED: 'aborted',
} as const satisfies Record<string, PronunciationFailure>

type TtsErrorCode = keyof typeof FAILURE_KINDS

interface TtsError extends Error {
  code: TtsErrorCode
  /** Status of the response, 0 without one. */
  status: number
}

const AUDIO_SOURCES = ['dict', 'synth', 'upstream-synth'] as const

/** Where the speech service took the audio from; "dict" is a recording of a person. */
export type AudioSource = (typeof AUDIO_SOURCES)[number] | 'unknown'

function ttsAudioUrl(word: string): string {
  return `${SERVER_ORIGIN}/v1/tts/audio?word=${encodeURIComponent(word)}&accent=${TTS_ACCENT}`
}

function ttsError(message: string, code: TtsErrorCode, status = 0): TtsError {
  return Object.assign(new Error(message), { code, status })
}

function ttsErrorCodeForStatus(status: number): TtsErrorCode {
  if (status === 404) return 'WORD_NOT_FOUND'
  if (status === 429) return 'RATE_LIMITED'
  return status === 503 ? 'TTS_DISABLED' : 'UPSTREAM_ERROR'
}

export function ttsFailureKind(error: unknown): PronunciationFailure {
  const code = (error as Partial<TtsError> | null | undefined)?.code
  return code && Object.hasOwn(FAILURE_KINDS, code) ? FAILURE_KINDS[code] : 'unknown'
}

function normalizeAudioSource(value: string | null | undefined): AudioSource {
  const name = value?.trim().toLowerCase()
  return AUDIO_SOURCES.find((source) => source === name) ?? 'unknown'
}

/** The media file of a word's pronunciation; card fronts name it too. */
export function pronunciationFileName(word: string): string {
  return `${word.toLowerCase()}.mp3`
}

/** One request to the speech service; fails with a `TtsError` only. */
async function requestPronunciationAudio(
  url: string,
  word: string,
  timeoutMs: number,
): Promise<{ buffer: ArrayBuffer; source: AudioSource }> {
  const { response, buffer } = await serverRequest(url, {
    appToken: buildSettings.speechAppToken,
    timeoutMs,
    read: async (response) => ({ response, buffer: await response.arrayBuffer() }),
  }).catch((error) => {
    if (error instanceof ServerError && error.status) throw statusError(error.status, word)
    throw connectionError(error, word, timeoutMs)
  })
  // An empty answer or an error page would be kept as the word's sound for good.
  if (buffer.byteLength === 0 || /^text\/|json/i.test(response.headers.get('Content-Type') ?? '')) {
    throw statusError(response.status, word)
  }
  return { buffer, source: normalizeAudioSource(response.headers.get('X-Audio-Source')) }
}

export async function downloadPronunciation(
  word: string,
): Promise<{ blob: Blob; source: AudioSource }> {
  const spoken = word.trim().toLowerCase()
  const url = ttsAudioUrl(spoken)
  const { buffer, source } = await requestPronunciationAudio(url, spoken, TTS_TIMEOUT_MS)
  return { blob: new Blob([buffer], { type: AUDIO_TYPE }), source }
}

/**
 * A URL to play the word from, downloaded and stored when it is not yet. Callers at the same time
 * share the download: storing it again would revoke the URL of the first.
 */
export const getPronunciationAudioUrl = singleFlight(loadPronunciationUrl, pronunciationFileName)

async function loadPronunciationUrl(
  word: string,
): Promise<{ url: string | null; failure: PronunciationFailure | null }> {
  const filename = pronunciationFileName(word)
  const stored = await getMediaUrl(filename)
  if (stored) return { url: stored, failure: null }

  let audio: Awaited<ReturnType<typeof downloadPronunciation>>
  try {
    audio = await downloadPronunciation(word)
  } catch (error) {
    console.error('[TTS Cache] 下载失败:', error)
    return { url: null, failure: ttsFailureKind(error) }
  }
  try {
    await storeMedia(filename, audio.blob, AUDIO_TYPE, undefined, audio.source)
    return { url: await getMediaUrl(filename), failure: null }
  } catch (error) {
    console.error('[TTS Cache] 缓存写入失败，仍尝试直接播放:', error)
    return { url: await createInertUrl(audio.blob, audio.blob.type), failure: null }
  }
}

export async function getPronunciationUrl(word: string): Promise<string | null> {
  return (await getPronunciationAudioUrl(word)).url
}

function statusError(status: number, word: string): TtsError {
  const code = ttsErrorCodeForStatus(status)
  const message =
    code === 'WORD_NOT_FOUND' ? `单词 "${word}" 的发音未找到` : `音频下载失败 (${status})`
  return ttsError(message, code, status)
}

function connectionError(error: unknown, word: string, timeoutMs: number): TtsError {
  const reason = error instanceof ServerError ? error.reason : ''
  if (reason === 'TimeoutError') {
    console.error('[TTS] XHR timeout for:', word)
    return ttsError(`音频下载超时 (${timeoutMs / 1000}s)`, 'TIMEOUT')
  }
  if (reason === 'AbortError') {
    console.warn('[TTS] XHR aborted')
    return ttsError('下载已取消', 'ABORTED')
  }
  console.error('[TTS] XHR onerror for:', word)
  return ttsError(`网络连接失败，无法获取 "${word}" 的发音`, 'NETWORK_ERROR')
}
