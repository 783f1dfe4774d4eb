/** Longer than a page takes to show its skeleton, also on a slow phone. */
const CHECK_EVERY_MS = 500

const SKELETON_IN_VIEW = '[data-page-skeleton]:not([inert] *)'

/**
 * Runs `run` once the page in view has its content, whose loading it would slow down on a slow phone.
 * The returned function cancels it.
 */
export function whenPageHasContent(run: () => void): () => void {
  const timer = setInterval(() => {
    if (document.querySelector(SKELETON_IN_VIEW)) return
    clearInterval(timer)
    run()
  }, CHECK_EVERY_MS)
  return () => clearInterval(timer)
}
