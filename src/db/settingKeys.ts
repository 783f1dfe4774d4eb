import { isRecord, parseJson } from '../utils/json'
import { normalizeHiddenSections, normalizeSectionOrder } from './cards/cardSections'
import type { SpotCheckRound } from './words/spotChecks'

/** How a value is stored as text under its key; `readSetting` and `writeSetting` go by it. */
export interface Setting<Value> {
  key: string
  initial: Value
  /** Undefined for a text that holds no acceptable value. */
  parse(text: string): Value | undefined
  /** `String` when absent. */
  serialize?(value: Value): string
  /** Describes this device's files or names its cards, so it never comes from a backup. */
  device?: true
  /** Names decks by their ids, which a restore has to translate. */
  holdsDeckIds?: true
}

type BackupRules = Pick<Setting<unknown>, 'device' | 'holdsDeckIds'>

export const DEFAULT_DAILY_CAP = 30

/** Every key of the settings table. A `text` of more than a word is parsed by the module that owns it. */
export const SETTINGS = {
  // Decks
  selectedDeckId: number('selected_deck_id', null, { holdsDeckIds: true }),
  activeWordbookId: number('active_wordbook_id', null, { holdsDeckIds: true }),
  newCardDeckOrder: json('new_card_deck_order', uniqueIds, { holdsDeckIds: true }),

  // A day of study
  dailyCap: { key: 'daily_card_cap', initial: DEFAULT_DAILY_CAP, parse: parseDailyCap },
  lastManualCap: number('daily_card_cap_last', DEFAULT_DAILY_CAP),
  tailFiller: flag('study_tail_filler_enabled', false),
  overdueRedistribution: onByDefault('overdue_redistribution_enabled'),
  postponedCards: text('overdue_redistributed', { device: true }),
  hardWordsToday: text('hard_word_board_today', { device: true }),
  hardWordsYesterday: text('hard_word_board_yesterday', { device: true }),
  hardWordTipDismissedOn: text('hard_word_tip_dismissed_date'),
  /** By day key, what was studied with cards and books that are deleted. */
  deletedLearnedCards: json('deleted_learned_cards', countsByKey),
  deletedReviews: json('deleted_reviews', countsByKey),
  deletedReadingTime: json('deleted_reading_time', countsByKey),
  // Kept for each day anew: the day ends the stored key.
  dailySnapshot: text('daily_'),
  dailySession: text('session_', { device: true }),

  // Cards
  cardBackSectionOrder: json('card_back_section_order', normalizeSectionOrder),
  hiddenCardBackSections: json('card_back_section_hidden', normalizeHiddenSections),
  customLinkTypes: text('custom_link_types'),
  /** Written by former versions, whose cards call their pictures by number. */
  packMediaMap: text('apkg_media_map'),

  // Vocabulary
  vocabTest: text('vocab_test_latest'),
  vocabTestHistory: list<{ date: string; estimateSize: number }>('vocab_test_history'),
  spotCheckHistory: list<SpotCheckRound>('vocab_spot_check_history'),
  loggedWordStatuses: text('vocab_status_snapshot'),
  loggedWordTotal: number('vocab_snapshot_total', null),
  /** Known words at the end of each day on which they were counted, by day key. */
  knownWordsByDay: json('vocab_day_totals', countsByKey),

  // Daily articles
  articleJudgments: onByDefault('article_judgment_enabled'),
  automaticArticles: flag('daily_article_auto_generate_enabled', false),
  automaticArticlesAfter: text('daily_article_auto_generate_resume_from'),

  // Books
  trashRetentionDays: {
    key: 'book_trash_retention_days',
    initial: 30,
    parse: parseTrashRetentionDays,
  },
  recommendedBooks: text('shared_uploaded_books_v1'),
  bookScanCache: text('book_scan_cache', { device: true }),
  bookScanExclusions: text('book_scan_excluded'),

  // Looking words up
  dictionaries: list('mdict_dicts', { device: true }),
  lookupExampleScope: choice('lookup_example_scope', 'all', ['all', 'book']),
  lookupPanelPlacement: choice('epub_lookup_panel_placement', 'avoid', ['avoid', 'center']),
  lookupAutoSpeak: flag('epub_lookup_auto_speak', true),
  lookupPanelConfig: text('epub_lookup_panel'),
  formerLookupEngine: text('epub_lookup_engine'),

  // The reader's page; `readerSettings.ts` limits the numbers and parses what is its own
  readerFullscreen: flag('reader_fullscreen', null),
  formerReaderFullscreen: flag('hide_status_bar', false),
  readingMode: text('epub_reading_mode'),
  pageTheme: text('epub_theme'),
  pageBrightness: number('epub_brightness', 100),
  fontName: text('epub_font_name'),
  fontSize: number('epub_fontSize', 18),
  lineSpacing: number('epub_spacing', 1.8),
  lineSpacingBeforeWordwise: number('epub_spacing_before_wordwise', null),
  paragraphSpacing: number('epub_paragraph_spacing', 1),
  letterSpacing: number('epub_letter_spacing', 0),
  sideMargin: number('epub_side_margin', 8),
  highlightColor: text('epub_highlight_color'),
  wordMarking: flag('epub_word_marking', true),
  tapLookup: flag('epub_tap_lookup', true),
  quickCard: flag('epub_quick_card', true),
  tierColoring: flag('epub_tier_coloring', true),
  coloredTiers: text('epub_tier_enabled'),
  tierSimpleFade: flag('epub_tier_simple_fade', true),
  wordwise: flag('epub_wordwise', false),
  wordwiseDensity: text('epub_wordwise_density'),

  // Listening
  listenRate: number('epub_tts_rate', null),
  cloudVoice: text('epub_tts_cloud_voice'),
  localSpeechEnabled: text('tts_local_enabled'),
  localSpeechFirst: text('tts_local_first'),
  localSpeechModel: text('tts_local_model'),
  localSpeechVoice: text('tts_local_voice'),
  sentenceAudioBytes: number('tts_sentence_cache_bytes', null, { device: true }),

  // The app itself
  ignoredUpdate: text('ignored_version_code'),
  promptedUpdate: number('update_prompted_version_code', null),
  betaWelcomeShown: text('beta_welcome_shown'),
  backupFiles: list('backup_files_meta', { device: true }),
}

