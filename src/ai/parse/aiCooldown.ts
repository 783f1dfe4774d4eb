import { isGateErrorCode, RATE_LIMIT_CODES } from '../aiService'
import { createFailureBreaker } from '../failureBreaker'

// Shared by every lookup, and forgotten at a restart.
const breaker = createFailureBreaker()
let lastMessage: string | null = null

export const isAiCoolingDown = breaker.isOpen

/** A missing sign-in or a request that came too fast says nothing about the service's health. */
export function recordAiFailure(message: string, code?: string): void {
  lastMessage = message
  if (!isGateErrorCode(code) && !RATE_LIMIT_CODES.has(code)) breaker.recordFailure()
}

export function lastAiFailureMessage(): string | null {
  return lastMessage
}

export function resetAiFailures(): void {
  breaker.reset()
  lastMessage = null
}
