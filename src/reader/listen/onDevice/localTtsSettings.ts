import { db, getSetting } from '../../../db/database'
import { onBackupRestored } from '../../../db/restoreEvent'
import { SETTINGS } from '../../../db/settingKeys'
import { type LocalModelStatus, nativeBridge } from '../../../platform/nativeBridge'
import { createEmitter } from '../../../utils/store'

/** A missing model is replaced by the first installed one of this list. */
export const LOCAL_TTS_MODELS = [
  { id: 'nano', name: 'Nano', label: 'Nano（更快，26MB）', sizeMb: 26 },
  { id: 'micro', name: 'Micro', label: 'Micro（均衡，41MB）', sizeMb: 41 },
  { id: 'mini', name: 'Mini', label: 'Mini（更好，78MB）', sizeMb: 78 },
] as const

export const LOCAL_TTS_VOICES = 'Bella Jasper Luna Bruno Rosie Hugo Kiki Leo'
  .split(' ')
  .map((name, sid) => ({ sid, name }))

export type LocalTtsModel = (typeof LOCAL_TTS_MODELS)[number]
export type LocalModelId = LocalTtsModel['id']

export interface LocalTtsSettings {
  enabled: boolean
  /** Tried before the cloud voice. */
  prefer: boolean
  model: LocalModelId
  /** The `sid` of one of `LOCAL_TTS_VOICES`. */
  voice: number
}

type LocalTtsMode = 'off' | 'prefer' | 'fallback'

export const DEFAULT_LOCAL_TTS_SETTINGS: Readonly<LocalTtsSettings> = {
  enabled: true,
  prefer: false,
  model: 'nano',
  voice: 0,
}

const LOCAL_TTS_SETTING_KEYS = {
  enabled: SETTINGS.localSpeechEnabled.key,
  prefer: SETTINGS.localSpeechFirst.key,
  model: SETTINGS.localSpeechModel.key,
  voice: SETTINGS.localSpeechVoice.key,
}

let settingsInForce = DEFAULT_LOCAL_TTS_SETTINGS
onBackupRestored(() => {
  loadLocalTtsSettings().then(applyLocalTtsSettings, () => {})
})
/** Empty until the plugin has been asked, and always outside the Android app. */
let installedLocalModels: readonly LocalModelId[] = []
const changes = createEmitter()

/** The mode as a store, for screens that show it. */
export const localTtsMode = { get: getLocalTtsMode, subscribe: changes.subscribe }

/** Runs at the app's start; until then the mode is "off". */
export async function startLocalTts(): Promise<void> {
  applyLocalTtsSettings(await loadLocalTtsSettings())
  await refreshLocalTtsAvailability()
}

export function isLocalTtsPlatform(): boolean {
  return nativeBridge.isNative() && nativeBridge.platform() === 'android'
}

export function getLocalTtsMode(): LocalTtsMode {
  if (!settingsInForce.enabled || installedLocalModels.length === 0) return 'off'
  return settingsInForce.prefer ? 'prefer' : 'fallback'
}

export function activeLocalTtsSettings(): Readonly<LocalTtsSettings> {
  return settingsInForce
}

/** Reads the stored settings without putting them in force. */
export async function loadLocalTtsSettings(): Promise<LocalTtsSettings> {
  const keys = LOCAL_TTS_SETTING_KEYS
  const [enabled, prefer, model, voice] = await Promise.all(
    [keys.enabled, keys.prefer, keys.model, keys.voice].map((key) => getSetting(key)),
  )
  return {
    enabled: enabled === null || enabled === '1',
    prefer: prefer === '1',
    model: LOCAL_TTS_MODELS.find(({ id }) => id === model)?.id ?? DEFAULT_LOCAL_TTS_SETTINGS.model,
    voice: LOCAL_TTS_VOICES[Number(voice)]?.sid ?? DEFAULT_LOCAL_TTS_SETTINGS.voice,
  }
}

/** Stores only the given fields, so that two quick changes cannot undo each other. */
export async function updateLocalTtsSettings(
  change: Partial<LocalTtsSettings>,
): Promise<LocalTtsSettings> {
  await db.settings.bulkPut(
    Object.entries(change).map(([field, value]) => ({
      key: LOCAL_TTS_SETTING_KEYS[field as keyof LocalTtsSettings],
      value: String(typeof value === 'boolean' ? Number(value) : value),
    })),
  )
  const settings = await loadLocalTtsSettings()
  applyLocalTtsSettings(settings)
  return settings
}

/** Asks the plugin which models are installed; they come in table order. */
export async function refreshLocalTtsAvailability(): Promise<LocalModelId[]> {
  const ids = LOCAL_TTS_MODELS.map(({ id }) => id)
  const statuses = await Promise.all(ids.map(getLocalModelStatus))
  const installed = ids.filter((_, index) => statuses[index]?.installed)
  installedLocalModels = installed
  changes.emit()
  return installed
}

/** Never rejects: a model that cannot be asked about is not installed. */
export async function getLocalModelStatus(model: LocalModelId): Promise<LocalModelStatus> {
  const missing = { installed: false, sizeBytes: 0 }
  if (!isLocalTtsPlatform()) return missing
  try {
    const { installed, sizeBytes } = await nativeBridge.localTts.modelStatus({ model })
    return { installed, sizeBytes }
  } catch {
    return missing
  }
}

/** The model that speaks when `preferred` is the chosen one. */
export function resolveInstalledModel(preferred: LocalModelId): LocalModelId | undefined {
  return installedLocalModels.includes(preferred) ? preferred : installedLocalModels[0]
}

function applyLocalTtsSettings(settings: LocalTtsSettings): void {
  settingsInForce = { ...settings }
  changes.emit()
}
