/*
 * Keeps one table that says, for each reading preference, under which key it is stored, what it
 * starts as, and how it turns into text and back. Loading reads the texts in table order and lays
 * them over the defaults, so an absent or unacceptable text leaves a default standing.
 * `acceptReaderSetting` limits a new value while `saveReaderSetting` stores what it is given, so a
 * caller that wants the range kept calls them in that order. The theme is also mirrored in
 * `localStorage`, which answers at once where the database answers later.
 */
import type { HighlightColor } from '../../../engine/src/protocol'
import { getSettings, setSetting } from '../../db/database'
import { clamp } from '../../utils/clamp'
import { parseJson } from '../../utils/json'
import {
  DEFAULT_LOOKUP_PANEL_CONFIG,
  defaultLookupPanelConfig,
  type LookupPanelConfig,
  normalizeLookupPanelConfig,
  parseLookupPanelConfig,
  serializeLookupPanelConfig,
} from '../panel/config/lookupPanelConfig'
import { HIGHLIGHT_COLOR_KEYS } from './highlightColors'
import { READER_THEMES, type ReaderTheme } from './pageThemes'
import { READER_FONT_KEYS } from './readerFonts'
import {
  DEFAULT_WORDWISE_TIERS,
  normalizeWordwiseDensity,
  sanitizeWordwiseTiers,
  type WordwiseDensity,
} from './wordwiseTiers'

const READING_MODES = ['scrolled', 'paginated', 'card', 'classic'] as const
export type ReadingMode = (typeof READING_MODES)[number]

export interface ReaderSettingValues {
  /** In pixels. */
  fontSize: number
  theme: ReaderTheme
  readingMode: ReadingMode
  wordMarking: boolean
  /** Line height as a factor of the font size. */
  spacing: number
  paragraphSpacing: number
  /** A key of `READER_FONT_KEYS`. */
  fontName: string
  /** In percent. */
  brightness: number
  tapLookupEnabled: boolean
  highlightColor: HighlightColor
  /** In em. */
  letterSpacing: number
  /** In percent of the page's width. */
  sideMargin: number
  tierColoring: boolean
  tierEnabled: readonly number[]
  tierSimpleFade: boolean
  quickCard: boolean
  autoSpeak: boolean
  lookupPanelPlacement: 'avoid' | 'center'
  lookupPanelConfig: LookupPanelConfig
  wordwiseGloss: boolean
  wordwiseDensity: WordwiseDensity
  /** The line spacing to return to, while the glosses have raised it. */
  spacingBeforeWordwise: number | null
}

export type ReaderSettingName = keyof ReaderSettingValues

/** How one preference is stored. */
interface Setting<Value> {
  key: string
  initial: Value
  /** Undefined for a text that holds no acceptable value. */
  parse: (text: string) => Value | undefined
  /** Brings a new value into range. */
  accept?: (value: Value) => Value
  serialize?: (value: Value) => string
}

/**
 * The mapped type demands an entry for every name in `ReaderSettingValues`, with matching value
 * types, so a new preference does not compile until its storage is described here.
 */
const SETTINGS: { [Name in ReaderSettingName]: Setting<ReaderSettingValues[Name]> } = {
  fontSize: number('epub_fontSize', 18, 12, 28),
  theme: choice('epub_theme', 'light', READER_THEMES),
  readingMode: choice('epub_reading_mode', 'scrolled', READING_MODES),
  wordMarking: flag('epub_word_marking', true),
  spacing: number('epub_spacing', 1.8, 1.2, 2.4),
  paragraphSpacing: number('epub_paragraph_spacing', 1, 0, 2),
  fontName: choice('epub_font_name', 'inter', READER_FONT_KEYS),
  brightness: number('epub_brightness', 100, 0, 100),
  tapLookupEnabled: flag('epub_tap_lookup', true),
  highlightColor: choice('epub_highlight_color', 'blue', HIGHLIGHT_COLOR_KEYS),
  letterSpacing: number('epub_letter_spacing', 0, 0, 0.1),
  sideMargin: number('epub_side_margin', 8, 0, 40),
  tierColoring: flag('epub_tier_coloring', true),
  tierEnabled: {
    key: 'epub_tier_enabled',
    initial: DEFAULT_WORDWISE_TIERS,
    parse: (text) => sanitizeWordwiseTiers(parseJson(text)),
    accept: sanitizeWordwiseTiers,
    serialize: JSON.stringify,
  },
  tierSimpleFade: flag('epub_tier_simple_fade', true),
  quickCard: flag('epub_quick_card', true),
  autoSpeak: flag('epub_lookup_auto_speak', true),
  lookupPanelPlacement: choice('epub_lookup_panel_placement', 'avoid', ['avoid', 'center']),
  lookupPanelConfig: {
    key: 'epub_lookup_panel',
    initial: DEFAULT_LOOKUP_PANEL_CONFIG,
    // A stored but unreadable text yields the plain default, not undefined, so it still overrides
    // the default that `loadReaderSettings` derives from the engine setting.
    parse: (text) => parseLookupPanelConfig(text) ?? DEFAULT_LOOKUP_PANEL_CONFIG,
    accept: normalizeLookupPanelConfig,
    serialize: serializeLookupPanelConfig,
  },
  wordwiseGloss: flag('epub_wordwise', false),
  wordwiseDensity: {
    key: 'epub_wordwise_density',
    initial: 'normal',
    parse: normalizeWordwiseDensity,
    accept: normalizeWordwiseDensity,
  },
  spacingBeforeWordwise: {
    key: 'epub_spacing_before_wordwise',
    initial: null,
    parse: parseNumber,
    // Null is stored as an empty text, which `parseNumber` rejects, so loading falls back to the
    // initial null.
    serialize: (spacing) => String(spacing ?? ''),
  },
}

