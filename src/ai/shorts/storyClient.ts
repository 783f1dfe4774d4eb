/*
 * Asks the story service for a whole article with its quiz, or for questions about given words
 * alone, and turns the loosely typed answers into the app's own types. Both requests pass through
 * postStoryJson, which refuses to send when AI is off or no words are given, and their quizzes
 * through readQuiz, which drops unusable questions. Failures are expressed as AiServiceError with
 * a flag that tells whether a retry may help.
 */
import type { DailyArticle, StoryQuizItem } from '../../db/schema'
import { isRecord, isText, recordsIn, textOrEmpty } from '../../utils/json'
import type { ServerError } from '../../utils/network/serverRequest'
import { type AiFailures, sendAiRequest } from '../aiRequest'
import {
  AiServiceError,
  isAiEnabled,
  normalizeQuizStatus,
  STORY_REQUEST_TIMEOUT_MS,
  storyUrl,
} from '../aiService'

interface StoryRequest {
  topic: string
  topicLabel?: string
  words: string[]
  minOccur: number
  maxOccur: number
  /** The other words of the article are to be among so many of the most frequent. */
  freqWindow: number
  length: number
  dateKey?: string
}

type StoryQuizResult = Pick<DailyArticle, 'quiz' | 'quizStatus'>

/** The share of an article that the server writes. */
type StoryResult = StoryQuizResult &
  Pick<DailyArticle, 'topicLabel' | 'body' | 'words' | 'hits' | 'positions' | 'missed'>

const MALFORMED = '短文返回内容格式异常'
const TIMED_OUT = '短文生成超时，请重试'

/** By status and code, or by status alone. */
const REFUSALS: Record<string, string> = {
  400: '短文请求参数异常',
  401: '短文服务鉴权失败',
  403: '短文服务鉴权失败',
  429: '短文请求过于频繁，请稍后再试',
  '502 BAD_MODEL_OUTPUT': '这篇没生成成功，请重试',
  '502 QUIZ_FAILED': '题目生成失败，请重试',
  502: '短文上游请求失败，请重试',
  '503 AI_DISABLED': 'AI 暂不可用',
  '503 BUDGET_EXHAUSTED': '短文今日额度已用完',
  503: '短文服务暂不可用',
  504: TIMED_OUT,
}

/**
 * Gives sendAiRequest an error for each kind of failure. Unreadable answers, network errors and
 * timeouts count as retryable; for a refusal, storyRefusal decides by the status.
 */
const FAILURES: AiFailures = {
  refused: storyRefusal,
  unreadable: () => new AiServiceError(MALFORMED, true),
  network: () => new AiServiceError('短文网络请求失败', true),
  timeout: () => new AiServiceError(TIMED_OUT, true),
}

export async function requestStory(request: StoryRequest): Promise<StoryResult> {
  // The two topic fields and the words are taken out to be cleaned up; the remaining fields are
  // sent unchanged.
  const { topic, topicLabel = '', words, ...rest } = request
  const answer = await postStoryJson(storyUrl(), {
    topic: topic.trim(),
    topicLabel: topicLabel.trim(),
    words: words.map(normalizeWord),
    ...rest,
  })
  const body = textOrEmpty(answer.body)
  // The body is the one part that an article cannot do without, so a missing or blank one is a
  // retryable error. The other fields fall back instead: the words to those requested, the rest to
  // empty values.
  if (!body.trim()) throw new AiServiceError(MALFORMED, true)
  return {
    topicLabel: textOrEmpty(answer.topicLabel),
    body,
    words: Array.isArray(answer.words) ? answer.words.filter(isText) : words,
    hits: isRecord(answer.hits) ? (answer.hits as StoryResult['hits']) : {},
    positions: isRecord(answer.positions) ? (answer.positions as StoryResult['positions']) : {},
    missed: recordsIn(answer.missed)
      .map(({ word }) => word)
      .filter(isText),
    ...readQuiz(answer),
  }
}

export async function requestStoryQuiz(
  dateKey: string,
  words: { word: string; sentence: string }[],
): Promise<StoryQuizResult> {
  // Only the words are normalized; each sentence is sent as the caller chose it.
  const answer = await postStoryJson(storyUrl('/v1/ai/story/quiz'), {
    dateKey,
    words: words.map(({ word, sentence }) => ({ word: normalizeWord(word), sentence })),
  })
  return readQuiz(answer)
}

async function postStoryJson<Body extends { words: unknown[] }>(url: string, body: Body) {
  // Both checks come before any traffic, and their errors are not retryable, since the same call
  // would fail again in the same way.
  if (!isAiEnabled()) throw new AiServiceError('AI 未启用', false)
  if (body.words.length === 0) throw new AiServiceError('没有目标词', false)
  const answer = await sendAiRequest({ url, body, timeoutMs: STORY_REQUEST_TIMEOUT_MS }, FAILURES)
  // An answer that is not an object becomes an empty one. requestStory then throws for the missing
  // body, while requestStoryQuiz returns a result without questions.
  return isRecord(answer) ? answer : {}
}

function storyRefusal({ status, code }: ServerError): AiServiceError {
  // Too many requests and server errors may pass with time, so 429 and 503 are retryable, while
  // 400 or 401 are not.
  const retryable = status === 429 || status >= 500
  // The most specific text wins: '502 QUIZ_FAILED' has its own, a 502 with an unlisted code takes
  // that of plain 502, and an unlisted status such as 418 gets the general text with its number.
  // Only a match by code passes the code on to the error.
  const ofCode = REFUSALS[`${status} ${code}`]
  if (ofCode) return new AiServiceError(ofCode, retryable, code)
  return new AiServiceError(REFUSALS[status] ?? `短文请求失败 (${status})`, retryable)
}

function readQuiz({ quiz, quizStatus }: Record<string, unknown>): StoryQuizResult {
  return { quiz: parseStoryQuiz(quiz), quizStatus: normalizeQuizStatus(quizStatus) }
}

/** Drops every question that could not be asked. */
function parseStoryQuiz(value: unknown): StoryQuizItem[] {
  // Fields are first brought into shape, with unusable texts becoming empty, and then whole
  // questions are filtered. One with three options or a blank translation is dropped. The cast of
  // correctIndex proves nothing by itself; the includes check does, and it rejects 4 as well as
  // the text "2", since it compares without converting.
  return recordsIn(value)
    .map((item) => ({
      word: textOrEmpty(item.word),
      options: recordsIn(item.options).map(({ en, zh }) => ({
        en: textOrEmpty(en),
        zh: textOrEmpty(zh),
      })),
      correctIndex: item.correctIndex as number,
    }))
    .filter(
      ({ word, options, correctIndex }) =>
        word &&
        options.length === 4 &&
        options.every(({ en, zh }) => en && zh) &&
        [0, 1, 2, 3].includes(correctIndex),
    )
}

/**
 * Brings words to one form for the server: ' Apple ' becomes 'apple'.
 */
function normalizeWord(word: string): string {
  return word.trim().toLowerCase()
}
