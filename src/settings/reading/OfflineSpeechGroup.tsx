/*
 * Shows the settings for on-device speech: the two switches, the model, the voice and, in some
 * build channels, a self-test. Changes go to local state first, so the controls answer at once,
 * and are then saved through updateLocalTtsSettings. Models are picked on a page of their own,
 * which also opens when speech is switched on with none installed. The self-test synthesizes one
 * sentence, plays it and reports each stage in a toast.
 */
import { useRef, useState } from 'react'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { getBuildChannel, showDevTools } from '../../platform/updates/buildChannel'
import { synthesizeLocalSentence } from '../../reader/listen/onDevice/localSynthesis'
import { LocalTtsError } from '../../reader/listen/onDevice/localTtsError'
import {
  LOCAL_TTS_MODELS,
  LOCAL_TTS_VOICES,
  type LocalTtsSettings,
  refreshLocalTtsAvailability,
  updateLocalTtsSettings,
} from '../../reader/listen/onDevice/localTtsSettings'
import { playAudioUrl } from '../../reader/listen/speech/audioPlayer'
import { SettingsGroup, SettingsRow, SwitchRow } from '../../ui/controls/SettingsRow'
import { useToast } from '../../ui/overlays/useToast'
import { useLoaded } from '../../ui/useLoaded'
import { errorMessage } from '../../utils/errorMessage'
import { PickerRow } from './PickerRow'

/**
 * The picker's value is the voice's sid, which is also what the settings store and the self-test
 * passes on.
 */
const VOICE_OPTIONS = LOCAL_TTS_VOICES.map(({ sid, name }) => ({ value: sid, label: name }))
const TEST_SENTENCE =
  'The quick brown fox jumps over the lazy dog. On March 3rd, 2026, she paid $1,250.99.'

/** On-device speech, which only the phone app has. */
export function OfflineSpeechGroup({ initial }: { initial: LocalTtsSettings }) {
  // The prop only seeds the state; a later change of it does not reach the controls while the
  // group stays mounted.
  const [speech, setSpeech] = useState(initial)
  const { value: installedModels } = useLoaded(refreshLocalTtsAvailability, 'settings')
  const { value: channel } = useLoaded(getBuildChannel, 'settings')
  // Only the changed fields are saved, while the state keeps the others. The controls do not wait
  // for the save, and an error is logged.
  const change = (changed: Partial<LocalTtsSettings>) => {
    setSpeech({ ...speech, ...changed })
    updateLocalTtsSettings(changed).catch((error) => console.error('[settings]', error))
  }
  const openModels = () => navigateTo(ROUTES.settingsTtsModels)

  return (
    <SettingsGroup label="听书（离线）">
      <SwitchRow
        icon="speaker"
        title="离线语音"
        checked={speech.enabled}
        onChange={(enabled) => {
          change({ enabled })
          // Opens the models page only for a list that has loaded and is empty; while it is still
          // undefined, the switch just turns on.
          if (enabled && installedModels?.length === 0) openModels()
        }}
      />
      <SwitchRow
        icon="star"
        title="离线优先"
        sub="先本地、失败再走云端"
        checked={speech.prefer}
        disabled={!speech.enabled}
        onChange={(prefer) => change({ prefer })}
      />
      <SettingsRow
        icon="archive"
        title="语音模型"
        control={LOCAL_TTS_MODELS.find(({ id }) => id === speech.model)?.name}
        chevron
        onClick={openModels}
      />
      <PickerRow
        icon="user"
        title="离线音色"
        sub="内置音色，共 8 种"
        options={VOICE_OPTIONS}
        value={speech.voice}
        disabled={!speech.enabled}
        onSelect={(voice) => change({ voice })}
      />
      {channel && showDevTools(channel) && <SelfTestRow voice={speech.voice} />}
    </SettingsGroup>
  )
}

/**
 * Tests with the voice now chosen in the group, even if saving it has not finished yet.
 */
function SelfTestRow({ voice }: { voice: number }) {
  const toast = useToast()
  // A ref changes at once, without a render, so a second tap right after the first already finds
  // it set.
  const running = useRef(false)
  const report = (tone: 'ok' | 'error', durationMs: number, message: string) =>
    toast.show(message, { tone, durationMs, anchor: 'center' })

  const runLocalTtsSelfTest = async () => {
    if (running.current) return
    running.current = true
    // Stays for up to a minute, because loading the model can take a while.
    report('ok', 60_000, '正在加载模型并合成…')
    try {
      const { url, durationMs, path } = await synthesizeLocalSentence(TEST_SENTENCE, { voice })
      console.log('[LocalTts selftest] synth ok', durationMs, path)
      // The duration comes in milliseconds: 2345 reads as 2.3s.
      report('ok', 5000, `合成成功（${(durationMs / 1000).toFixed(1)}s），播放中…`)
      // The await inside the text is settled before the toast is shown, so this one appears after
      // playAudioUrl resolves.
      report('ok', 3000, `完成：${await playAudioUrl(url)}`)
    } catch (error) {
      // Errors of other kinds have no code of this sort and are reported as ERROR.
      const code = error instanceof LocalTtsError ? error.code : 'ERROR'
      const message = errorMessage(error)
      console.warn('[LocalTts selftest] failed', code, message)
      // The toast gets the first 80 characters of the message; the console above has it in full.
      report('error', 8000, `失败：${code} · ${message.slice(0, 80)}`)
    } finally {
      // Runs after success and failure alike, or one failed test would block all later ones.
      running.current = false
    }
  }
  return (
    <SettingsRow
      icon="check"
      title="测试离线语音"
      sub="合成一句并播放（不走云端）"
      chevron
      onClick={runLocalTtsSelfTest}
    />
  )
}
