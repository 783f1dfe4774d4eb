/*
 * Offers the typesetting controls: the main tab, the page with finer spacing and the list of
 * fonts. Numeric settings are offered as a few fixed choices, built once by `labelled`, although
 * the stored number may lie between them. `nearestChoice` and `spacingChoices` bridge that gap in
 * two ways: the first always lights a button, the second only when the stored value is close
 * enough. Displaying a value never writes it back, so a stored number changes only when the reader
 * presses something.
 */
import { IconButton } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/icons/Icon'
import { READER_FONTS, readerFontByKey } from '../../appearance/readerFonts'
import { type ReaderSettings, WORDWISE_MIN_SPACING } from '../../appearance/useReaderSettings'
import { NavigationRow, SegmentedRow } from './rows'

interface NumberChoice {
  value: number
  label: string
}

/**
 * The buttons move by `step` and are disabled at the limits: from 26 one press reaches 28, where
 * the plus button stops.
 */
const FONT_SIZE = { min: 12, max: 28, step: 2 }

const READING_MODE_OPTIONS = [
  { value: 'scrolled', label: '滚动' },
  { value: 'paginated', label: '滑动' },
  { value: 'card', label: '覆盖' },
  { value: 'classic', label: '经典' },
] as const

/**
 * Shared by line, paragraph and letter spacing, so each of those lists needs exactly four values,
 * from tight to wide.
 */
const SPACING_LABELS = ['紧凑', '标准', '宽松', '很宽']
const SIDE_MARGIN_OPTIONS = labelled([0, 8, 16, 24], ['窄', '中', '宽', '极宽'])
const LINE_SPACING_OPTIONS = labelled([1.4, 1.6, 1.8, 2], SPACING_LABELS)
const PARAGRAPH_SPACING_OPTIONS = labelled([0.5, 1, 1.5, 2], SPACING_LABELS)
const LETTER_SPACING_OPTIONS = labelled([0, 0.02, 0.04, 0.06], SPACING_LABELS)

interface TypesetTabProps {
  settings: ReaderSettings
  onOpen: (subView: 'font' | 'advanced') => void
}

export function TypesetTab({ settings, onOpen }: TypesetTabProps) {
  const { fontSize, wordwiseGloss } = settings
  const font = readerFontByKey(settings.fontName)
  // While glosses are on, choices below the minimum spacing stay visible but disabled, with a name
  // that gives the reason. They are copied, because the list is shared at module level and must be
  // intact again once glosses are off.
  const lineSpacings = LINE_SPACING_OPTIONS.map((choice) =>
    wordwiseGloss && choice.value < WORDWISE_MIN_SPACING
      ? { ...choice, disabled: true, name: `${choice.label}（逐词释义开启期间不可选）` }
      : choice,
  )
  return (
    <>
      <div className="reader-sheet-row">
        字号
        <div className="reader-settings-size num">
          <IconButton
            soft
            icon="minus"
            size={16}
            label="减小字号"
            disabled={fontSize <= FONT_SIZE.min}
            onClick={() => settings.setFontSize(fontSize - FONT_SIZE.step)}
          />
          <output>{fontSize}</output>
          <IconButton
            soft
            icon="plus"
            size={16}
            label="增大字号"
            disabled={fontSize >= FONT_SIZE.max}
            onClick={() => settings.setFontSize(fontSize + FONT_SIZE.step)}
          />
        </div>
      </div>
      <NavigationRow title="字体" aria-label={`字体：${font.label}`} onClick={() => onOpen('font')}>
        {font.label}
      </NavigationRow>
      <hr />
      <SegmentedRow
        label="阅读模式"
        choices={READING_MODE_OPTIONS}
        value={settings.readingMode}
        onChange={settings.setReadingMode}
      />
      <SegmentedRow
        label="页边距"
        choices={SIDE_MARGIN_OPTIONS}
        value={settings.sideMargin}
        onChange={settings.setSideMargin}
      />
      <SegmentedRow
        label="行距"
        choices={lineSpacings}
        value={nearestChoice(LINE_SPACING_OPTIONS, settings.spacing)}
        onChange={settings.setSpacing}
      />
      {settings.spacingBeforeWordwise !== null && (
        <p className="reader-settings-notice" role="status">
          <Icon name="info" size={16} />
          逐词释义需要较宽行距，已为你调整为「宽松」；「紧凑 / 标准」暂不可选
        </p>
      )}
      <NavigationRow title="高级排版" onClick={() => onOpen('advanced')} />
    </>
  )
}

/**
 * `spacingChoices` supplies both `value` and `choices`. The tolerances differ with the scale:
 * paragraph steps lie 0.5 apart, letter steps only 0.02, so each stored value can match at most
 * one choice.
 */
export function AdvancedTypesetting({ settings }: { settings: ReaderSettings }) {
  return (
    <>
      <SegmentedRow
        label="段落间距"
        {...spacingChoices(PARAGRAPH_SPACING_OPTIONS, settings.paragraphSpacing, 0.05)}
        onChange={settings.setParagraphSpacing}
      />
      <SegmentedRow
        label="字间距"
        {...spacingChoices(LETTER_SPACING_OPTIONS, settings.letterSpacing, 0.005)}
        onChange={settings.setLetterSpacing}
      />
    </>
  )
}

/** The samples use a generic face, so that opening the list loads no font. */
export function FontGrid({ current, onPick }: { current: string; onPick: (key: string) => void }) {
  // The pressed font is found by comparing entries, after `readerFontByKey` has resolved the
  // stored key, the same lookup that names the font in `TypesetTab`. The sample letters appear
  // only for fonts with a `path`.
  return (
    <div className="reader-settings-grid">
      {READER_FONTS.map((font) => (
        <button
          key={font.key}
          type="button"
          className="reader-settings-font"
          aria-pressed={font === readerFontByKey(current)}
          onClick={() => onPick(font.key)}
        >
          {font.label}
          {font.path && (
            <span data-serif={font.serif} aria-hidden="true">
              Aa
            </span>
          )}
        </button>
      ))}
    </div>
  )
}

function labelled(values: number[], labels: string[]): NumberChoice[] {
  // Pairs the two lists by position. They must be equally long, since the `!` hides a missing
  // label from the type checker.
  return values.map((value, index) => ({ value, label: labels[index]! }))
}

/** The smaller one on a tie, which rounding errors must not decide. */
function nearestChoice(choices: NumberChoice[], wanted: number): number {
  // With choices 1.6 and 1.8, a wanted 1.7 is equally far from both. A later choice must be nearer
  // by more than 1e-6 to win, so 1.6 stays. This relies on ascending choices, and on at least one,
  // as `reduce` has no initial value.
  const distance = ({ value }: NumberChoice) => Math.abs(value - wanted)
  return choices.reduce((best, next) => (distance(next) < distance(best) - 1e-6 ? next : best))
    .value
}

/** The chosen button reads "间距" in place of its label. */
function spacingChoices(options: NumberChoice[], stored: number, tolerance: number) {
  // For paragraphs, a stored 1.04 is within 0.05 of 1 and selects that button. A stored 1.2
  // matches nothing: it is passed on unchanged, and all the labels stay as they are.
  const chosen = options.find(({ value }) => Math.abs(value - stored) < tolerance)
  return {
    value: chosen?.value ?? stored,
    choices: options.map((option) => (option === chosen ? { ...option, label: '间距' } : option)),
  }
}
