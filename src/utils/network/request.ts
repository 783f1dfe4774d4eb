import { withTimeout } from '../async'

export const DEFAULT_FETCH_TIMEOUT_MS = 15_000

/** Within this time a short answer has been read to its end, or its connection has died halfway. */
export const SHORT_ANSWER_MS = 30_000

/** A download may be slow, but one that is silent for this long has died. */
const STALL_TIMEOUT_MS = 30_000

/**
 * A request that is aborted when its answer does not begin in time, or when the caller's own signal
 * says so. Reading a long answer afterwards may take longer.
 */
export async function fetchWithTimeout(
  url: string,
  { signal, ...init }: RequestInit = {},
  timeoutMs = DEFAULT_FETCH_TIMEOUT_MS,
): Promise<Response> {
  const controller = new AbortController()
  const cancel = () => controller.abort(signal?.reason)
  if (signal?.aborted) cancel()
  signal?.addEventListener('abort', cancel, { once: true })
  const timer = setTimeout(() => controller.abort(), timeoutMs)
  try {
    return await fetch(url, { ...init, signal: controller.signal })
  } finally {
    clearTimeout(timer)
  }
}

/** A whole download, however long it takes. Rejects when its chunks stop coming. */
export async function readLongBody(response: Response): Promise<Uint8Array<ArrayBuffer>[]> {
  const chunks: Uint8Array<ArrayBuffer>[] = []
  for await (const chunk of longBodyChunks(response)) chunks.push(chunk)
  return chunks
}

/** The chunks of a long download as they come. */
export async function* longBodyChunks({
  body,
}: Response): AsyncGenerator<Uint8Array<ArrayBuffer>, void> {
  if (!body) return
  const reader = body.getReader()
  for (;;) {
    const read = await withTimeout(reader.read(), STALL_TIMEOUT_MS, () => null)
    if (!read) {
      void reader.cancel()
      throw new Error('The download has stalled')
    }
    if (read.done) return
    yield read.value
  }
}

/** Names one request to the server: the time and up to ten random characters, both in base 36. */
export function newRequestId(): string {
  return `${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 12)}`
}
