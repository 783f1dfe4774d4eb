/*
 * Fetches, checks, stores and arranges the release notes. Server file and stored copy pass through
 * the same parser, so the screens can rely on the entry types whichever source they came from. The
 * remaining functions are pure helpers that group, date and match entries. List order is kept
 * throughout, and the index of an entry is its identity on the screens.
 */
import type { BuildChannel } from '../../platform/updates/buildChannel'
import { recordsIn, textOrEmpty } from '../../utils/json'
import { readCachedJson, writeCachedJson } from '../../utils/network/cachedJson'
import { SERVER_ORIGIN } from '../../utils/network/serverOrigin'
import { serverRequest } from '../../utils/network/serverRequest'

export interface ChangelogNote {
  type: string
  text: string
}

export interface ChangelogEntry {
  channel: string
  versionName: string
  versionCode: number
  publishedAt?: string
  notes: ChangelogNote[]
}

/**
 * The order here is the order on the card, and each key is the note type to match. The labels are
 * fallbacks for the page texts.
 */
export const CHANGELOG_SECTIONS = [
  { key: 'feature', glyph: '✨', label: '新增功能' },
  { key: 'improve', glyph: '🚀', label: '优化改进' },
  { key: 'fix', glyph: '🐛', label: '问题修复' },
] as const

/**
 * Derived from the list above, so a new section makes the groups literal in groupChangelogNotes
 * fail to compile until it has an array too.
 */
type NoteKind = (typeof CHANGELOG_SECTIONS)[number]['key'] | 'plain'

const CHANGELOG_URL = `${SERVER_ORIGIN}/changelog.json`
const CACHE_KEY = 'vesk_changelog_cache'

/** Entries and notes that break the format are dropped one by one. */
export function parseChangelogEntries(value: unknown): ChangelogEntry[] {
  return recordsIn(value).flatMap(({ channel, versionName, versionCode, publishedAt, notes }) => {
    // The version name is the one field an entry cannot do without. The others get a neutral
    // value: an empty channel, code 0, no date. Returning an empty array lets flatMap drop the
    // entry.
    if (typeof versionName !== 'string' || !versionName) return []
    return {
      channel: textOrEmpty(channel),
      versionName,
      versionCode: typeof versionCode === 'number' ? versionCode : 0,
      publishedAt: typeof publishedAt === 'string' ? publishedAt : undefined,
      notes: recordsIn(notes)
        .map(({ type, text }) => ({ type: textOrEmpty(type), text: textOrEmpty(text) }))
        .filter(({ text }) => text),
    }
  })
}

export async function fetchChangelog(): Promise<ChangelogEntry[]> {
  // The changing query value makes the address new for caches on the way, and no-store keeps the
  // browser's own cache out.
  const file = await serverRequest(`${CHANGELOG_URL}?t=${Date.now()}`, { cache: 'no-store' })
  const entries = parseChangelogEntries(file)
  // A file without a usable entry counts as a failure. Callers save after this returns, so such a
  // file cannot replace a good stored copy.
  if (entries.length === 0) throw new Error('EMPTY_CHANGELOG')
  return entries
}

export function loadChangelogCache(): ChangelogEntry[] | null {
  const entries = parseChangelogEntries(readCachedJson(CACHE_KEY))
  return entries.length > 0 ? entries : null
}

export function saveChangelogCache(entries: ChangelogEntry[]): void {
  writeCachedJson(CACHE_KEY, entries)
}

export function groupChangelogNotes(notes: ChangelogNote[]): Record<NoteKind, ChangelogNote[]> {
  const groups: Record<NoteKind, ChangelogNote[]> = { feature: [], improve: [], fix: [], plain: [] }
  for (const note of notes) {
    // The type is looked up in the section list and not used as an index, so a type such as "docs"
    // lands in plain instead of hitting a missing array.
    groups[CHANGELOG_SECTIONS.find(({ key }) => key === note.type)?.key ?? 'plain'].push(note)
  }
  return groups
}

/** Years in the order of their first entry; each entry keeps its index in the whole list. */
export function groupChangelogByYear(entries: ChangelogEntry[]) {
  const years = new Map<string, { entry: ChangelogEntry; index: number }[]>()
  for (const [index, entry] of entries.entries()) {
    // An entry without a readable date goes under "更早". The year is that of the local time zone:
    // 2024-12-31T20:00:00Z falls under 2025 in UTC+8, in agreement with the date printed beside
    // it.
    const year = String(parseDate(entry.publishedAt)?.getFullYear() ?? '更早')
    years.set(year, [...(years.get(year) ?? []), { entry, index }])
  }
  return [...years].map(([year, items]) => ({ year, items }))
}

export function formatChangelogDate(publishedAt: string | undefined): string {
  const date = parseDate(publishedAt)
  // getMonth counts from 0, hence the 1. Nothing is padded, so 7 March 2025 reads 2025/3/7.
  return date ? `${date.getFullYear()}/${date.getMonth() + 1}/${date.getDate()}` : ''
}

export function isCurrentBuildEntry(
  entry: ChangelogEntry,
  build: number | null,
  channel: string | null,
): boolean {
  // Both parts must match, since two channels may use the same code. A null build equals no entry,
  // as versionCode is a number.
  return entry.versionCode === build && entry.channel === channel
}

/** A developer's build has no notes of its own. */
export function normalizeChannel(channel: BuildChannel): string {
  return channel === 'dev' ? 'prod' : channel
}

/** The last card that begins at or above the line; the very last one at the end of the list. */
export function visibleEntryIndex(cardTops: number[], line: number, atEnd: boolean): number {
  // With tops -500, 8 and 600 and the line at 8, the first card below is index 2, so the result is
  // 1. At the end, or when none lies below, -1 selects the last card. The maximum keeps 0 for an
  // empty list or a first card still under the line.
  const firstBelow = atEnd ? -1 : cardTops.findIndex((top) => top > line)
  return Math.max(0, (firstBelow < 0 ? cardTops.length : firstBelow) - 1)
}

function parseDate(text: string | undefined): Date | null {
  // An invalid date does not throw but carries NaN as its time. Missing text becomes an empty
  // string, which takes the same way to null.
  const date = new Date(text ?? '')
  return Number.isNaN(date.getTime()) ? null : date
}
