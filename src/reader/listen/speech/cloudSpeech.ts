import { ttsRequestHeaders } from '../../../db/database'
import { getSession } from '../../../platform/account/session'
import { parseJsonRecord } from '../../../utils/json'
import { newRequestId } from '../../../utils/network/request'
import { SERVER_ORIGIN } from '../../../utils/network/serverOrigin'

export const CLOUD_TTS_VOICES = [
  { id: 'female', name: '女声' },
  { id: 'male', name: '男声' },
] as const

export type CloudVoice = (typeof CLOUD_TTS_VOICES)[number]['id']

type CloudTtsErrorCode =
  'AUTH' | 'NOT_IMPLEMENTED' | 'RATE_LIMITED' | 'UPSTREAM' | 'UNKNOWN' | 'NETWORK' | 'INVALID_TEXT'

export class CloudTtsError extends Error {
  override name = 'CloudTtsError'
  constructor(
    readonly code: CloudTtsErrorCode,
    message: string,
  ) {
    super(message)
  }
}

const DEFAULT_CLOUD_VOICE: CloudVoice = 'female'
const CLOUD_TTS_TIMEOUT_MS = 20_000
const CLOUD_TTS_MAX_CHARS = 2000

export function voiceIdOf(index: number): CloudVoice {
  return CLOUD_TTS_VOICES[index]?.id ?? DEFAULT_CLOUD_VOICE
}

export function voiceIndexOf(id: string | null): number {
  return Math.max(
    0,
    CLOUD_TTS_VOICES.findIndex((voice) => voice.id === id),
  )
}

/** Whether the server wants the user to sign in first. */
export function isSignInRefusal(error: unknown): error is CloudTtsError {
  return error instanceof CloudTtsError && error.code === 'AUTH'
}

/** One sentence as MP3; rejects with a `CloudTtsError` only. */
export async function synthesizeCloudSentence(sentence: string, voice: CloudVoice): Promise<Blob> {
  const text = sentence.trim()
  if (!text) throw new CloudTtsError('INVALID_TEXT', '待合成文本为空')
  if (text.length > CLOUD_TTS_MAX_CHARS) {
    const message = `单句过长（${text.length} 字，上限 ${CLOUD_TTS_MAX_CHARS}）`
    throw new CloudTtsError('INVALID_TEXT', message)
  }
  const bytes = await fetchCloudSentenceAudio(buildCloudTtsUrl(text, voice))
  if (bytes.byteLength === 0) throw new CloudTtsError('UPSTREAM', '网关返回了空音频')
  return new Blob([bytes], { type: 'audio/mpeg' })
}

function buildCloudTtsUrl(text: string, voice: CloudVoice): string {
  const query = new URLSearchParams({ text, format: 'mp3', bitrate: '32', voice })
  return `${SERVER_ORIGIN}/v1/tts/sentence?${query}`
}

function cloudTtsHeaders(): Record<string, string> {
  const token = getSession()?.token
  return {
    ...ttsRequestHeaders(),
    'X-Request-Id': newRequestId(),
    ...(token && { Authorization: `Bearer ${token}` }),
  }
}

async function fetchCloudSentenceAudio(url: string): Promise<ArrayBuffer> {
  try {
    const signal = AbortSignal.timeout(CLOUD_TTS_TIMEOUT_MS)
    const response = await fetch(url, { headers: cloudTtsHeaders(), signal })
    if (!response.ok) throw await statusError(response)
    return await response.arrayBuffer()
  } catch (error) {
    throw error instanceof CloudTtsError ? error : new CloudTtsError('NETWORK', networkText(error))
  }
}

async function statusError(response: Response): Promise<CloudTtsError> {
  const { message } = parseJsonRecord(await response.text().catch(() => '')) ?? {}
  const hasMessage = typeof message === 'string' && message.trim() !== ''
  return new CloudTtsError(
    codeOfStatus(response.status),
    hasMessage ? message : `整句合成失败 (${response.status})`,
  )
}

function codeOfStatus(status: number): CloudTtsErrorCode {
  if (status === 401 || status === 403) return 'AUTH'
  if (status === 404) return 'NOT_IMPLEMENTED'
  if (status === 429) return 'RATE_LIMITED'
  return status >= 500 ? 'UPSTREAM' : 'UNKNOWN'
}

function networkText(error: unknown): string {
  const name = error instanceof DOMException ? error.name : ''
  if (name === 'TimeoutError') return `语音合成超时 (${CLOUD_TTS_TIMEOUT_MS / 1000}s)`
  return name === 'AbortError' ? '合成请求已取消' : '网络连接失败，无法合成语音'
}
