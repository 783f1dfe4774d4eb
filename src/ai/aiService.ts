import { buildSettings } from '../utils/buildSettings'
import { SERVER_ORIGIN } from '../utils/network/serverOrigin'

export const AI_REQUEST_TIMEOUT_MS = 25_000
export const STORY_REQUEST_TIMEOUT_MS = 90_000

/** How much of each text is sent for analysis. */
export const AI_LEMMA_MAX_CHARS = 64
export const AI_SENTENCE_MAX_CHARS = 600
export const AI_SELECTION_MAX_CHARS = 600
export const AI_SNAPSHOT_MAX_CHARS = 1200
/** How much of a snapshot stands beside the sentence, on both sides together. */
export const AI_SURROUNDINGS_CHARS = 600

const AI_RETRY_BASE_MS = 300
const AI_RETRY_JITTER_MS = 300

/** Codes of requests that came too fast, whether the server or this device said so. */
export const RATE_LIMIT_CODES: ReadonlySet<string | undefined> = new Set([
  'RATE_LIMITED',
  'RATE_LIMITED_LOCAL',
])

/** The legs of an analysis: parts that are asked for, and arrive, one by one. */
const AI_SECTIONS = ['word', 'brief', 'sense', 'translate'] as const
export type AiLeg = (typeof AI_SECTIONS)[number]

const QUIZ_STATUSES = ['pending', 'ready', 'partial', 'failed'] as const
type QuizStatus = (typeof QUIZ_STATUSES)[number]

/** A failed AI request; its message is for the user. */
export class AiServiceError extends Error {
  override name = 'AiServiceError'

  constructor(
    message: string,
    /** Whether trying again may help. */
    readonly retryable: boolean,
    readonly code?: string,
    /** Whether no answer came through, which says nothing about the service's health. */
    readonly isNetworkFault = code === 'NETWORK',
  ) {
    super(message)
  }
}

export function isAiEnabled(): boolean {
  return buildSettings.aiEnabled
}

export function aiParseUrl(): string {
  return `${SERVER_ORIGIN}/v1/ai/parse`
}

export function storyUrl(path = '/v1/ai/story'): string {
  return SERVER_ORIGIN + path
}

export function isAiLeg(value: unknown): value is AiLeg {
  return AI_SECTIONS.includes(value as AiLeg)
}

/** The known legs among the wanted ones, in their canonical order. */
export function normalizeAiSections(legs: readonly string[] = ['word', 'translate']): AiLeg[] {
  return AI_SECTIONS.filter((leg) => legs.includes(leg))
}

export function normalizeQuizStatus(value: unknown): QuizStatus {
  return QUIZ_STATUSES.includes(value as QuizStatus) ? (value as QuizStatus) : 'failed'
}

/** Whether the server wants a signed-in user; trying again doesn't help then. */
export function isGateErrorCode(code: string | null | undefined): boolean {
  return code === 'SESSION_REQUIRED' || code === 'NEED_LOGIN'
}

/** The wait before the one retry of a request that came too fast, spread so that devices don't meet. */
export function aiRetryDelayMs(): number {
  return AI_RETRY_BASE_MS + Math.floor(Math.random() * (AI_RETRY_JITTER_MS + 1))
}
