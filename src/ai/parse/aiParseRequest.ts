import { sleep } from '../../utils/async'
import { clipTrimmed, isRecord, textOrEmpty } from '../../utils/json'
import { type ContextSnapshot, cutSnapshot } from '../../utils/markup/contextSnapshot'
import { newRequestId } from '../../utils/network/request'
import type { ServerError } from '../../utils/network/serverRequest'
import { findPassage } from '../../utils/text/findPassage'
import { type AiFailures, sendAiRequest } from '../aiRequest'
import {
  AI_LEMMA_MAX_CHARS,
  AI_REQUEST_TIMEOUT_MS,
  AI_SELECTION_MAX_CHARS,
  AI_SENTENCE_MAX_CHARS,
  AI_SNAPSHOT_MAX_CHARS,
  AI_SURROUNDINGS_CHARS,
  AiServiceError,
  aiParseUrl,
  aiRetryDelayMs,
  isAiEnabled,
} from '../aiService'
import { splitSentences } from '../grammar/splitSentences'
import type { AiParseAnswer, AiParseRequest } from './aiParseTypes'
import { AiLocalRateLimitError, acquireAiToken } from './aiRateLimit'

export const PARSE_FAILURES: AiFailures = {
  refused: parseRefusal,
  unreadable: () => new AiServiceError('AI 返回内容无法解析', true),
  aborted: () => new AiServiceError('AI 请求已取消', true),
  network() {
    console.error('[AI] XHR onerror')
    return new AiServiceError('网络连接失败，无法获取 AI 解析', true, 'NETWORK')
  },
  timeout({ isCutOff }) {
    console.error('[AI] XHR timeout')
    return new AiServiceError('AI 解析超时，请重试', true, undefined, !isCutOff)
  },
}

/** The analysis as one JSON answer, for a later caller without a stream. A busy gateway gets a second try. */
export async function requestAiParse(request: AiParseRequest): Promise<AiParseAnswer> {
  checkAiParseRequest(request)
  const body = buildAiParseBody(request)
  const requestId = newRequestId()
  for (let attempt = 1; ; attempt++) {
    await awaitAiRateLimit()
    try {
      const answer = await postAiParse(aiParseUrl(), body, AI_REQUEST_TIMEOUT_MS, requestId)
      return parseAiDonePayload(answer)
    } catch (error) {
      if (!(error instanceof AiServiceError) || error.code !== 'RATE_LIMITED') throw error
      if (attempt > 1) throw new AiServiceError('服务繁忙，请稍后重试', true, 'RATE_LIMITED')
    }
    await sleep(aiRetryDelayMs())
  }
}

/** Throws when AI is switched off or there is no sentence to analyse. */
export function checkAiParseRequest({ sentence }: AiParseRequest): void {
  if (!isAiEnabled()) throw new AiServiceError('AI 未启用', false)
  if (!sentence.trim()) throw new AiServiceError('没有可分析的句子', false)
}

export function buildAiParseBody(request: AiParseRequest) {
  const { mode, legs, snapshot } = request
  const inflection = clipTrimmed(request.inflection, AI_LEMMA_MAX_CHARS)
  const selection = translatedPart(request.selection ?? '')
  return {
    lemma: clipTrimmed(request.lemma, AI_LEMMA_MAX_CHARS),
    sentence: clipTrimmed(request.sentence, AI_SENTENCE_MAX_CHARS),
    ...(inflection && { inflection }),
    ...(selection && { selection }),
    ...(mode && { mode }),
    ...(legs?.length ? { legs } : undefined),
    ...(snapshot?.snapshotText && {
      snapshot: surroundingsOf(selection || request.sentence, snapshot),
    }),
  }
}

