/*
 * Holds one table that says for each reader setting where it is stored, what it starts as, and how
 * it is read, bounded and written. Loading asks the database for all keys at once and lays the
 * readable values over the defaults. Changing a setting takes two steps: the caller first passes
 * the value through `acceptReaderSetting`, then hands the result to `saveReaderSetting`, which
 * does not bound it. The theme is also mirrored in `localStorage`, which can be read without
 * waiting, so the first paint has the right paper.
 */
import type { HighlightColor } from '../../../engine/src/protocol'
import { getSettings, writeSetting } from '../../db/database'
import { choice, SETTINGS, type Setting } from '../../db/settingKeys'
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

/**
 * What the table needs beyond a plain stored setting.
 */
interface ReaderSetting<Value> extends Setting<Value> {
  /** Brings a new value into range; a stored one is taken as it stands. */
  accept?(value: Value): Value
}

/**
 * The mapped type demands an entry for each name in `ReaderSettingValues`, so a new setting does
 * not compile until it has one.
 */
const READER_SETTINGS: { [Name in ReaderSettingName]: ReaderSetting<ReaderSettingValues[Name]> } = {
  fontSize: limited(SETTINGS.fontSize, 12, 28),
  theme: choice(SETTINGS.pageTheme.key, 'light', READER_THEMES),
  readingMode: choice(SETTINGS.readingMode.key, 'scrolled', READING_MODES),
  wordMarking: SETTINGS.wordMarking,
  spacing: limited(SETTINGS.lineSpacing, 1.2, 2.4),
  paragraphSpacing: limited(SETTINGS.paragraphSpacing, 0, 2),
  fontName: choice(SETTINGS.fontName.key, 'inter', READER_FONT_KEYS),
  brightness: limited(SETTINGS.pageBrightness, 0, 100),
  tapLookupEnabled: SETTINGS.tapLookup,
  highlightColor: choice(SETTINGS.highlightColor.key, 'blue', HIGHLIGHT_COLOR_KEYS),
  letterSpacing: limited(SETTINGS.letterSpacing, 0, 0.1),
  sideMargin: limited(SETTINGS.sideMargin, 0, 40),
  tierColoring: SETTINGS.tierColoring,
  tierEnabled: {
    key: SETTINGS.coloredTiers.key,
    initial: DEFAULT_WORDWISE_TIERS,
    parse: (text) => sanitizeWordwiseTiers(parseJson(text)),
    accept: sanitizeWordwiseTiers,
    serialize: JSON.stringify,
  },
  tierSimpleFade: SETTINGS.tierSimpleFade,
  quickCard: SETTINGS.quickCard,
  autoSpeak: SETTINGS.lookupAutoSpeak,
  lookupPanelPlacement: SETTINGS.lookupPanelPlacement,
  lookupPanelConfig: {
    key: SETTINGS.lookupPanelConfig.key,
    initial: DEFAULT_LOOKUP_PANEL_CONFIG,
    // A stored text that can't be read gives the fixed default. The panel derived from the former
    // lookup engine is used only where no panel was stored.
    parse: (text) => parseLookupPanelConfig(text) ?? DEFAULT_LOOKUP_PANEL_CONFIG,
    accept: normalizeLookupPanelConfig,
    serialize: serializeLookupPanelConfig,
  },
  wordwiseGloss: SETTINGS.wordwise,
  wordwiseDensity: {
    key: SETTINGS.wordwiseDensity.key,
    initial: 'normal',
    parse: normalizeWordwiseDensity,
    accept: normalizeWordwiseDensity,
  },
  spacingBeforeWordwise: SETTINGS.lineSpacingBeforeWordwise,
}

/**
 * Loading relies on this order to match the texts it gets with their settings.
 */
export const READER_SETTING_NAMES = Object.keys(READER_SETTINGS) as ReaderSettingName[]

/** What holds until the database has answered: the defaults, and the theme of the last visit. */
export function initialReaderSettings(): ReaderSettingValues {
  const defaults = READER_SETTING_NAMES.map((name) => [name, READER_SETTINGS[name].initial])
  return {
    ...Object.fromEntries(defaults),
    theme: readThemeMirror() ?? READER_SETTINGS.theme.initial,
  }
}

export async function loadReaderSettings(): Promise<ReaderSettingValues> {
  // The former engine's key is asked for first and taken off the front, so `texts[index]` belongs
  // to `READER_SETTING_NAMES[index]`.
  const [formerEngine = null, ...texts] = await getSettings([
    SETTINGS.formerLookupEngine.key,
    ...READER_SETTING_NAMES.map((name) => READER_SETTINGS[name].key),
  ])
  // Settings that are absent or unreadable are left out altogether; an entry holding undefined
  // would overwrite the default in the spread below.
  const stored = READER_SETTING_NAMES.flatMap((name, index) => {
    const text = texts[index]
    const value = typeof text === 'string' ? READER_SETTINGS[name].parse(text) : undefined
    return value === undefined ? [] : [[name, value]]
  })
  // Later spreads win: the defaults, then the panel of the former engine, then what is stored.
  const values: ReaderSettingValues = {
    ...initialReaderSettings(),
    lookupPanelConfig: defaultLookupPanelConfig(formerEngine),
    ...Object.fromEntries(stored),
  }
  // A restored backup changes the stored theme without its mirror.
  if (values.theme !== initialReaderSettings().theme) writeThemeMirror(values.theme)
  // A remembered spacing means something only while the glosses are on. Left over without them, it
  // would be restored at the wrong time.
  return values.wordwiseGloss ? values : { ...values, spacingBeforeWordwise: null }
}

export function acceptReaderSetting<Name extends ReaderSettingName>(
  name: Name,
  value: ReaderSettingValues[Name],
): ReaderSettingValues[Name] {
  // Settings without `accept` pass unchanged. A font size of 40 becomes 28 here, whereas a stored
  // 40 is loaded as 40.
  return READER_SETTINGS[name].accept?.(value) ?? value
}

export function saveReaderSetting<Name extends ReaderSettingName>(
  name: Name,
  value: ReaderSettingValues[Name],
): Promise<void> {
  // Written before the database and without waiting, so the next opening finds the new theme even
  // while the write is under way.
  if (name === 'theme') writeThemeMirror(String(value))
  return writeSetting(READER_SETTINGS[name], value)
}

/**
 * Access to `localStorage` can throw, for instance when the browser blocks storage; the default
 * theme then holds.
 */
function readThemeMirror(): ReaderTheme | undefined {
  try {
    return READER_SETTINGS.theme.parse(localStorage.getItem(READER_SETTINGS.theme.key) ?? '')
  } catch {
    return undefined
  }
}

function writeThemeMirror(theme: string): void {
  try {
    localStorage.setItem(READER_SETTINGS.theme.key, theme)
  } catch {
    // The next book opens on light paper until its settings are read.
  }
}

/**
 * Adds the range to a copy, so the shared entry in `SETTINGS` stays without it.
 */
function limited(setting: Setting<number>, min: number, max: number): ReaderSetting<number> {
  return { ...setting, accept: (value) => clamp(value, min, max) }
}
