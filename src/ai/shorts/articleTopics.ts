import { formatDateKeyLabel } from '../../utils/time/dateText'
import { DAY_MS } from '../../utils/time/days'

/** What daily articles are about, one after the other. */
export const ARTICLE_TOPICS = [
  { key: 'workplace', title: '职场沟通' },
  { key: 'family', title: '家庭生活' },
  { key: 'city', title: '城市观察' },
  { key: 'travel', title: '旅行途中' },
  { key: 'health', title: '健康与身体' },
  { key: 'study', title: '学习与考试' },
  { key: 'nature', title: '自然与季节' },
  { key: 'tech', title: '科技与工具' },
  { key: 'food', title: '饮食与做饭' },
  { key: 'hobby', title: '运动与爱好' },
  { key: 'emotion', title: '情绪与关系' },
  { key: 'money', title: '金钱与消费' },
] as const

/** A book that an article may be about. */
export interface SuitableBook {
  bookId: number
  bookTitle: string
}

interface ArticleTopicChoice {
  /** Of a topic, or "book:" and a book's id. */
  key: string
  title: string
  label: string
  source: 'pool' | 'book'
}

/** The topics take turns; the last turn of each round goes to one of the user's books, if there is one. */
export function articleTopic(
  dayIndex: number,
  dateKey?: string,
  books: SuitableBook[] = [],
): ArticleTopicChoice {
  const day = Math.max(0, Math.floor(dayIndex))
  const slot = day % ARTICLE_TOPICS.length
  const round = Math.floor(day / ARTICLE_TOPICS.length)
  const prefix = dateKey ? `${formatDateKeyLabel(dateKey)} · ` : ''
  const book = slot === ARTICLE_TOPICS.length - 1 && books[round % books.length]
  if (book) {
    const label = `${prefix}与《${book.bookTitle}》相关的原创短文`
    return { key: `book:${book.bookId}`, title: book.bookTitle, label, source: 'book' }
  }
  const { key, title } = ARTICLE_TOPICS[slot]!
  return { key, title, label: prefix + title, source: 'pool' }
}

/** Whole days from the first of January 1970; 0 for a text that names no day. */
export function dayIndexOfDateKey(dateKey: string): number {
  const time = /^\d{4}-\d{2}-\d{2}$/.test(dateKey) ? Date.parse(`${dateKey}T00:00:00Z`) : Number.NaN
  const isDay = !Number.isNaN(time) && new Date(time).toISOString().startsWith(dateKey)
  return isDay ? Math.floor(time / DAY_MS) : 0
}
