import { isGateErrorCode, RATE_LIMIT_CODES } from '../aiService'
import { createFailureBreaker } from '../failureBreaker'

// Shared by every lookup, and forgotten at a restart.
const breaker = createFailureBreaker()
let lastMessage: string | null = null

export const isAiCoolingDown = breaker.isOpen

/**
 * A missing sign-in, a lost network or a request that came too fast says nothing about the service's
 * health, and is no reason to leave it alone.
 */
export function recordAiFailure(message: string, code?: string): void {
  if (isGateErrorCode(code) || code === 'NETWORK' || RATE_LIMIT_CODES.has(code)) return
  lastMessage = message
  breaker.recordFailure()
}

export function lastAiFailureMessage(): string | null {
  return lastMessage
}

export function resetAiFailures(): void {
  breaker.reset()
  lastMessage = null
}
