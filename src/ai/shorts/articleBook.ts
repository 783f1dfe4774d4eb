import { ARTICLE_AUTHOR } from '../../db/books/articles'
import { type DailyArticle, db } from '../../db/schema'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { showToast } from '../../ui/overlays/useToast'
import { textBookFields } from '../textBook'

/** Finds or makes the book in which an article is read; undefined for an article without text. */
export function saveArticleAsBook(
  article: DailyArticle,
): Promise<{ bookId: number; article: DailyArticle } | undefined> {
  return db.transaction('rw', db.books, db.articles, async () => {
    if (article.bookId !== undefined && (await db.books.get(article.bookId)))
      return { bookId: article.bookId, article }
    const bookId = (await findBookOfDate(article.dateKey)) ?? (await addBook(article))
    if (bookId === undefined) return undefined
    // Only this field: questions may have arrived since the article was read.
    await db.articles.update(article.dateKey, { bookId })
    return { bookId, article: { ...article, bookId } }
  })
}

/** Opens an article in the reader, which leads back to `from`. */
export async function openArticle(article: DailyArticle, from: string): Promise<void> {
  try {
    const saved = await saveArticleAsBook(article)
    if (saved) navigateTo(ROUTES.epubReader(saved.bookId), { state: { from } })
  } catch (error) {
    console.error('[shorts]', error)
    showToast('短文打开失败，请重试', { tone: 'error' })
  }
}

export async function findBookOfDate(key: string): Promise<number | undefined> {
  return (await db.books.filter(({ articleDateKey }) => articleDateKey === key).first())?.id
}

function addBook({ body, topicTitle, dateKey }: DailyArticle): Promise<number> | undefined {
  if (!body.trim()) return undefined
  return db.books.add({
    ...textBookFields(body.trim()),
    title: topicTitle,
    author: ARTICLE_AUTHOR,
    filename: `article-${dateKey}.txt`,
    source: 'article',
    articleDateKey: dateKey,
  })
}
