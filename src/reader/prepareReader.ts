import { startFrameAhead } from './host/parkedFrames'
import { holdReaderPage } from './host/readerPage'
import { sendTableAhead } from './marks/useTierColors'

/** Loads and starts in a quiet moment what the first book would otherwise have to wait for. */
export async function prepareReader(): Promise<void> {
  await holdReaderPage()
  const frame = startFrameAhead()
  frame?.addEventListener('load', () => sendTableAhead(frame).catch(() => {}), { once: true })
}
