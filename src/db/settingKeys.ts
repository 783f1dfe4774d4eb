import { isRecord, parseJson } from '../utils/json'
import { normalizeHiddenSections, normalizeSectionOrder } from './cards/cardSections'
import {
  chooseLatest,
  type JoinValues,
  joinCounts,
  joinLinkTypes,
  joinLists,
  joinStudyDays,
  keepOurs,
} from './settingJoins'
import type { SpotCheckRound } from './words/spotChecks'

/** How a value is stored as text under its key; `readSetting` and `writeSetting` go by it. */
export interface Setting<Value> {
  key: string
  initial: Value
  /** Undefined for a text that holds no acceptable value. */
  parse(text: string): Value | undefined
  /** `String` when absent. */
  serialize?(value: Value): string
}

/** What a restore does with a setting; a function joins the backup's value with the device's own. */
type RestoreRule =
  /** A choice of the user: the backup's takes the place of the device's. */
  | 'replace'
  /** Describes files of the device, which no backup holds. */
  | 'keep'
  /** Names records by their ids, which are others here. */
  | 'cardIds'
  | 'deckIds'
  | 'bookIds'
  /** Names the deck to study, so a device with cards of its own keeps its choice. */
  | 'studiedDeck'
  /** Belongs to the log of known words, and is restored with it. */
  | 'changeLog'
  /** Belongs to the review log, and is restored with it. */
  | 'reviewLog'
  /** Sums up stored files, so it is worked out anew. */
  | 'recount'
  | JoinValues

/** A key of the settings table. */
export interface StoredSetting<Value> extends Setting<Value> {
  restore: RestoreRule
}

export const DEFAULT_DAILY_CAP = 30

/** Every key of the settings table. A `text` of more than a word is parsed by the module that owns it. */
export const SETTINGS = {
  // Decks
  selectedDeckId: number('selected_deck_id', null, 'deckIds'),
  activeWordbookId: number('active_wordbook_id', null, 'studiedDeck'),
  newCardDeckOrder: json('new_card_deck_order', uniqueIds, 'deckIds'),

  // A day of study
  dailyCap: {
    key: 'daily_card_cap',
    initial: DEFAULT_DAILY_CAP,
    parse: parseDailyCap,
    restore: 'replace' as const,
  },
  lastManualCap: number('daily_card_cap_last', DEFAULT_DAILY_CAP, 'replace'),
  tailFiller: flag('study_tail_filler_enabled', false),
  overdueRedistribution: onByDefault('overdue_redistribution_enabled'),
  postponedCards: text('overdue_redistributed', 'cardIds'),
  hardWordsToday: text('hard_word_board_today', 'cardIds'),
  hardWordsYesterday: text('hard_word_board_yesterday', 'cardIds'),
  hardWordTipDismissedOn: text('hard_word_tip_dismissed_date', 'replace'),
  /** By day key, what was studied with cards and books that are deleted. */
  deletedLearnedCards: json('deleted_learned_cards', countsByKey, 'reviewLog'),
  deletedReviews: json('deleted_reviews', countsByKey, 'reviewLog'),
  deletedReadingTime: json('deleted_reading_time', countsByKey, joinCounts),
  // Kept for each day anew: the day ends the stored key.
  dailySnapshot: text('daily_', joinStudyDays),
  dailySession: text('session_', 'cardIds'),
  /** When the deleted reviews of the day were made; former versions only counted them. */
  deletedReviewTimes: list<number>('deleted_review_times_', 'reviewLog'),
  deletedLearnedTimes: list<number>('deleted_learned_times_', 'reviewLog'),

  // Cards
  cardBackSectionOrder: json('card_back_section_order', normalizeSectionOrder, 'replace'),
  hiddenCardBackSections: json('card_back_section_hidden', normalizeHiddenSections, 'replace'),
  customLinkTypes: text('custom_link_types', joinLinkTypes),
  /** Written by former versions, whose cards call their pictures by number. */
  packMediaMap: text('apkg_media_map', keepOurs),

  // Vocabulary
  vocabTest: text('vocab_test_latest', chooseLatest('testedAt')),
  vocabTestHistory: list<{ date: string; estimateSize: number }>(
    'vocab_test_history',
    joinLists(({ date, estimateSize }) => `${date} ${estimateSize}`),
  ),
  spotCheckHistory: list<SpotCheckRound>(
    'vocab_spot_check_history',
    joinLists(({ roundId }) => String(roundId), 'newest first'),
  ),
  loggedWordStatuses: text('vocab_status_snapshot', 'changeLog'),
  loggedWordTotal: number('vocab_snapshot_total', null, 'changeLog'),
  /** Known words at the end of each day on which they were counted, by day key. */
  knownWordsByDay: json('vocab_day_totals', countsByKey, 'changeLog'),

  // Daily articles
  articleJudgments: onByDefault('article_judgment_enabled'),
  automaticArticles: flag('daily_article_auto_generate_enabled', false),
  automaticArticlesAfter: text('daily_article_auto_generate_resume_from', 'replace'),

  // Books
  trashRetentionDays: {
    key: 'book_trash_retention_days',
    initial: 30,
    parse: parseTrashRetentionDays,
    restore: 'replace' as const,
  },
  recommendedBooks: text('shared_uploaded_books_v1', 'bookIds'),
  bookScanCache: text('book_scan_cache', 'keep'),
  bookScanExclusions: text(
    'book_scan_excluded',
    joinLists(({ type, value }) => `${type} ${value}`),
  ),

  // Looking words up
  dictionaries: list('mdict_dicts', 'keep'),
  lookupExampleScope: choice('lookup_example_scope', 'all', ['all', 'book']),
  lookupPanelPlacement: choice('epub_lookup_panel_placement', 'avoid', ['avoid', 'center']),
  lookupAutoSpeak: flag('epub_lookup_auto_speak', true),
  lookupPanelConfig: text('epub_lookup_panel', 'replace'),
  formerLookupEngine: text('epub_lookup_engine', 'replace'),

  // The reader's page; `readerSettings.ts` limits the numbers and parses what is its own
  readerFullscreen: flag('reader_fullscreen', null),
  formerReaderFullscreen: flag('hide_status_bar', false),
  readingMode: text('epub_reading_mode', 'replace'),
  pageTheme: text('epub_theme', 'replace'),
  pageBrightness: number('epub_brightness', 100, 'replace'),
  fontName: text('epub_font_name', 'replace'),
  fontSize: number('epub_fontSize', 18, 'replace'),
  lineSpacing: number('epub_spacing', 1.8, 'replace'),
  lineSpacingBeforeWordwise: number('epub_spacing_before_wordwise', null, 'replace'),
  paragraphSpacing: number('epub_paragraph_spacing', 1, 'replace'),
  letterSpacing: number('epub_letter_spacing', 0, 'replace'),
  sideMargin: number('epub_side_margin', 8, 'replace'),
  highlightColor: text('epub_highlight_color', 'replace'),
  wordMarking: flag('epub_word_marking', true),
  tapLookup: flag('epub_tap_lookup', true),
  quickCard: flag('epub_quick_card', true),
  tierColoring: flag('epub_tier_coloring', true),
  coloredTiers: text('epub_tier_enabled', 'replace'),
  tierSimpleFade: flag('epub_tier_simple_fade', true),
  wordwise: flag('epub_wordwise', false),
  wordwiseDensity: text('epub_wordwise_density', 'replace'),

  // Listening
  listenRate: number('epub_tts_rate', null, 'replace'),
  cloudVoice: text('epub_tts_cloud_voice', 'replace'),
  localSpeechEnabled: text('tts_local_enabled', 'replace'),
  localSpeechFirst: text('tts_local_first', 'replace'),
  localSpeechModel: text('tts_local_model', 'replace'),
  localSpeechVoice: text('tts_local_voice', 'replace'),
  sentenceAudioBytes: number('tts_sentence_cache_bytes', null, 'recount'),

  // The app itself
  ignoredUpdate: text('ignored_version_code', 'replace'),
  promptedUpdate: number('update_prompted_version_code', null, 'replace'),
  betaWelcomeShown: text('beta_welcome_shown', 'replace'),
  backupFiles: list('backup_files_meta', 'keep'),
}

