/*
 * Sends one sentence to the server's grammar endpoint and turns the answer into a
 * `GrammarAnalysis`. Unusable input and switched-off AI are refused before anything is sent.
 * Failures of the exchange go through `GRAMMAR_FAILURES`, which makes an `AiServiceError` with a
 * message for the reader and a flag for whether retrying may help. A successful answer is checked
 * field by field, and one without a usable tree yields a root without children.
 */
import { isRecord, numberOrZero, textOrEmpty } from '../../utils/json'
import { SERVER_ORIGIN } from '../../utils/network/serverOrigin'
import type { ServerError } from '../../utils/network/serverRequest'
import { type AiFailures, sendAiRequest } from '../aiRequest'
import { AiServiceError, isAiEnabled } from '../aiService'
import { GRAMMAR_SENTENCE_MAX, type GrammarAnalysis, normalizeGrammarTree } from './grammarTree'

export const GRAMMAR_NEEDS_AI = '需配置 AI 后才能分析句式'

const GRAMMAR_REQUEST_TIMEOUT_MS = 35_000

const GRAMMAR_FAILURES: AiFailures = {
  refused: grammarRefusal,
  unreadable: () => new AiServiceError('语法分析返回无法解析', true),
  network: () => new AiServiceError('网络异常，语法分析失败', true, 'NETWORK'),
  timeout: ({ isCutOff }) => new AiServiceError('语法分析超时，请重试', true, undefined, !isCutOff),
}

const REFUSALS: Record<number, [message: string, retryable: boolean]> = {
  400: ['语法分析请求参数异常', false],
  401: ['语法分析鉴权失败', false],
  403: ['语法分析鉴权失败', false],
  429: ['语法分析请求过于频繁，请稍后再试', true],
  502: ['AI 上游请求失败，请重试', true],
  503: ['语法分析暂不可用', true],
  504: ['语法分析超时，请重试', true],
}

/** Has the server break a sentence into its constituents; fails with `AiServiceError` only. */
export async function requestGrammarAnalysis(text: string): Promise<GrammarAnalysis> {
  // Trimmed first, because the length limit and the tree's offsets count from this text; callers
  // must use the same trimmed sentence with the result.
  const sentence = text.trim()
  if (!isAiEnabled()) throw new AiServiceError(GRAMMAR_NEEDS_AI, false, 'AI_DISABLED')
  if (!sentence) throw new AiServiceError('没有可分析的句子', false, 'INVALID_INPUT')
  if (sentence.length > GRAMMAR_SENTENCE_MAX) {
    throw new AiServiceError('句子过长，无法分析', false, 'INVALID_INPUT')
  }
  const answer = await sendAiRequest(
    {
      url: `${SERVER_ORIGIN}/v1/ai/grammar`,
      body: { sentence },
      timeoutMs: GRAMMAR_REQUEST_TIMEOUT_MS,
    },
    GRAMMAR_FAILURES,
  )
  return toGrammarAnalysis(sentence, isRecord(answer) ? answer : {})
}

function grammarRefusal({ status, answer }: ServerError): AiServiceError {
  const code = answer?.code
  // Checked before the table, whose entry for 503 allows a retry; a spent daily budget doesn't.
  if (status === 503 && code === 'BUDGET_EXHAUSTED') {
    return new AiServiceError('今日语法分析次数已用完', false, code)
  }
  // Statuses outside the table may be retried from 500 up: 500 yes, 404 no.
  const [message, retryable] = REFUSALS[status] ?? [`语法分析失败 (${status})`, status >= 500]
  return new AiServiceError(message, retryable, code)
}

/**
 * Without a `stats` object the field is left out, which `clauseGroupTexts` takes as nothing
 * dropped.
 */
function toGrammarAnalysis(sentence: string, answer: Record<string, unknown>): GrammarAnalysis {
  const { stats } = answer
  return {
    summary: textOrEmpty(answer.summary).trim(),
    translation: textOrEmpty(answer.translation).trim(),
    promptVersion: numberOrZero(answer.promptVersion),
    model: textOrEmpty(answer.model),
    tree: normalizeGrammarTree(sentence, answer.tree),
    ...(isRecord(stats) && {
      stats: {
        nodes: numberOrZero(stats.nodes),
        kept: numberOrZero(stats.kept),
        dropped: numberOrZero(stats.dropped),
      },
    }),
  }
}
