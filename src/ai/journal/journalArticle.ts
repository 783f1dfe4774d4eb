import { deckCoverHue } from '../../utils/coverHue'
import { API_BASE } from '../../utils/network/serverOrigin'

/** An article from an outside source, as the server sends it. */
export interface JournalArticle {
  id: string | number
  title: string
  sourceName: string
  sourceId: string
  section?: string
  wordCount?: number
  /** An absolute URL, or a path below the API. */
  coverUrl?: string
  sourceUrl: string
  /** Lists may leave it out. */
  body?: string
  license: string
}

const JOURNAL_WORDS_PER_MINUTE = 180

const SECTION_LABELS = new Map<string | undefined, string>([
  ['science', '科学'],
  ['nature', '自然'],
  ['culture', '文化'],
  ['data', '数据'],
  ['technology', '科技'],
  ['history', '历史'],
])

export function journalSectionLabel(key: string | undefined): string {
  return SECTION_LABELS.get(key) ?? '阅读'
}

/** Minutes up to an hour, then half hours; empty when the length is unknown. */
export function formatReadingDuration(wordCount = 0): string {
  if (!Number.isFinite(wordCount) || wordCount <= 0) return ''
  const minutes = wordCount / JOURNAL_WORDS_PER_MINUTE
  if (minutes <= 60) return `${Math.max(1, Math.round(minutes))} 分钟`
  return `${Math.ceil(minutes / 30) / 2} 小时`
}

export function journalCoverUrl({ coverUrl }: JournalArticle): string {
  const url = coverUrl?.trim() ?? ''
  return !url || url.startsWith('http') ? url : API_BASE + url
}

export function journalCoverGradient(sourceId: string): string {
  const hue = deckCoverHue(sourceId)
  return `linear-gradient(160deg, hsl(${hue} 42% 34%), hsl(${hue + 18} 38% 22%))`
}
