/*
 * Lets the user choose what the lookup panel shows. The stored configuration is loaded once on
 * mounting, and a skeleton stands in until it arrives. After that, edits in the rows and a reset
 * take the same path, which updates the page and saves.
 */
import { useEffect, useState } from 'react'
import { useHardwareBack } from '../../../platform/navigation/hardwareBack'
import { navigateTo } from '../../../platform/navigation/routeStore'
import { ROUTES } from '../../../platform/navigation/routes'
import { SubPageHeader } from '../../../ui/controls/PageHeader'
import { ResetButton } from '../../../ui/controls/ResetButton'
import { SettingsPageSkeleton } from '../../../ui/skeletons/settings'
import { LookupPanelContentRows } from './LookupPanelContentRows'
import {
  DEFAULT_LOOKUP_PANEL_CONFIG,
  type LookupPanelConfig,
  loadLookupPanelConfig,
  normalizeLookupPanelConfig,
  saveLookupPanelConfig,
} from './lookupPanelConfig'
import './lookupPanelSettingsPage.css'

export function LookupPanelSettingsPage() {
  // Undefined means still loading; the rows and the reset button don't exist until then, so
  // nothing can be saved over a configuration that hasn't been read.
  const [config, setConfig] = useState<LookupPanelConfig>()
  const [resetArmed, setResetArmed] = useState(false)
  useHardwareBack(ROUTES.settingsReading)
  useEffect(() => {
    // A failed load shows the defaults instead of leaving the skeleton up for good.
    loadLookupPanelConfig().then(setConfig, () => setConfig(DEFAULT_LOOKUP_PANEL_CONFIG))
  }, [])

  const change = (next: LookupPanelConfig) => {
    // The page changes at once, without waiting for the save.
    setConfig(normalizeLookupPanelConfig(next))
    saveLookupPanelConfig(next)
  }

  return (
    <div className="page">
      <SubPageHeader
        title="面板内容"
        onBack={() => navigateTo(ROUTES.settingsReading, { replace: true })}
      />
      {config ? (
        <main className="page-body column panel-settings">
          <LookupPanelContentRows config={config} onChange={change} />
          <ResetButton
            armed={resetArmed}
            warning="会重置本页面板配置"
            onArmedChange={setResetArmed}
            onReset={() => change(DEFAULT_LOOKUP_PANEL_CONFIG)}
          />
        </main>
      ) : (
        <SettingsPageSkeleton rows={4} />
      )}
    </div>
  )
}
