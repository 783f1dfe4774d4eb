import { createSerialQueue } from '../../utils/async'
import { createRequestTable } from '../../utils/requestTable'
import { createEmitter } from '../../utils/store'
import type {
  MdictAnswer,
  MdictEntry,
  MdictInfo,
  MdictQuery,
  MdictReply,
  MdictRequest,
  MdictResource,
} from './mdictProtocol'
import { UNKNOWN_MIME_TYPE } from './resourceNames'

type AnswerTo<Query extends MdictQuery> = Extract<MdictAnswer, { type: `${Query['type']}Result` }>

let worker: Worker | undefined
let info: MdictInfo | null = null
/** The load that waits for the worker; its replies carry no id, so loads take turns. */
let runningLoad: { resolve: (info: MdictInfo) => void; reject: (error: Error) => void } | undefined
const inTurn = createSerialQueue()
const requests = createRequestTable<MdictAnswer>()
const infoChanges = createEmitter<[MdictInfo | null]>((error) => console.warn('[mdict]', error))

/** Makes a dictionary the loaded one. After a failure the former dictionary is still loaded. */
export function loadMdict(mdx: File, mdd: File | null = null): Promise<MdictInfo> {
  return inTurn(
    () =>
      new Promise((resolve, reject) => {
        runningLoad = { resolve, reject }
        post({ type: 'init', mdx, mdd, mdxName: mdx.name })
      }),
  )
}

export function unloadMdict(): void {
  endWorker(new Error('词典已卸载'))
}

export function getMdictInfo(): MdictInfo | null {
  return info
}

export function isMdictLoaded(): boolean {
  return info !== null
}

/** Calls `listener` at once and after every load and unload; returns the remover. */
export function onMdictInfoChange(listener: (info: MdictInfo | null) => void): () => void {
  listener(info)
  return infoChanges.subscribe(listener)
}

export async function lookupMdict(word: string): Promise<MdictEntry | null> {
  return info && (await ask({ type: 'lookup', word })).entry
}

/**
 * Headwords that start with `prefix`; for a later search that suggests them.
 * @public
 */
export async function prefixMdict(prefix: string, limit = 20): Promise<string[]> {
  return info ? (await ask({ type: 'prefix', prefix, limit })).words : []
}

export async function getMdictResource(name: string): Promise<MdictResource> {
  return info ? ask({ type: 'resource', name }) : missingResource(name)
}

export async function getMdictResources(names: string[]): Promise<MdictResource[]> {
  if (!info || names.length === 0) return names.map(missingResource)
  return (await ask({ type: 'resources', names })).items
}

function missingResource(name: string): MdictResource {
  return { name, mime: UNKNOWN_MIME_TYPE, bytes: null }
}

function ask<Query extends MdictQuery>(query: Query): Promise<AnswerTo<Query>> {
  return requests.request((id) => post({ ...query, id })) as Promise<AnswerTo<Query>>
}

function post(request: MdictRequest): void {
  if (!worker) {
    worker = new Worker(new URL('./mdict.worker.ts', import.meta.url), { type: 'module' })
    worker.onmessage = ({ data }: MessageEvent<MdictReply>) => receive(data)
    worker.onerror = ({ message }) => endWorker(new Error(message || 'MDX Worker 启动失败'))
  }
  worker.postMessage(request)
}

function receive(reply: MdictReply): void {
  if (reply.type === 'ready') {
    setInfo(reply.info)
    runningLoad?.resolve(reply.info)
  } else if (reply.type !== 'error') {
    requests.resolve(reply.id, reply)
  } else if (reply.id === undefined) {
    runningLoad?.reject(new Error(reply.message))
  } else {
    requests.reject(reply.id, new Error(reply.message))
  }
}

/** Ends every wait with `reason`; the next load starts a new worker. */
function endWorker(reason: Error): void {
  worker?.terminate()
  worker = undefined
  runningLoad?.reject(reason)
  requests.rejectAll(reason)
  setInfo(null)
}

function setInfo(next: MdictInfo | null): void {
  info = next
  infoChanges.emit(next)
}
