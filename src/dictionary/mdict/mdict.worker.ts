/*
 * Holds one opened dictionary in a worker and answers messages about it. An `init` message opens
 * the files and is answered with `ready`; a query is passed to the dictionary, and its answer goes
 * back with the id of the request. Everything runs synchronously, so one message is finished
 * before the next begins. Whatever is thrown on the way becomes an `error` reply, and the worker
 * goes on.
 */
import '../../../engine/src/shared/standIns'
import { errorMessage } from '../../utils/errorMessage'
import { syncBlobReader } from './format/byteSource'
import { MdictFile } from './format/MdictFile'
import { MdictDictionary } from './MdictDictionary'
import type { MdictAnswer, MdictInfo, MdictQuery, MdictReply, MdictRequest } from './mdictProtocol'
import { mdictMimeType } from './resourceNames'

/**
 * Undefined until the first `init` succeeds; until then queries get empty answers instead of
 * errors.
 */
let dictionary: MdictDictionary | undefined

self.onmessage = ({ data: request }: MessageEvent<MdictRequest>) => {
  const reply = (message: MdictReply) => self.postMessage(message)
  try {
    if (request.type === 'init') return reply({ type: 'ready', info: load(request) })
    const result = answer(request)
    if (result) reply({ ...result, id: request.id })
  } catch (error) {
    console.warn(`[mdict.worker] ${request.type} 失败:`, error)
    const message = errorMessage(error, String(error))
    // Spreading `false` adds nothing, so a failed `init` is reported without an id.
    reply({ type: 'error', message, ...('id' in request && { id: request.id }) })
  }
}

/** The former dictionary is replaced only when both files could be opened. */
function load({ mdx, mdd, mdxName }: Extract<MdictRequest, { type: 'init' }>): MdictInfo {
  const began = performance.now()
  const elapsed = () => `${Math.round(performance.now() - began)}ms`
  console.log('[mdict.worker] 开始解析', mdxName, mdx.size)
  const entries = new MdictFile(syncBlobReader(mdx), 'mdx')
  console.log('[mdict.worker] MDX 构造完成', elapsed())
  // The assignment comes after both files and the dictionary are built, so an exception in any of
  // them leaves the variable untouched.
  dictionary = new MdictDictionary(
    mdxName,
    entries,
    mdd && new MdictFile(syncBlobReader(mdd), 'mdd'),
  )

  const { wordCount, encrypted, compact, resources, headwordScript } = dictionary.info
  console.log(
    `[mdict.worker] 解析完成 ${wordCount} 词 / ${elapsed()} / Encrypted=${encrypted} Compact=${compact} resources=${resources.length} headword=${headwordScript}`,
  )
  return dictionary.info
}

function answer(query: MdictQuery): MdictAnswer | undefined {
  switch (query.type) {
    case 'lookup':
      return { type: 'lookupResult', entry: dictionary?.lookup(query.word) ?? null }
    case 'prefix':
      return { type: 'prefixResult', words: dictionary?.prefix(query.prefix, query.limit) ?? [] }
    case 'resource':
      return { type: 'resourceResult', ...findResource(query.name) }
    case 'resources':
      return { type: 'resourcesResult', items: query.names.map(findResource) }
  }
}

/**
 * A missing resource still gets an item with its name, so a list of names is answered by a list of
 * the same length and order.
 */
function findResource(name: string) {
  return dictionary?.resource(name) ?? { name, mime: mdictMimeType(name), bytes: null }
}
