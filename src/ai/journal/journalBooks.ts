import { db, dropBookCaches, hasUserMarks, retireBook } from '../../db/database'
import { tryOpenExternalUrl } from '../../platform/externalLinks'
import { getCurrentPath, type NavigateOptions } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { showToast } from '../../ui/overlays/useToast'
import { singleFlight } from '../../utils/async'
import { ServerError } from '../../utils/network/serverRequest'
import { DAY_MS } from '../../utils/time/days'
import { textBookFields } from '../textBook'
import type { JournalArticle } from './journalArticle'
import { fetchJournalArticle } from './journalClient'

/** Raise it when the text of the book changes its form: older books are then made anew. */
const JOURNAL_VERSION = 3

/** One download and one book, even when two screens ask for the same article. */
const downloadArticle = singleFlight(
  async (id: JournalArticle['id']) => {
    const article = await fetchJournalArticle(id)
    return { article, bookId: await importJournalArticleAsBook(article) }
  },
  (id) => id,
)

/** Opens an article in the reader, else at its source. A second tap on the same screen joins the first. */
export const openJournalArticle = singleFlight(
  async (
    listed: Pick<JournalArticle, 'id' | 'sourceUrl'>,
    navigate: (path: string, options?: NavigateOptions) => void,
    from?: string,
  ): Promise<'reader' | 'external' | 'failed'> => {
    // A slow connection may answer when the user has already moved to another screen.
    const openedFrom = getCurrentPath()
    const hasLeft = () => getCurrentPath() !== openedFrom
    let { sourceUrl } = listed
    try {
      const { article, bookId } = await downloadArticle(listed.id)
      if (bookId !== undefined && !hasLeft()) {
        navigate(ROUTES.epubReader(bookId), from ? { state: { from } } : undefined)
        return 'reader'
      }
      sourceUrl = article.sourceUrl || sourceUrl
    } catch (error) {
      if (error instanceof ServerError && !error.status) {
        // Without a network the source would be the browser's error page.
        if (!hasLeft()) showToast('下载失败，请检查网络', { tone: 'error' })
        return 'failed'
      }
      console.warn('[journal] Opening the source instead:', error)
    }
    return !hasLeft() && (await tryOpenExternalUrl(sourceUrl)) ? 'external' : 'failed'
  },
  ({ id }) => `${getCurrentPath()} ${id}`,
)

/** The id of the article's book, which stands on no shelf; undefined for an article without text. */
export async function importJournalArticleAsBook(
  article: JournalArticle,
): Promise<number | undefined> {
  if (!article.body?.trim()) return undefined
  const existing = await db.books.filter(({ journalId }) => journalId === article.id).last()
  if (existing?.journalVersion === JOURNAL_VERSION && !existing.fileDropped) return existing.id
  if (existing) dropBookCaches(existing.id)
  return db.books.put({
    ...(existing && { id: existing.id }),
    ...textBookFields(journalBookText(article)),
    title: article.title,
    author: article.sourceName,
    filename: `journal-${article.id}.txt`,
    source: 'journal',
    journalId: article.id,
    journalVersion: JOURNAL_VERSION,
  })
}

/**
 * Deletes the text of old articles, except those in which the user saved something. Their entries
 * stay, to which reading time belongs. Returns how many.
 */
export async function purgeOldJournalBooks(days = 30, now = Date.now()): Promise<number> {
  const oldIds = await db.books
    .filter(({ source, fileDropped }) => source === 'journal' && !fileDropped)
    .filter(({ addedAt }) => (addedAt ?? 0) < now - days * DAY_MS)
    .primaryKeys()
  let retired = 0
  for (const id of oldIds) {
    try {
      if (await hasUserMarks(id)) continue
      await retireBook(id)
      retired += 1
    } catch {
      // The next purge tries again.
    }
  }
  return retired
}

function journalBookText({ body = '', sourceName, license }: JournalArticle): string {
  return `${body.trim()}\n\n\n—— ${sourceName} · ${license}`
}
