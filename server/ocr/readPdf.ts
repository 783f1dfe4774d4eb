import { Worker } from 'node:worker_threads'

export interface PdfPage {
  /** With the page's own line breaks. */
  text: string
  /** From 0 to 100; only for a page that was recognised from its picture. */
  confidence?: number
}

interface PdfContent {
  pageCount: number
  pages: PdfPage[]
}

const PAGE_TIMEOUT_MS = 100_000

/** 0 for a file that is locked, cut or no PDF. */
export function countPdfPages(bytes: Uint8Array): Promise<number> {
  return runWorker(bytes, false).then(
    ({ pageCount }) => pageCount,
    () => 0,
  )
}

export async function readPdfPages(bytes: Uint8Array, signal: AbortSignal): Promise<PdfPage[]> {
  return (await runWorker(bytes, true, signal)).pages
}

/** A thread for each file: its memory goes with it, and one that hangs can be ended. */
function runWorker(
  bytes: Uint8Array,
  wantsText: boolean,
  signal?: AbortSignal,
): Promise<PdfContent> {
  const worker = new Worker(new URL('./pdf.worker.mjs', import.meta.url), {
    workerData: { bytes, wantsText },
    execArgv: [],
  })
  const stop = () => worker.terminate()
  const watchdog = setTimeout(stop, PAGE_TIMEOUT_MS)
  signal?.addEventListener('abort', stop)
  return new Promise<PdfContent>((resolve, reject) => {
    const content: PdfContent = { pageCount: 0, pages: [] }
    worker.on('message', (message: { pageCount: number } | { page: PdfPage }) => {
      watchdog.refresh()
      if ('page' in message) content.pages.push(message.page)
      else content.pageCount = message.pageCount
      if (!wantsText || content.pages.length === content.pageCount) resolve(content)
    })
    worker.on('error', reject)
    worker.on('exit', () => reject(new Error('The PDF reader was stopped')))
  }).finally(() => {
    clearTimeout(watchdog)
    stop()
  })
}
