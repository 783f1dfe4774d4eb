// Reads one PDF and ends. Posts its page count and then, when asked for the text, each page.
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { parentPort, workerData } from 'node:worker_threads'
import { PDFiumLibrary } from '@hyzyla/pdfium'

const DOTS_PER_POINT = 200 / 72
const LONGEST_SIDE = 3000

/** @type {Promise<import('tesseract.js').Worker> | undefined} */
let recognizer

const pdf = await (await PDFiumLibrary.init()).loadDocument(workerData.bytes)
parentPort?.postMessage({ pageCount: pdf.getPageCount() })
if (workerData.wantsText) {
  for (const page of pdf.pages()) {
    // The text layer first: rendering closes the page.
    const text = page.getText()
    parentPort?.postMessage({ page: text.trim() ? { text } : await recognize(page) })
  }
  await (await recognizer)?.terminate()
}

/** @param {import('@hyzyla/pdfium').PDFiumPage} page */
async function recognize(page) {
  const { originalWidth, originalHeight } = page.getOriginalSize()
  const scale = Math.min(DOTS_PER_POINT, LONGEST_SIDE / Math.max(originalWidth, originalHeight))
  const { width, height, data } = await page.render({ scale, colorSpace: 'Gray', render: 'bitmap' })
  // This header makes the grey bytes a PGM picture.
  const picture = Buffer.concat([Buffer.from(`P5\n${width} ${height}\n255\n`), data])
  recognizer ??= startRecognizer()
  const { text, confidence } = (await (await recognizer).recognize(picture)).data
  return { text, confidence }
}

async function startRecognizer() {
  const { createWorker, OEM, PSM } = (await import('tesseract.js')).default
  const dataFolder = dirname(createRequire(import.meta.url).resolve('@tesseract.js-data/eng'))
  const worker = await createWorker('eng', OEM.LSTM_ONLY, {
    langPath: join(dataFolder, '4.0.0_best_int'),
    cacheMethod: 'none',
  })
  // The default mode reads across columns.
  await worker.setParameters({ tessedit_pageseg_mode: PSM.AUTO, user_defined_dpi: '200' })
  return worker
}
