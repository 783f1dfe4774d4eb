/*
 * Provides the tab for annotation and lookup settings and the grid in which single vocabulary
 * tiers are switched on or off. Every control shows a value of `settings` and reports a change
 * straight to its setter. `AnnotateTab` does not render the grid itself: its navigation rows call
 * `onOpen` with the name of a sub-view, and the owner of the tab shows that view in its place.
 */
import type { CSSProperties } from 'react'
import { SwitchRow } from '../../../ui/controls/SettingsRow'
import { Icon } from '../../../ui/icons/Icon'
import { TIER_DISPLAY_NAMES } from '../../../vocab/tiers/tierIndex'
import { TIER_COLOR_BY_TIER, TIER_SIMPLE_COLOR } from '../../appearance/tierColors'
import type { ReaderSettings } from '../../appearance/useReaderSettings'
import { WORDWISE_DENSITY_LABELS, WORDWISE_TIERS } from '../../appearance/wordwiseTiers'
import { describeLookupPanelConfig } from '../../panel/config/lookupPanelConfig'
import { NavigationRow, SegmentedRow } from './rows'

/**
 * `as const` keeps the three values as literals instead of plain strings, so they fit the type
 * that the density setter takes. Their order is the order of the buttons.
 */
const DENSITY_OPTIONS = (['few', 'normal', 'more'] as const).map((value) => ({
  value,
  label: WORDWISE_DENSITY_LABELS[value],
}))

/**
 * Below this window width the two placement buttons get their shorter labels.
 */
const NARROW_VIEWPORT_PX = 300

/**
 * Notes for the cells of `TierFilterGrid`, keyed by tier number. A number without an entry would
 * yield undefined, and its cell would show no note.
 */
const TIER_FILTER_LABELS: Record<number, string> = {
  1: '四级大纲',
  2: '六级大纲',
  3: '考研大纲',
  4: '雅思核心',
  5: '托福核心',
  6: 'GRE 高阶',
  7: '超出全部大纲',
}

interface AnnotateTabProps {
  settings: ReaderSettings
  /**
   * Hides the switch for glosses and their density altogether, where the kind of text does not
   * offer them.
   */
  offersGlosses: boolean
  onOpen: (subView: 'tier' | 'lookupPanel') => void
}

/**
 * Glosses depend on tier colouring: with colouring off their switch is disabled but keeps showing
 * the stored choice, which comes back into force when colouring is turned on. The density row
 * needs all three: glosses offered, switched on, and colouring on.
 */
export function AnnotateTab({ settings, offersGlosses, onOpen }: AnnotateTabProps) {
  // Read on each render without listening for resizes, so a changed width shows in the labels at
  // the next render.
  const isNarrow = window.innerWidth < NARROW_VIEWPORT_PX
  return (
    <>
      <h3>标注</h3>
      <SwitchRow
        title="标注收藏词"
        label="收藏词标注"
        checked={settings.wordMarking}
        onChange={settings.setWordMarking}
      />
      <SwitchRow
        title="词汇分级标注"
        checked={settings.tierColoring}
        onChange={settings.setTierColoring}
      />
      {offersGlosses && (
        <SwitchRow
          title="逐词中文释义"
          sub="释义只显示在已上色的难词上，需开启词汇分级标注"
          disabled={!settings.tierColoring}
          checked={settings.wordwiseGloss}
          onChange={settings.setWordwiseGloss}
        />
      )}
      {offersGlosses && settings.wordwiseGloss && settings.tierColoring && (
        <SegmentedRow
          label="释义密度"
          choices={DENSITY_OPTIONS}
          value={settings.wordwiseDensity}
          onChange={settings.setWordwiseDensity}
        />
      )}
      <NavigationRow title="分级档位筛选" onClick={() => onOpen('tier')} />
      <hr />
      <h3>查词</h3>
      <SwitchRow
        title="点击查词"
        checked={settings.tapLookupEnabled}
        onChange={settings.setTapLookupEnabled}
      />
      <SwitchRow
        title="快捷制卡"
        sub="点击义项后可直接制卡"
        checked={settings.quickCard}
        onChange={settings.setQuickCard}
      />
      <SwitchRow
        title="自动发音"
        sub="展开查词面板时自动朗读单词"
        checked={settings.autoSpeak}
        onChange={settings.setAutoSpeak}
      />
      <SegmentedRow
        title="面板位置"
        label="划词面板位置"
        choices={[
          { value: 'avoid', label: isNarrow ? '避让' : '自动避让' },
          { value: 'center', label: isNarrow ? '居中' : '居中显示' },
        ]}
        value={settings.lookupPanelPlacement}
        onChange={settings.setLookupPanelPlacement}
      />
      <NavigationRow title="面板内容" onClick={() => onOpen('lookupPanel')}>
        {describeLookupPanelConfig(settings.lookupPanelConfig)}
      </NavigationRow>
    </>
  )
}

/** Which vocabulary tiers are coloured in the page. */
export function TierFilterGrid({ settings }: { settings: ReaderSettings }) {
  // `tierEnabled` is replaced by a new array and not changed in place. Turning on tier 2 in [1, 3]
  // gives [1, 3, 2], in order of switching, and turning off 3 then gives [1, 2]. Simple words are
  // not part of this list and have a setting of their own.
  const { tierEnabled, setTierEnabled } = settings
  return (
    <>
      <div className="reader-settings-grid">
        <TierCell
          title="简单词"
          note="四级高频层，浅棕显示"
          label="简单词浅色显示"
          color={TIER_SIMPLE_COLOR}
          checked={settings.tierSimpleFade}
          onChange={settings.setTierSimpleFade}
        />
        {WORDWISE_TIERS.map((tier) => (
          <TierCell
            key={tier}
            title={TIER_DISPLAY_NAMES[tier]}
            note={TIER_FILTER_LABELS[tier]}
            label={`${TIER_DISPLAY_NAMES[tier]}档位`}
            color={TIER_COLOR_BY_TIER[tier]}
            checked={tierEnabled.includes(tier)}
            onChange={(on) =>
              setTierEnabled(on ? [...tierEnabled, tier] : tierEnabled.filter((n) => n !== tier))
            }
          />
        ))}
      </div>
      <small className="reader-settings-note">虚词与高频副词不参与染色。</small>
    </>
  )
}

interface TierCellProps {
  title?: string
  note?: string
  /** The accessible name adds what a tap will do. */
  label: string
  color?: string
  checked: boolean
  /**
   * Receives the state that the tap asks for, the opposite of `checked`.
   */
  onChange: (on: boolean) => void
}

/**
 * A switch with no state of its own, drawn as a grid cell. The `aria-label` replaces the visible
 * title and note for screen readers and starts with the verb for the next tap: a checked cell
 * labelled 简单词浅色显示 is announced as 关闭简单词浅色显示. `color` reaches the stylesheet as `--tone`, which
 * stays unset without a colour.
 */
function TierCell({ title, note, label, color, checked, onChange }: TierCellProps) {
  return (
    <button
      type="button"
      role="switch"
      aria-checked={checked}
      aria-label={`${checked ? '关闭' : '开启'}${label}`}
      className="reader-settings-tier"
      style={{ '--tone': color } as CSSProperties}
      onClick={() => onChange(!checked)}
    >
      <span>
        {title}
        <small className="reader-settings-note">{note}</small>
      </span>
      {checked && <Icon name="check" size={16} />}
    </button>
  )
}
