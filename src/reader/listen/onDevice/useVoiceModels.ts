import { useState } from 'react'
import { useLoaded } from '../../../ui/useLoaded'
import { errorMessage } from '../../../utils/errorMessage'
import { deleteLocalModel, downloadLocalModel, type ModelDownloadProgress } from './localModels'
import {
  DEFAULT_LOCAL_TTS_SETTINGS,
  getLocalModelStatus,
  type LocalModelId,
  loadLocalTtsSettings,
  refreshLocalTtsAvailability,
  resolveInstalledModel,
  updateLocalTtsSettings,
} from './localTtsSettings'

interface VoiceModels {
  chosen: LocalModelId
  /** The chosen model, or the one that speaks while that is missing. */
  inUse?: LocalModelId
  /** Bytes of each installed model, in table order. */
  sizes: Map<LocalModelId, number>
}

/** The voice models on this device and what can be done with them; `models` is undefined while loading. */
export function useVoiceModels() {
  const { value: models, setValue: setModels } = useLoaded(readModels, 'voiceModels')
  const [progress, setProgress] = useState<ModelDownloadProgress & { model: LocalModelId }>()
  const [error, setError] = useState('')

  /** Whatever comes of a change, the list then shows what is really on the device. */
  async function change(action: () => Promise<unknown>): Promise<void> {
    setError('')
    await action().catch((failure) => setError(errorMessage(failure)))
    setModels(await readModels())
  }

  return {
    models,
    progress,
    error,
    choose: (model: LocalModelId) => change(() => updateLocalTtsSettings({ model })),
    async download(model: LocalModelId) {
      setProgress({ model, received: 0, total: 0 })
      await change(async () => {
        await downloadLocalModel(model, { onProgress: (bytes) => setProgress({ model, ...bytes }) })
        await updateLocalTtsSettings({ model })
        if (!(await getLocalModelStatus(model)).installed)
          setError('下载完成但校验未通过，请重试。')
      })
      setProgress(undefined)
    },
    remove: (model: LocalModelId) =>
      change(async () => {
        await deleteLocalModel(model)
        const { chosen, inUse, sizes } = await readModels()
        if (sizes.has(model)) setError('删除失败，请重试。')
        else if (chosen === model && inUse) await updateLocalTtsSettings({ model: inUse })
      }),
  }
}

async function readModels(): Promise<VoiceModels> {
  const [{ model: chosen }, installed] = await Promise.all([
    loadLocalTtsSettings().catch(() => DEFAULT_LOCAL_TTS_SETTINGS),
    refreshLocalTtsAvailability(),
  ])
  const sizes = await Promise.all(
    installed.map(async (id) => [id, (await getLocalModelStatus(id)).sizeBytes] as const),
  )
  return { chosen, inUse: resolveInstalledModel(chosen), sizes: new Map(sizes) }
}
