/** For a hidden page, which gets no frames. */
const LONGEST_WAIT_MS = 32

/** Lets the page handle input and paint between two slices of long work. */
export function yieldToMain(): Promise<void> {
  return new Promise((resolve) => {
    const hasFrames = typeof requestAnimationFrame === 'function'
    setTimeout(resolve, hasFrames ? LONGEST_WAIT_MS : 0)
    if (hasFrames) requestAnimationFrame(() => resolve())
  })
}

/** Returns a pause for a long loop to await at every step; it yields only once `sliceMs` are used. */
export function createTimeSlicer(sliceMs = 25): () => Promise<void> {
  let sliceStart = performance.now()
  return async () => {
    if (performance.now() - sliceStart < sliceMs) return
    await new Promise((resolve) => setTimeout(resolve))
    sliceStart = performance.now()
  }
}