const BY_KEY = new Map<string, StoredSetting<unknown>>(
  Object.values(SETTINGS).map((setting) => [setting.key, setting]),
)
const DAY_KEY = /\d{4}-\d{2}-\d{2}$/

/** The setting that a stored key belongs to; undefined for a key that only former versions knew. */
export function settingOfKey(key: string): StoredSetting<unknown> | undefined {
  return BY_KEY.get(key.replace(DAY_KEY, ''))
}

function number<Initial extends number | null>(
  key: string,
  initial: Initial,
  restore: RestoreRule,
): StoredSetting<number | Initial> {
  return {
    key,
    initial,
    parse: (text) => (text.trim() && Number.isFinite(Number(text)) ? Number(text) : undefined),
    serialize: (value) => String(value ?? ''),
    restore,
  }
}

function flag<Initial extends boolean | null>(
  key: string,
  initial: Initial,
): StoredSetting<boolean | Initial> {
  return { key, initial, parse: (text) => text === 'true', restore: 'replace' }
}

/** Only "false" switches it off. */
function onByDefault(key: string): StoredSetting<boolean> {
  return { key, initial: true, parse: (text) => text !== 'false', restore: 'replace' }
}

export function choice<Value extends string>(
  key: string,
  initial: NoInfer<Value>,
  values: readonly Value[],
): StoredSetting<Value> {
  return {
    key,
    initial,
    parse: (text) => values.find((value) => value === text),
    restore: 'replace',
  }
}

function text(key: string, restore: RestoreRule): StoredSetting<string> {
  return { key, initial: '', parse: (stored) => stored, restore }
}

function list<Row = unknown>(key: string, restore: RestoreRule): StoredSetting<Row[]> {
  return json(key, (stored): Row[] => (Array.isArray(stored) ? stored : []), restore)
}

function json<Value>(
  key: string,
  normalize: (stored: unknown) => Value,
  restore: RestoreRule,
): StoredSetting<Value> {
  return {
    key,
    // Made anew each time, since its receiver may change it.
    get initial() {
      return normalize(undefined)
    },
    parse: (stored) => normalize(parseJson(stored)),
    serialize: (value) => JSON.stringify(normalize(value)),
    restore,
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
