/*
 * Fetches the spoken audio of one sentence from the server and turns each way this can fail into a
 * coded error. The text is checked before any request is made, and the answer is checked before it
 * becomes a Blob. Storing the audio and trying again are left to the callers. Two helpers
 * translate between a voice's id and its position in the list.
 */
import { buildSettings } from '../../../utils/buildSettings'
import { newRequestId } from '../../../utils/network/request'
import { SERVER_ORIGIN } from '../../../utils/network/serverOrigin'
import { ServerError, serverRequest } from '../../../utils/network/serverRequest'
import { formatCount } from '../../../utils/text/formatCount'

export const CLOUD_TTS_VOICES = [
  { id: 'female', name: '女声' },
  { id: 'male', name: '男声' },
] as const

export type CloudVoice = (typeof CLOUD_TTS_VOICES)[number]['id']

/**
 * `speakSentence.ts` acts on two of these: "AUTH" starts no cooldown and keeps the system voice
 * silent, and "NETWORK" is asked again for a while.
 */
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

const NETWORK_TEXTS: Partial<Record<string, string>> = {
  TimeoutError: `语音合成超时 (${CLOUD_TTS_TIMEOUT_MS / 1000}s)`,
  AbortError: '合成请求已取消',
}

export function voiceIdOf(index: number): CloudVoice {
  return CLOUD_TTS_VOICES[index]?.id ?? DEFAULT_CLOUD_VOICE
}

/**
 * An unknown id gives the first voice, while `voiceIdOf` falls back to `DEFAULT_CLOUD_VOICE`; the
 * two agree only as long as that voice heads the list.
 */
export function voiceIndexOf(id: string | null): number {
  return Math.max(
    0,
    CLOUD_TTS_VOICES.findIndex((voice) => voice.id === id),
  )
}

/** One sentence as MP3; rejects with a `CloudTtsError` only. */
export async function synthesizeCloudSentence(sentence: string, voice: CloudVoice): Promise<Blob> {
  const text = sentence.trim()
  if (!text) throw new CloudTtsError('INVALID_TEXT', '待合成文本为空')
  if (text.length > CLOUD_TTS_MAX_CHARS) {
    const message = `单句过长（${formatCount(text.length)} 字，上限 ${formatCount(CLOUD_TTS_MAX_CHARS)}）`
    throw new CloudTtsError('INVALID_TEXT', message)
  }
  const bytes = await fetchCloudSentenceAudio(buildCloudTtsUrl(text, voice))
  // An empty clip would otherwise be stored by the sentence cache and found again each time.
  if (bytes.byteLength === 0) throw new CloudTtsError('UPSTREAM', '网关返回了空音频')
  return new Blob([bytes], { type: 'audio/mpeg' })
}

function buildCloudTtsUrl(text: string, voice: CloudVoice): string {
  const query = new URLSearchParams({ text, format: 'mp3', bitrate: '32', voice })
  return `${SERVER_ORIGIN}/v1/tts/sentence?${query}`
}

async function fetchCloudSentenceAudio(url: string): Promise<ArrayBuffer> {
  try {
    // Without `await` here a rejection would bypass the catch below.
    return await serverRequest(url, {
      session: true,
      appToken: buildSettings.speechAppToken,
      headers: { 'X-Request-Id': newRequestId() },
      timeoutMs: CLOUD_TTS_TIMEOUT_MS,
      read: (response) => response.arrayBuffer(),
    })
  } catch (error) {
    // An error of another kind has no status and so ends as "NETWORK", like a request that got no
    // answer.
    const { status = 0, reason = '', answer } = error instanceof ServerError ? error : {}
    if (status === 0)
      throw new CloudTtsError('NETWORK', NETWORK_TEXTS[reason] ?? '网络连接失败，无法合成语音')
    // A blank message counts as none, and the text with the status is used.
    const message = answer?.message?.trim() && answer.message
    throw new CloudTtsError(codeOfStatus(status), message || `整句合成失败 (${status})`)
  }
}

/**
 * 503 gives "UPSTREAM"; a 400 matches no case and gives "UNKNOWN".
 */
function codeOfStatus(status: number): CloudTtsErrorCode {
  if (status === 401 || status === 403) return 'AUTH'
  if (status === 404) return 'NOT_IMPLEMENTED'
  if (status === 429) return 'RATE_LIMITED'
  return status >= 500 ? 'UPSTREAM' : 'UNKNOWN'
}
