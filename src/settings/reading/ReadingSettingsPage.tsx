/*
 * Loads the reading settings in one go and hands each group its part as an initial value. From
 * then on the fullscreen and lookup rows keep their own state: a change shows at once and is
 * written in the background, and a failed write is logged without turning the control back. Rows
 * that need the native platform are left out elsewhere.
 */
import { useState } from 'react'
import { nativeBridge } from '../../platform/nativeBridge'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import {
  loadReaderFullscreen,
  saveReaderFullscreen,
} from '../../reader/appearance/readerFullscreen'
import {
  DEFAULT_LOCAL_TTS_SETTINGS,
  loadLocalTtsSettings,
} from '../../reader/listen/onDevice/localTtsSettings'
import {
  LOOKUP_PREFERENCES,
  type LookupPreferences,
  loadLookupPreferences,
} from '../../reader/lookupPreferences'
import { SettingsPage } from '../../ui/controls/SettingsPage'
import { SettingsGroup, SettingsRow, SwitchRow } from '../../ui/controls/SettingsRow'
import { StoredSettings } from '../StoredSettings'
import { saveSetting } from '../saveSetting'
import { DictionaryGroup } from './DictionaryGroup'
import { OfflineSpeechGroup } from './OfflineSpeechGroup'
import { PickerRow } from './PickerRow'
import { EXAMPLE_SCOPE_OPTIONS, PANEL_PLACEMENT_OPTIONS } from './readingChoices'

/** What is set for reading outside the reader itself. */
export function ReadingSettingsPage() {
  useHardwareBack(ROUTES.settings)
  // Natively there are more rows, so the skeleton has 8 instead of 3; the fullscreen row, the
  // speech group and the download note depend on the same flag.
  const isNative = nativeBridge.isNative()
  return (
    <SettingsPage title="阅读" back={ROUTES.settings}>
      <StoredSettings load={loadReadingSettings} skeletonRows={isNative ? 8 : 3}>
        {(stored) => (
          <>
            <SettingsGroup label="阅读器">
              {isNative && <FullscreenRow initial={stored.fullscreen} />}
              <LookupRows initial={stored.lookup} />
            </SettingsGroup>
            <DictionaryGroup />
            {isNative && <OfflineSpeechGroup initial={stored.speech} />}
            <p className="group-note">
              字号、行距、阅读主题在阅读器内点 Aa 调整。
              {isNative && ' 离线语音首次使用需下载模型。'}
            </p>
          </>
        )}
      </StoredSettings>
    </SettingsPage>
  )
}

/**
 * `initial` seeds the state on the first render; later values of the prop are ignored.
 */
function FullscreenRow({ initial }: { initial: boolean }) {
  const [fullscreen, setFullscreen] = useState(initial)
  const change = (on: boolean) => {
    setFullscreen(on)
    saveReaderFullscreen(on).catch((error) => console.error('[settings]', error))
  }
  return (
    <SwitchRow
      icon="phone"
      title="阅读器全屏"
      sub="隐藏状态栏，退出后恢复"
      checked={fullscreen}
      onChange={change}
    />
  )
}

/**
 * The three preferences share one state object, while the last row just leads to another page.
 */
function LookupRows({ initial }: { initial: LookupPreferences }) {
  const [lookup, setLookup] = useState(initial)
  // Curried so that the name fixes the type of the value: `choose('autoSpeak')` gives a handler
  // that takes what LookupPreferences holds under that key.
  const choose =
    <Name extends keyof LookupPreferences>(name: Name) =>
    (value: LookupPreferences[Name]) => {
      // The spread keeps the other preferences; picking 'book' as exampleScope leaves placement
      // and autoSpeak as they were.
      setLookup({ ...lookup, [name]: value })
      // The same name selects the setting to write, so LOOKUP_PREFERENCES needs an entry for each
      // name passed to `choose`.
      saveSetting(LOOKUP_PREFERENCES[name], value)
    }
  return (
    <>
      <PickerRow
        icon="history"
        title="历史例句范围"
        options={EXAMPLE_SCOPE_OPTIONS}
        value={lookup.exampleScope}
        onSelect={choose('exampleScope')}
      />
      <PickerRow
        icon="pin"
        title="面板位置"
        options={PANEL_PLACEMENT_OPTIONS}
        value={lookup.placement}
        onSelect={choose('placement')}
      />
      <SwitchRow
        icon="speaker"
        title="自动发音"
        sub="展开查词面板时自动朗读单词"
        checked={lookup.autoSpeak}
        onChange={choose('autoSpeak')}
      />
      <SettingsRow
        icon="layers"
        title="面板内容"
        sub="AI 解释 · 语法 · 自动生成"
        chevron
        onClick={() => navigateTo(ROUTES.settingsLookupPanel)}
      />
    </>
  )
}

/**
 * A failed read of fullscreen or speech falls back to a default, but a failed read of the lookup
 * preferences rejects the whole load.
 */
async function loadReadingSettings() {
  const [fullscreen, lookup, speech] = await Promise.all([
    loadReaderFullscreen().catch(() => false),
    loadLookupPreferences(),
    loadLocalTtsSettings().catch(() => DEFAULT_LOCAL_TTS_SETTINGS),
  ])
  return { fullscreen, lookup, speech }
}
