/*
 * Lets the reader choose a theme by its colour swatch and set the brightness with a slider. Both
 * controls read the current value from `settings` and write through its setters, so the panel has
 * no state of its own and depends on the parent to render it again after a change.
 */
import { Icon } from '../../../ui/icons/Icon'
import type { ReaderSettings } from '../../appearance/useReaderSettings'
import { ReaderSlider } from './ReaderSlider'
import './themeBrightness.css'

/** `ink` is the colour of the check mark on the swatch. */
const THEME_SWATCHES = [
  { key: 'light', label: '白色', color: '#FFFFFF', ink: '#212529' },
  { key: 'dark', label: '深色', color: '#1A1C1E', ink: '#FFFFFF' },
  { key: 'sepia', label: '棕褐', color: '#F4ECD8', ink: '#5B4636' },
] as const

/**
 * The check mark and `aria-pressed` follow the same comparison with `settings.theme`, so a theme
 * without a swatch here leaves all three unmarked. `ReaderSlider` gets no range and thus uses its
 * defaults of 0 to 100 in steps of 1, which suits a brightness shown as a percentage.
 */
export function ThemeBrightnessPanel({ settings }: { settings: ReaderSettings }) {
  return (
    <div className="reader-sheet-column theme-panel">
      <div className="reader-sheet-row">
        主题
        <div className="theme-panel-swatches">
          {THEME_SWATCHES.map(({ key, label, color, ink }) => (
            <button
              key={key}
              type="button"
              aria-label={`主题：${label}`}
              aria-pressed={key === settings.theme}
              style={{ background: color, color: ink }}
              onClick={() => settings.setTheme(key)}
            >
              {key === settings.theme && <Icon name="check" size={16} />}
            </button>
          ))}
        </div>
      </div>
      <hr />
      <div className="reader-sheet-row">
        亮度
        <small className="num">{settings.brightness}%</small>
      </div>
      <div className="theme-panel-brightness">
        <Icon name="sun" size={16} />
        <ReaderSlider
          ariaLabel="亮度"
          value={settings.brightness}
          onChange={settings.setBrightness}
        />
        <Icon name="sun" size={16} />
      </div>
    </div>
  )
}
