import { useEffect, useState } from 'react'
import { useHardwareBack } from '../../../platform/navigation/hardwareBack'
import { navigateTo } from '../../../platform/navigation/routeStore'
import { ROUTES } from '../../../platform/navigation/routes'
import { Button } from '../../../ui/controls/Button'
import { SubPageHeader } from '../../../ui/controls/PageHeader'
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
  const [config, setConfig] = useState<LookupPanelConfig>()
  useHardwareBack(ROUTES.settingsReading)
  useEffect(() => {
    loadLookupPanelConfig().then(setConfig, () => setConfig(DEFAULT_LOOKUP_PANEL_CONFIG))
  }, [])

  const change = (next: LookupPanelConfig) => {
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
          <ResetButton onReset={() => change(DEFAULT_LOOKUP_PANEL_CONFIG)} />
        </main>
      ) : (
        <SettingsPageSkeleton rows={4} />
      )}
    </div>
  )
}

/** The first tap only arms it. */
function ResetButton({ onReset }: { onReset: () => void }) {
  const [armed, setArmed] = useState(false)
  const tap = () => {
    if (armed) onReset()
    setArmed(!armed)
  }
  return (
    <div className="panel-settings-reset">
      <Button block look={armed ? 'primary' : 'soft'} onClick={tap}>
        {armed ? '确认恢复默认' : '恢复默认'}
      </Button>
      {armed && (
        <p className="t-sub muted">
          会重置本页面板配置
          <Button small look="plain" onClick={() => setArmed(false)}>
            取消
          </Button>
        </p>
      )}
    </div>
  )
}