export const READER_SETTING_NAMES = Object.keys(SETTINGS) as ReaderSettingName[]

/** What holds until the database has answered: the defaults, and the theme of the last visit. */
export function initialReaderSettings(): ReaderSettingValues {
  const defaults = READER_SETTING_NAMES.map((name) => [name, SETTINGS[name].initial])
  return { ...Object.fromEntries(defaults), theme: readThemeMirror() ?? SETTINGS.theme.initial }
}

export async function loadReaderSettings(): Promise<ReaderSettingValues> {
  // The engine key goes first and is split off, so that `texts[index]` belongs to
  // `READER_SETTING_NAMES[index]`. Another extra key must be split off in the same way, or each
  // value would be parsed under its neighbour's rules.
  const [legacyEngine = null, ...texts] = await getSettings([
    'epub_lookup_engine',
    ...READER_SETTING_NAMES.map((name) => SETTINGS[name].key),
  ])
  const stored = READER_SETTING_NAMES.flatMap((name, index) => {
    const text = texts[index]
    const value = typeof text === 'string' ? SETTINGS[name].parse(text) : undefined
    return value === undefined ? [] : [[name, value]]
  })
  // Later spreads win: stored values replace the panel default derived from the engine setting,
  // and that replaces the general one.
  const values: ReaderSettingValues = {
    ...initialReaderSettings(),
    lookupPanelConfig: defaultLookupPanelConfig(legacyEngine),
    ...Object.fromEntries(stored),
  }
  // A restored backup changes the stored theme without its mirror.
  if (values.theme !== initialReaderSettings().theme) writeThemeMirror(values.theme)
  // A remembered spacing has meaning only while glosses are on. Otherwise it is dropped from the
  // result, though its stored text stays.
  return values.wordwiseGloss ? values : { ...values, spacingBeforeWordwise: null }
}

export function acceptReaderSetting<Name extends ReaderSettingName>(
  name: Name,
  value: ReaderSettingValues[Name],
): ReaderSettingValues[Name] {
  // A font size of 40 comes back as 28; a setting without `accept`, such as a flag, comes back
  // unchanged.
  return SETTINGS[name].accept?.(value) ?? value
}

export function saveReaderSetting<Name extends ReaderSettingName>(
  name: Name,
  value: ReaderSettingValues[Name],
): Promise<void> {
  const { key, serialize = String } = SETTINGS[name]
  const text = serialize(value)
  // The mirror is written before the database is asked, so it holds the new theme even while that
  // write is pending.
  if (name === 'theme') writeThemeMirror(text)
  return setSetting(key, text)
}

function readThemeMirror(): ReaderTheme | undefined {
  try {
    // A missing mirror becomes an empty text, which matches no theme and so gives undefined.
    return SETTINGS.theme.parse(localStorage.getItem(SETTINGS.theme.key) ?? '')
  } catch {
    return undefined
  }
}

function writeThemeMirror(theme: string): void {
  try {
    localStorage.setItem(SETTINGS.theme.key, theme)
  } catch {
    // The next book opens on light paper until its settings are read.
  }
}

/** The range limits new values only; a stored one is taken as it stands. */
function number(key: string, initial: number, min: number, max: number): Setting<number> {
  return { key, initial, parse: parseNumber, accept: (value) => clamp(value, min, max) }
}

function parseNumber(text: string): number | undefined {
  // The trim check is needed because `Number('')` is 0: a blank text would otherwise count as a
  // stored zero. "18" gives 18, while "abc" gives NaN and so undefined.
  return text.trim() && Number.isFinite(Number(text)) ? Number(text) : undefined
}

function flag(key: string, initial: boolean): Setting<boolean> {
  // `initial` applies only when nothing is stored; a stored text other than "true" means false,
  // even for a flag that starts as true.
  return { key, initial, parse: (text) => text === 'true' }
}

function choice<Value extends string>(
  key: string,
  initial: Value,
  values: readonly Value[],
): Setting<Value> {
  return { key, initial, parse: (text) => values.find((value) => value === text) }
}
