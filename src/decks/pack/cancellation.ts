import { sleep } from '../../utils/async'

/** How long the import may keep the page's thread to itself. */
const SLICE_MS = 30

export function throwIfAborted(signal?: AbortSignal): void {
  if (signal?.aborted) throw new DOMException('Import cancelled', 'AbortError')
}

/** For long loops: the returned function lets the page paint now and then, and ends a cancelled import. */
export function createCheckpoint(signal?: AbortSignal): () => Promise<void> {
  let sliceStart = performance.now()
  return async () => {
    if (performance.now() - sliceStart > SLICE_MS) {
      await sleep(0)
      sliceStart = performance.now()
    }
    throwIfAborted(signal)
  }
}
