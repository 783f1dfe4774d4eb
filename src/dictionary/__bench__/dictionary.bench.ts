/*
 * Measures the dictionary beside the least the browser itself needs for the same kind of work.
 * Requests are set against an empty message to a worker, and a start against a worker that merely
 * opens the stored files. In each benchmark `ours` is the dictionary's part and `bare` the
 * comparison. The request benchmarks share the `echo` worker, which setup creates and teardown
 * ends.
 */
import type { Bench } from '../../../scripts/bench/bench'
import { ensureDictReady, lookupPhrase, lookupWord, suggestWords } from '../dictionaryClient'

const ECHO = 'onmessage = () => postMessage(0)'
/**
 * Reads at most the first 8192 bytes of each file and answers after the last, so it measures
 * opening the files and not reading them whole.
 */
const READ_STORED_FILES = `onmessage = async () => {
  const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('nuvik-dict')
  for await (const file of folder.values()) await (await file.getFile()).slice(0, 8192).arrayBuffer()
  postMessage(0)
}`

let echo: Worker

function workerOf(script: string): Worker {
  return new Worker(URL.createObjectURL(new Blob([script], { type: 'text/javascript' })))
}

/**
 * The first message back ends the wait, whatever it holds. The two scripts above ignore the data
 * they are sent.
 */
function roundTrip(worker: Worker): Promise<unknown> {
  return new Promise((resolve) => {
    worker.onmessage = resolve
    worker.postMessage({ type: 'init' })
  })
}

/**
 * Ending the worker belongs to the measured round, and the next round starts with a new one.
 */
async function startAndEnd(worker: Worker): Promise<void> {
  await roundTrip(worker)
  worker.terminate()
}

function besideEmptyRoundTrip(name: string, ours: () => unknown): Bench {
  return {
    name: `dictionary: ${name}, beside an empty round trip to a worker`,
    rounds: 100,
    async setup() {
      // The dictionary is made ready here, so that its opening isn't counted in the first round.
      echo = workerOf(ECHO)
      await ensureDictReady()
    },
    ours,
    bare: () => roundTrip(echo),
    teardown: async () => echo.terminate(),
  }
}

// The start comes first: once the page's own worker is open, it holds the stored file.
export const benches: Bench[] = [
  {
    name: 'dictionary: from a second start to ready, beside a worker that opens the stored files',
    ours: () =>
      startAndEnd(
        new Worker(new URL('../worker/dictionary.worker.ts', import.meta.url), { type: 'module' }),
      ),
    bare: () => startAndEnd(workerOf(READ_STORED_FILES)),
  },
  besideEmptyRoundTrip('a look-up', () => lookupWord('running')),
  besideEmptyRoundTrip('completions', () => suggestWords('con')),
  besideEmptyRoundTrip('near spellings', () => suggestWords('seperete')),
  besideEmptyRoundTrip('a Chinese search', () => suggestWords('学习')),
  besideEmptyRoundTrip('the phrases around a word', () =>
    lookupPhrase({
      mode: 'word',
      selection: 'picked',
      sentence: 'He picked it up, took off his coat and made up his mind.',
    }),
  ),
]
