/*
 * Settings page that loads the stored panel config, shows its switches and saves at each change.
 * Switches and reset both go through `change`, which updates the screen first and storage after
 * it. Until the config is loaded, a skeleton stands in.
 */
import { useState } from 'react'
import { useHardwareBack } from '../../../platform/navigation/hardwareBack'
import { ROUTES } from '../../../platform/navigation/routes'
import { ResetButton } from '../../../ui/controls/ResetButton'
import { SettingsPage } from '../../../ui/controls/SettingsPage'
import { SkeletonGate } from '../../../ui/skeletons/SkeletonGate'
import { SettingsPageSkeleton } from '../../../ui/skeletons/settings'
import { useLoaded } from '../../../ui/useLoaded'
import { LookupPanelContentRows } from './LookupPanelContentRows'
import {
  DEFAULT_LOOKUP_PANEL_CONFIG,
  type LookupPanelConfig,
  loadLookupPanelConfig,
  normalizeLookupPanelConfig,
  saveLookupPanelConfig,
} from './lookupPanelConfig'

export function LookupPanelSettingsPage() {
  const { value: config, setValue: setConfig } = useLoaded(loadConfigOrDefault, 'settings')
  const [resetArmed, setResetArmed] = useState(false)
  useHardwareBack(ROUTES.settingsReading)

  const change = (next: LookupPanelConfig) => {
    // The screen does not wait for the write, and a failed write is only logged, so the new value
    // stays visible. Saving normalizes too, so the stored config and the shown one agree.
    setConfig(normalizeLookupPanelConfig(next))
    saveLookupPanelConfig(next).catch((error) => console.error('[settings]', error))
  }

  return (
    <SettingsPage title="面板内容" back={ROUTES.settingsReading}>
      <SkeletonGate route ready={config !== undefined} skeleton={<SettingsPageSkeleton rows={4} />}>
        {config && (
          <>
            <LookupPanelContentRows config={config} onChange={change} />
            <ResetButton
              armed={resetArmed}
              warning="会重置本页面板配置"
              onArmedChange={setResetArmed}
              onReset={() => change(DEFAULT_LOOKUP_PANEL_CONFIG)}
            />
          </>
        )}
      </SkeletonGate>
    </SettingsPage>
  )
}

function loadConfigOrDefault(): Promise<LookupPanelConfig> {
  // A failed read gives the defaults, because the page stays on its skeleton for as long as the
  // config is undefined.
  return loadLookupPanelConfig().catch(() => DEFAULT_LOOKUP_PANEL_CONFIG)
}
