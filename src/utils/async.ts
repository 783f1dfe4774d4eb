export function sleep(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms))
}

/** Settles like `pending`, or after `timeoutMs` with what `onTimeout` returns or throws. */
export async function withTimeout<Value, Late>(
  pending: Promise<Value>,
  timeoutMs: number,
  onTimeout: () => Late,
): Promise<Value | Late> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise((resolve) => {
    timer = setTimeout(resolve, timeoutMs)
  })
  try {
    return await Promise.race([pending, timeout.then(onTimeout)])
  } finally {
    clearTimeout(timer)
  }
}

/**
 * Calls that arrive while `work` runs share its result; the next call after that starts it anew.
 * With `keyOf`, only calls with the same key are shared.
 */
export function singleFlight<Args extends unknown[], Value>(
  work: (...args: Args) => Promise<Value>,
  keyOf?: (...args: Args) => unknown,
): (...args: Args) => Promise<Value> {
  const running = new Map<unknown, Promise<Value>>()
  return (...args) => {
    const key = keyOf?.(...args)
    let flight = running.get(key)
    if (!flight) {
      flight = work(...args).finally(() => running.delete(key))
      running.set(key, flight)
    }
    return flight
  }
}

/** Returns a function that runs its tasks one after another; a failed task doesn't stop the next. */
export function createSerialQueue(): <Value>(task: () => Promise<Value>) => Promise<Value> {
  let last: Promise<unknown> = Promise.resolve()
  return (task) => {
    const result = last.then(task)
    last = result.catch(() => {})
    return result
  }
}

/** One queue for all tabs; for each tab its own where the browser has no locks. */
export function createQueueOfAllTabs(
  name: string,
): <Value>(task: () => Promise<Value>) => Promise<Value> {
  const enqueue = createSerialQueue()
  // Browsers offer them to secure pages only.
  const locks = globalThis.navigator?.locks
  return (task) => enqueue(() => (locks ? locks.request(name, task) : task()))
}

/**
 * Calls share a run only if it begins after them, and one run follows the other: nobody gets an
 * answer that was out of date when they asked.
 */
export function shareNextRun<Value>(work: () => Promise<Value>): () => Promise<Value> {
  const enqueue = createSerialQueue()
  let next: Promise<Value> | undefined
  return () => {
    next ??= enqueue(() => {
      next = undefined
      return work()
    })
    return next
  }
}
