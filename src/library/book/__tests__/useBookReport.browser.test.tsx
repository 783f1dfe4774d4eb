/*
 * Mounts the report hook in a browser page on top of the real database and detail cache, with the
 * analysis run replaced by a function that each test supplies. A test stores the records it needs,
 * renders the small Report button and reads the outcome from its text. The spy's call count then
 * tells how many runs were started. The tests share the module-level bookId, which has to be
 * raised before anything is stored.
 */
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { db } from '../../../db/database'
import { useCachedLiveValue } from '../../../platform/prefetch/useCachedLiveValue'
import { ANALYZER_VERSION } from '../../../vocab/book/lemmaProfile'
import { triggerBookAnalysis } from '../../../vocab/bookAnalysis'
import { loadCocaFrequency } from '../../../vocab/cocaFrequency'
import { bookDetailCache } from '../bookDetailCache'
import { useBookReport } from '../useBookReport'

vi.mock('../../../vocab/bookAnalysis', { spy: true })
const trigger = vi.mocked(triggerBookAnalysis)

/**
 * Cached details and running analyses are keyed by book id, so a new id for each test keeps those
 * of an earlier test out of the next.
 */
let bookId = 0
beforeEach(async () => {
  bookId += 1
  trigger.mockReset()
  await loadCocaFrequency()
})

/**
 * Plays the part of a finished run: it writes the record and resolves to true. With 0 words
 * totalTokens is still 5, so isAnalysisUsable rejects the record as text in which no word was
 * known.
 */
async function storeAnalysis(words: number, analyzerVersion = ANALYZER_VERSION, totalTokens = 5) {
  await db.bookAnalysis.put({
    bookId,
    totalTokens,
    uniqueLemmaCount: words,
    lemmaFreq: words ? { river: words } : {},
    sectionCount: 1,
    analyzedAt: 1,
    analyzerVersion,
  })
  return true
}

function Report() {
  const { ready, analysis, error, retry } = useBookReport(
    useCachedLiveValue(bookDetailCache, bookId) ?? {},
  )
  return (
    <button type="button" onClick={retry}>
      {error ?? (ready ? `version ${analysis?.analyzerVersion}` : 'waiting')}
    </button>
  )
}

/**
 * The book is stored before the render, so the first load already finds it.
 */
async function showReport(fileDropped = false) {
  const book = { title: 'A', author: 'B', coverUrl: '', filename: 'a.txt', size: 1, addedAt: 1 }
  await db.books.put({ ...book, id: bookId, data: new Blob(['x']), fileDropped })
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  onTestFinished(() => root.unmount())
  root.render(<Report />)
  return page.getByRole('button')
}

// Both rows start from version 8. With a file, one run replaces it by the current version; without
// one, the old record is shown as it is.
test.each([
  { fileDropped: false, version: ANALYZER_VERSION, runs: 1 },
  { fileDropped: true, version: 8, runs: 0 },
])('an old analysis is made again only from a file: %j', async ({ fileDropped, version, runs }) => {
  await storeAnalysis(5, 8)
  trigger.mockImplementation(() => storeAnalysis(5))
  await expect.element(await showReport(fileDropped)).toHaveTextContent(`version ${version}`)
  expect(trigger).toHaveBeenCalledTimes(runs)
})

// Three calls are the first run and two repeats. The first row relies on the dictionary not being
// ready, since otherwise a successful run without words would end the loop after one call.
test.each([
  ['finds no words', () => storeAnalysis(0), '书籍词汇提取失败'],
  ['fails', async () => false, '书籍词汇分析失败'],
])('a run that %s is repeated twice', async (_, run, message) => {
  trigger.mockImplementation(run)
  await expect.element(await showReport()).toHaveTextContent(message)
  expect(trigger).toHaveBeenCalledTimes(3)
})

test('a retry after the time-out joins the run that is still going', async () => {
  // Recording the timers lets the test fire the 30-second time-out by hand instead of waiting for
  // it.
  const timers = vi.spyOn(window, 'setTimeout')
  let finish = () => {}
  const slow = new Promise<void>((resolve) => {
    finish = resolve
  })
  trigger.mockImplementation(() => slow.then(() => storeAnalysis(5)))
  const report = await showReport()
  await expect.poll(() => trigger.mock.calls.length).toBe(1)

  const [timeOut] = timers.mock.calls.find(([, delay]) => delay === 30_000)!
  timeOut()
  await expect.element(report).toHaveTextContent('分析超时')
  // The first run is still held open by the slow promise, so this retry must attach to it. That is
  // why the count at the end is still 1.
  await report.click()
  await expect.element(report).toHaveTextContent('waiting')
  finish()
  await expect.element(report).toHaveTextContent(`version ${ANALYZER_VERSION}`)
  expect(trigger).toHaveBeenCalledTimes(1)
})