const BY_KEY = new Map<string, Setting<unknown>>(
  Object.values(SETTINGS).map((setting) => [setting.key, setting]),
)
const DAY_KEY = /\d{4}-\d{2}-\d{2}$/

/** The setting that a stored key belongs to; undefined for a key that only former versions knew. */
export function settingOfKey(key: string): Setting<unknown> | undefined {
  return BY_KEY.get(key.replace(DAY_KEY, ''))
}

function number<Initial extends number | null>(
  key: string,
  initial: Initial,
  rules?: BackupRules,
): Setting<number | Initial> {
  return {
    key,
    initial,
    parse: (text) => (text.trim() && Number.isFinite(Number(text)) ? Number(text) : undefined),
    serialize: (value) => String(value ?? ''),
    ...rules,
  }
}

function flag<Initial extends boolean | null>(
  key: string,
  initial: Initial,
): Setting<boolean | Initial> {
  return { key, initial, parse: (text) => text === 'true' }
}

/** Only "false" switches it off. */
function onByDefault(key: string): Setting<boolean> {
  return { key, initial: true, parse: (text) => text !== 'false' }
}

export function choice<Value extends string>(
  key: string,
  initial: NoInfer<Value>,
  values: readonly Value[],
): Setting<Value> {
  return { key, initial, parse: (text) => values.find((value) => value === text) }
}

function text(key: string, rules?: BackupRules): Setting<string> {
  return { key, initial: '', parse: (stored) => stored, ...rules }
}

function list<Row = unknown>(key: string, rules?: BackupRules): Setting<Row[]> {
  return json(key, (stored): Row[] => (Array.isArray(stored) ? stored : []), rules)
}

function json<Value>(
  key: string,
  normalize: (stored: unknown) => Value,
  rules?: BackupRules,
): Setting<Value> {
  return {
    key,
    // Made anew each time, since its receiver may change it.
    get initial() {
      return normalize(undefined)
    },
    parse: (stored) => normalize(parseJson(stored)),
    serialize: (value) => JSON.stringify(normalize(value)),
    ...rules,
  }
}

function uniqueIds(stored: unknown): number[] {
  return Array.isArray(stored) ? [...new Set(stored.filter(Number.isInteger))] : []
}

function countsByKey(stored: unknown): Record<string, number> {
  const entries = isRecord(stored) ? Object.entries(stored) : []
  return Object.fromEntries(
    entries.filter((entry): entry is [string, number] => Number.isInteger(entry[1])),
  )
}

/** 0 leaves the number of new cards to the app. */
function parseDailyCap(stored: string): number {
  return Number.parseInt(stored, 10) || 0
}

function parseTrashRetentionDays(stored: string): number | undefined {
  return [0, 7, 30].find((days) => days === Number(stored))
}
