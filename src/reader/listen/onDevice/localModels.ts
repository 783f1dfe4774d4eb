/*
 * Installs and deletes on-device speech models through the native plugin. A download takes the
 * model's file list from a server manifest, checks it, adds the URLs and leaves the transfer to
 * the plugin, passing its progress events on. After either change the synthesis state made with
 * the old files is dropped before availability is refreshed.
 */
import { type LocalModelFile, nativeBridge } from '../../../platform/nativeBridge'
import { errorMessage } from '../../../utils/errorMessage'
import { SERVER_ORIGIN } from '../../../utils/network/serverOrigin'
import { type ServerError, serverRequest } from '../../../utils/network/serverRequest'
import { forgetLocalModel } from './localSynthesis'
import { failAs, LocalTtsError } from './localTtsError'
import {
  isLocalTtsPlatform,
  type LocalModelId,
  refreshLocalTtsAvailability,
} from './localTtsSettings'

/**
 * Everything is optional because this is unchecked server data; `modelFiles` tests it before use.
 */
interface LocalTtsManifest {
  models?: Partial<Record<LocalModelId, { files?: Omit<LocalModelFile, 'url'>[] }>>
}

export interface ModelDownloadProgress {
  received: number
  total: number
}

/** Holds the manifest and, beside it, a folder for each model. */
const MODELS_URL = `${SERVER_ORIGIN}/bookstore/tts`
const LOCAL_TTS_MANIFEST_URL = `${MODELS_URL}/manifest.json`
const LOCAL_TTS_FETCH_TIMEOUT_MS = 10_000
const LOCAL_TTS_MANIFEST_TTL_MS = 5 * 60_000

/**
 * The wrapper tells "not fetched yet" from a manifest that came back as null, which is kept like
 * any other answer.
 */
let fetched: { at: number; manifest: LocalTtsManifest | null } | undefined

/** Whether the files passed the plugin's checks shows only in the model's status afterwards. */
export async function downloadLocalModel(
  model: LocalModelId,
  { onProgress }: { onProgress?: (progress: ModelDownloadProgress) => void } = {},
): Promise<void> {
  if (!isLocalTtsPlatform()) throw new LocalTtsError('UNSUPPORTED', '仅 Android App 支持模型下载')
  const { localTts } = nativeBridge
  // Comes before the listener is added, so a manifest failure leaves none behind.
  const files = modelFiles(await getLocalTtsManifest(), model)
  const listener = await localTts
    .addListener('downloadProgress', (event) => {
      // Events carry a model id, and those of another model's download must not move this one's
      // progress.
      if (event.model !== model) return
      onProgress?.({ received: event.receivedBytes, total: event.totalBytes })
    })
    .catch(failAs('SYNTH_FAILED'))
  try {
    await localTts.downloadModel({ model, files }).catch(failAs('SYNTH_FAILED'))
  } finally {
    // Not awaited, and its failure is swallowed so that it cannot replace the download's own
    // outcome.
    listener.remove().catch(() => {})
  }
  forgetLocalModel(model)
  await refreshLocalTtsAvailability()
}

/** Never rejects; the model's status tells the outcome. */
export async function deleteLocalModel(model: LocalModelId): Promise<void> {
  if (!isLocalTtsPlatform()) return
  await nativeBridge.localTts.deleteModel({ model }).catch(() => {})
  forgetLocalModel(model)
  await refreshLocalTtsAvailability()
}

async function getLocalTtsManifest(): Promise<LocalTtsManifest | null> {
  // A manifest fetched at 12:00 serves until just before 12:05. A failed request throws before
  // `fetched` is set, so the next call asks again.
  if (!fetched || Date.now() - fetched.at >= LOCAL_TTS_MANIFEST_TTL_MS) {
    const manifest = await serverRequest<LocalTtsManifest | null>(LOCAL_TTS_MANIFEST_URL, {
      cache: 'no-store',
      timeoutMs: LOCAL_TTS_FETCH_TIMEOUT_MS,
      retryDelayMs: () => 0,
    }).catch((error) => {
      const { status } = error as Partial<ServerError>
      const reason = status ? `HTTP ${status}` : errorMessage(error)
      throw new LocalTtsError('SYNTH_FAILED', `模型清单获取失败：${reason}`)
    })
    fetched = { at: Date.now(), manifest }
  }
  return fetched.manifest
}

function modelFiles(manifest: LocalTtsManifest | null, model: LocalModelId): LocalModelFile[] {
  const files = manifest?.models?.[model]?.files
  if (!Array.isArray(files)) throw new LocalTtsError('SYNTH_FAILED', `模型清单里没有该档：${model}`)
  // One bad entry rejects the entire list, so no partial model is requested.
  if (!files.every(isSafeFile))
    throw new LocalTtsError('SYNTH_FAILED', `模型清单内容无效：${model}`)
  return files.map(({ name, sha256, sizeBytes }) => ({
    name,
    url: `${MODELS_URL}/${model}/${name}`,
    sha256,
    sizeBytes,
  }))
}

/** The name becomes a path on the device, so it must not be able to leave the model's folder. */
function isSafeFile(file: Partial<LocalModelFile> | null): boolean {
  // A null entry becomes an empty object and fails the checks. The name pattern takes
  // "voice-1.bin" but refuses "../x", since it allows no slash and no leading dot.
  const { name, sha256, sizeBytes } = file ?? {}
  return (
    typeof name === 'string' &&
    /^[\w-][\w.-]*$/.test(name) &&
    typeof sha256 === 'string' &&
    /^[0-9a-f]{64}$/i.test(sha256) &&
    typeof sizeBytes === 'number' &&
    sizeBytes > 0
  )
}
