import { wait } from '../paginator/animation'

/** How long a document that has all of its own content waits for what comes from the web. */
const WEB_WAIT_MS = 4000

/**
 * Waits for the document that a frame has just been pointed at. Pictures from the web can keep a frame
 * loading for minutes; the document is shown without them. A frame that is removed meanwhile never
 * loads, so the caller must be able to give up.
 */
export async function frameLoaded(frame: HTMLIFrameElement): Promise<void> {
  let isLoading = true
  const load = new Promise<void>((resolve) => {
    const end = () => {
      isLoading = false
      resolve()
    }
    frame.addEventListener('load', end, { once: true })
  })
  while (isLoading && frame.isConnected && !lacksOnlyWeb(frame.contentDocument)) {
    await Promise.race([load, wait(100)])
  }
  await Promise.race([load, wait(WEB_WAIT_MS)])
}

function lacksOnlyWeb(doc: Document | null): boolean {
  if (!doc || doc.URL === 'about:blank' || doc.readyState === 'loading') return false
  if (doc.readyState === 'complete') return true
  return [...doc.images].every((image) => image.complete || /^https?:/.test(image.src))
}
