/**
 * Throws an `AbortError` once the signal has aborted; without a signal, nothing happens.
 */
export function throwIfAborted(signal?: AbortSignal): void {
  if (signal?.aborted) throw new DOMException('Import cancelled', 'AbortError')
}
