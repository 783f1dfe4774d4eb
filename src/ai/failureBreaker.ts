const FAILURE_LIMIT = 3
const PAUSE_MS = 300_000

/** Leaves a service alone for five minutes once it has failed three times in a row. */
interface FailureBreaker {
  recordFailure: () => void
  isOpen: () => boolean
  reset: () => void
}

export function createFailureBreaker(): FailureBreaker {
  let failures = 0
  let openUntil = 0
  return {
    recordFailure() {
      failures += 1
      if (failures < FAILURE_LIMIT) return
      failures = 0
      openUntil = Date.now() + PAUSE_MS
    },
    isOpen: () => Date.now() < openUntil,
    reset() {
      failures = 0
      openUntil = 0
    },
  }
}
