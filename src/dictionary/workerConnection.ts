/*
 * Connects the page to the dictionary worker, which is started at the first use. `ensureDictReady`
 * sends `init` and waits for `ready` or `error`; `askWorker` sends its request under an id, by
 * which `handleReply` finds the promise to resolve. A crash ends both kinds of waiting.
 */
import { singleFlight, withTimeout } from '../utils/async'
import { createRequestTable } from '../utils/requestTable'
import {
  type AnswerTo,
  type DictReply,
  emptyAnswer,
  type FieldsOf,
  type RequestType,
} from './worker/protocol'

const DICT_INIT_TIMEOUT_MS = 60_000

const requests = createRequestTable<AnswerTo<RequestType>>()
let worker: Worker | undefined
let ready = false
/**
 * Ends the wait in `ensureDictReady`. It is called for success, error and crash alike, so only
 * `ready` tells which of them it was.
 */
let endReadinessWait: (() => void) | undefined

export function isDictReady(): boolean {
  return ready
}

/** Opens the dictionary and resolves with whether it can be used. */
export const ensureDictReady = singleFlight(async (): Promise<boolean> => {
  if (ready) return true
  const answered = new Promise<void>((resolve) => {
    endReadinessWait = resolve
    dictWorker().postMessage({ type: 'init' })
  })
  // A timeout does not stop the worker. This call then returns false, but a `ready` reply that
  // comes later still sets the flag for the next one.
  await withTimeout(answered, DICT_INIT_TIMEOUT_MS, () =>
    console.warn(`[dictionaryLookup] Worker init timed out after ${DICT_INIT_TIMEOUT_MS}ms`),
  ).catch((error) => console.error('[dictionaryLookup] Worker init error:', error))
  return ready
})

/** Sends a request to the worker. Never rejects: a lost request gets its empty answer. */
export function askWorker<Type extends RequestType>(
  type: Type,
  fields: FieldsOf<Type>,
): Promise<AnswerTo<Type>> {
  const reply = requests.request((id) => dictWorker().postMessage({ ...fields, type, id }))
  return (reply as Promise<AnswerTo<Type>>).catch(() => emptyAnswer(type))
}

function dictWorker(): Worker {
  if (!worker) {
    worker = new Worker(new URL('./worker/dictionary.worker.ts', import.meta.url), {
      type: 'module',
    })
    worker.onmessage = ({ data }: MessageEvent<DictReply>) => handleReply(data)
    worker.onerror = handleCrash
  }
  return worker
}

function handleReply(reply: DictReply): void {
  if (reply.type === 'ready') {
    ready = true
    endReadinessWait?.()
  } else if (reply.type === 'error') {
    console.error('[dictionaryLookup] Worker init error:', reply.message)
    endReadinessWait?.()
  } else {
    requests.resolve(reply.id, reply)
  }
}

function handleCrash(event: Event): void {
  console.error('[dictionaryLookup] Worker onerror:', event)
  if (!ready) {
    // Its script may never have loaded; the next call starts a new worker.
    worker?.terminate()
    worker = undefined
  }
  // A crashed worker may never answer what was sent to it. `askWorker` turns these rejections into
  // empty answers.
  requests.rejectAll(new Error('The dictionary worker failed'))
  endReadinessWait?.()
}
