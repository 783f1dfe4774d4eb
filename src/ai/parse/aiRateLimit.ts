const AI_BUCKET_SIZE = 10
const AI_RATE_PER_MINUTE = 20
const AI_MS_PER_TOKEN = 60_000 / AI_RATE_PER_MINUTE
const AI_RATE_WAIT_MS = 3000

interface Waiter {
  since: number
  waitMs: number
  timer: ReturnType<typeof setTimeout>
  resolve: () => void
  reject: (error: Error) => void
}

/** No token came in time; nothing was sent. */
export class AiLocalRateLimitError extends Error {
  override name = 'AiLocalRateLimitError'
  readonly code = 'RATE_LIMITED_LOCAL'
  readonly retryable = true

  constructor() {
    super('操作太频繁，请稍后重试')
  }
}

// A bucket of tokens for the whole app: it lets a burst of look-ups through, then spaces them.
// The page's own clock runs on when the user sets the phone's.
let tokens = AI_BUCKET_SIZE
let lastRefill = performance.now()
const queue: Waiter[] = []
let drainTimer: ReturnType<typeof setTimeout> | undefined

/** Takes a token if one is free and nobody waits for it. */
export function tryTakeAiToken(): boolean {
  refill()
  if (queue.length > 0 || tokens < 1) return false
  tokens -= 1
  return true
}

/**
 * Waits in line for a token; fails with `AiLocalRateLimitError` when none comes in time. One who cancels
 * leaves the line without a token.
 */
export function acquireAiToken(waitMs = AI_RATE_WAIT_MS, signal?: AbortSignal): Promise<void> {
  if (signal?.aborted) return Promise.reject(cancelled())
  if (tryTakeAiToken()) return Promise.resolve()
  return new Promise((resolve, reject) => {
    const leave = (reason: Error) => {
      const place = queue.indexOf(waiter)
      if (place < 0) return
      queue.splice(place, 1)
      clearTimeout(timer)
      reject(reason)
      serveQueue()
    }
    const timer = setTimeout(() => leave(new AiLocalRateLimitError()), waitMs)
    const waiter: Waiter = { since: performance.now(), waitMs, timer, resolve, reject }
    signal?.addEventListener('abort', () => leave(cancelled()), { once: true })
    queue.push(waiter)
    serveQueue()
  })
}

function cancelled(): Error {
  return new DOMException('The request was cancelled', 'AbortError')
}

function refill(): void {
  const now = performance.now()
  tokens = Math.min(AI_BUCKET_SIZE, tokens + (now - lastRefill) / AI_MS_PER_TOKEN)
  lastRefill = now
}

/** Resolves the waiting requests for which there is a token, and sets a timer for the next one. */
function serveQueue(): void {
  clearTimeout(drainTimer)
  refill()
  while (tokens >= 1 && queue.length > 0) {
    const { timer, since, waitMs, resolve, reject } = queue.shift()!
    clearTimeout(timer)
    if (performance.now() - since >= waitMs) {
      reject(new AiLocalRateLimitError())
    } else {
      tokens -= 1
      resolve()
    }
  }
  if (queue.length === 0) return
  drainTimer = setTimeout(serveQueue, Math.max(1, Math.ceil((1 - tokens) * AI_MS_PER_TOKEN)))
}
