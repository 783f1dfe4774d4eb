/*
 * Connects the worker's messages to a request handler, which gets the backends and the phrase
 * index loader passed in; a request without a reply posts nothing back.
 */
import '../../../engine/src/shared/standIns'
import { initDictionaryBackend, replaceDamagedDictionary } from './backends'
import { loadPhraseIndex } from './phraseIndex'
import type { DictRequest } from './protocol'
import { createRequestHandler } from './requestHandler'

const handleRequest = createRequestHandler({
  initDictionaryBackend,
  replaceDamagedDictionary,
  loadPhraseIndex,
})

self.onmessage = async ({ data }: MessageEvent<DictRequest>) => {
  const reply = await handleRequest(data)
  if (reply) self.postMessage(reply)
}