/** As many sentences from the beginning of a passage as one request has room for. */
export function translatedPart(passage: string): string {
  const text = passage.trim()
  if (text.length <= AI_SELECTION_MAX_CHARS) return text
  let part = ''
  for (const sentence of splitSentences(text)) {
    const longer = part ? `${part} ${sentence}` : sentence
    if (longer.length > AI_SELECTION_MAX_CHARS) break
    part = longer
  }
  // Of a single sentence that is too long, as many words.
  const wordEnd = text.lastIndexOf(' ', AI_SELECTION_MAX_CHARS)
  return part || text.slice(0, wordEnd > 0 ? wordEnd : AI_SELECTION_MAX_CHARS)
}

/** What stands around a passage; a snapshot can begin pages before it. */
function surroundingsOf(passage: string, snapshot: ContextSnapshot) {
  const { snapshotText: whole, hlStart } = snapshot
  const paragraph = { start: hlStart, end: whole.length }
  const { start, end } = findPassage(whole, passage, paragraph) ??
    findPassage(whole, passage) ?? { start: hlStart, end: hlStart }
  const { snapshotText: text, ...paragraphPlace } = cutSnapshot(
    snapshot,
    { start, end },
    Math.min(end - start + AI_SURROUNDINGS_CHARS, AI_SNAPSHOT_MAX_CHARS),
  )
  return { text, ...paragraphPlace }
}

/** Waits until this device may send another analysis; fails when that takes too long. */
export async function awaitAiRateLimit(signal?: AbortSignal): Promise<void> {
  try {
    await acquireAiToken(undefined, signal)
  } catch (error) {
    if (!(error instanceof AiLocalRateLimitError)) throw aiCancelledError()
    throw new AiServiceError(error.message, error.retryable, error.code)
  }
}

/** Sends an analysis request and returns its parsed answer; fails with `AiServiceError` only. */
export function postAiParse(
  url: string,
  body: unknown,
  timeoutMs: number,
  requestId: string,
): Promise<unknown> {
  return sendAiRequest({ url, body, timeoutMs, requestId }, PARSE_FAILURES)
}

/** Reads a JSON answer, which must hold all three texts. */
export function parseAiDonePayload(value: unknown): AiParseAnswer {
  const fields = isRecord(value) ? value : {}
  const texts = [fields.meaning, fields.wordSense, fields.sentenceTranslation]
  if (texts.some((text) => typeof text !== 'string')) throw aiFormatError()
  return toAiParseAnswer(fields)
}

export function toAiParseAnswer(fields: Record<string, unknown>): AiParseAnswer {
  return {
    pos: textOrEmpty(fields.pos),
    meaning: textOrEmpty(fields.meaning),
    wordSense: textOrEmpty(fields.wordSense),
    sentenceTranslation: textOrEmpty(fields.sentenceTranslation),
  }
}

export function aiCancelledError(): AiServiceError {
  return new AiServiceError('AI 请求已取消', true, 'ABORTED')
}

export function aiFormatError(): AiServiceError {
  return new AiServiceError('AI 返回内容格式异常', true)
}

function parseRefusal({ status, code, answer }: ServerError): AiServiceError {
  switch (status) {
    case 400:
      return new AiServiceError('AI 请求参数异常', false)
    case 401:
    case 403:
      return new AiServiceError('AI 服务鉴权失败', false)
    case 429:
      return new AiServiceError('AI 请求过于频繁，请稍后再试', true)
    case 502:
      return new AiServiceError('AI 上游请求失败，请重试', true)
    case 503:
      // An answer without the service's own words comes from a gateway that is under load.
      if (!answer) return new AiServiceError('操作太频繁，请稍后重试', true, 'RATE_LIMITED')
      if (code === 'AI_DISABLED') return new AiServiceError('AI 暂不可用', true)
      if (code === 'BUDGET_EXHAUSTED') return new AiServiceError('AI 今日额度已用完', true)
      return new AiServiceError('AI 服务暂不可用', true)
    case 504:
      return new AiServiceError('AI 解析超时，请重试', true)
    default:
      return new AiServiceError(`AI 请求失败 (${status})`, status >= 500)
  }
}
