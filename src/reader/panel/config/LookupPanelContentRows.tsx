/*
 * Draws one switch for each entry of a fixed table and keeps no state of its own. Each change
 * hands the parent a full copy of the config with one field replaced, so storing it is up to the
 * parent.
 */
import { SettingsGroup, SwitchRow } from '../../../ui/controls/SettingsRow'
import type { LookupPanelConfig } from './lookupPanelConfig'

interface LookupPanelContentRowsProps {
  config: LookupPanelConfig
  onChange: (config: LookupPanelConfig) => void
}

/**
 * `as const` keeps each `field` a literal type, which lets `config[field]` be read as a boolean. A
 * new row needs a boolean field of the config.
 */
const SWITCHES = [
  { field: 'aiVisible', title: 'AI 解释', sub: '语境释义与整句翻译' },
  { field: 'grammarVisible', title: '语法分析', sub: '按需分析当前句的成分' },
  { field: 'autoAi', title: '自动生成 AI 解释', sub: '划词时自动请求；关闭后可在面板内手动生成' },
] as const

/** The switches of the lookup panel, for its settings page and the reader's settings sheet. */
export function LookupPanelContentRows({ config, onChange }: LookupPanelContentRowsProps) {
  return (
    <>
      <SettingsGroup label="面板内容">
        {SWITCHES.map(({ field, title, sub }) => (
          <SwitchRow
            key={field}
            title={title}
            sub={sub}
            checked={config[field]}
            onChange={(on) => onChange({ ...config, [field]: on })}
          />
        ))}
      </SettingsGroup>
      <p className="group-note">词典始终显示。面板中还会按内容显示短语、同词例句与语法。</p>
    </>
  )
}
