import { type AiServiceError, isGateErrorCode, RATE_LIMIT_CODES } from '../aiService'
import { createFailureBreaker } from '../failureBreaker'

// Shared by every lookup, and forgotten at a restart.
const breaker = createFailureBreaker()
let lastMessage: string | null = null

export const isAiCoolingDown = breaker.isOpen

/**
 * A missing sign-in, a network without an answer or a request that came too fast is no reason to
 * leave the service alone.
 */
export function recordAiFailure({ message, code, isNetworkFault }: AiServiceError): void {
  if (isGateErrorCode(code) || isNetworkFault || RATE_LIMIT_CODES.has(code)) return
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
