import { randomUUID } from 'node:crypto'
import type {
  LeaderboardEntry,
  SharedBook,
  SharedBookUpload,
  SharedSort,
} from '../../src/library/sharedList/sharedBookTypes'
import { collapseLower } from '../../src/utils/text/foldText'
import { startOfDay, startOfWeek } from '../../src/utils/time/days'
import type { Account, AccountStore } from '../accounts'
import { readDataFile, replaceFile } from '../dataFile'
import { refuse } from '../refusal'

interface Recommendation {
  accountId: string
  at: number
  /** A withdrawn one is kept, since it still counts towards its day's limit. */
  withdrawn?: boolean
}

/** As its first reader uploaded it; `cover` is a data URL or empty. */
interface StoredBook extends SharedBookUpload {
  id: string
  recommendations: Recommendation[]
  reportedBy: string[]
}

interface SharedBookStoreOptions {
  accounts: AccountStore
  /** The file that the list is stored in; without it the list is lost with the process. */
  file?: string
  now?: () => number
}

const DAILY_LIMIT = 20
const LEADERBOARD_LENGTH = 10
/** Nobody reviews reports here, so this many readers take a book off the list. */
const REPORTS_TO_HIDE = 3

/** The books that readers recommend to one another. */
export class SharedBookStore {
  #books: StoredBook[]
  #accounts: AccountStore
  #file: string | undefined
  #now: () => number

  constructor({ accounts, file, now = Date.now }: SharedBookStoreOptions) {
    this.#books = readDataFile<StoredBook[]>(file, Array.isArray) ?? []
    this.#accounts = accounts
    this.#file = file
    this.#now = now
  }

  /** Returns the book's id. Title and author identify a book, and each reader counts once for it. */
  recommend(account: Account, upload: SharedBookUpload): string {
    const known = this.#books.find((book) => matchKey(book) === matchKey(upload))
    if (known && this.#isRecommendedBy(known, account)) return known.id
    this.#checkDailyLimit(account, known)
    const book = known ?? { ...upload, id: randomUUID(), recommendations: [], reportedBy: [] }
    if (!known) this.#books.push(book)
    if (this.#standing(book).length === 0) Object.assign(book, upload)
    book.cover ||= upload.cover
    book.recommendations = book.recommendations.filter(({ accountId }) => accountId !== account.id)
    book.recommendations.push({ accountId: account.id, at: this.#now() })
    this.#save()
    return book.id
  }

  /** Does nothing when there is nothing to withdraw: a device may remember more than the server. */
  withdraw(account: Account, id: string): void {
    const book = this.#books.find((candidate) => candidate.id === id)
    const own = book?.recommendations.find(({ accountId }) => accountId === account.id)
    if (!book || !own) return
    own.withdrawn = true
    if (this.#standing(book).length === 0) book.cover = ''
    this.#save()
  }

  report(account: Account, id: string): void {
    const book = this.#books.find((candidate) => candidate.id === id)
    if (!book) throw refuse(404, 'not_found', '这本书已不在众荐书目中')
    if (!book.reportedBy.includes(account.id)) book.reportedBy.push(account.id)
    this.#save()
  }

  /** Only the device knows what fits its user, so "fit" hands it the most recommended books first. */
  list(account: Account, sort: SharedSort): SharedBook[] {
    const count = (book: StoredBook) => this.#standing(book).length
    const latest = (book: StoredBook) => this.#standing(book).at(-1)!.at
    return this.#listed()
      .reverse()
      .sort((a, b) => (sort === 'fit' ? count(b) - count(a) : 0) || latest(b) - latest(a))
      .map((book) => ({
        id: book.id,
        title: book.title,
        author: book.author,
        fingerprint: book.fingerprint,
        coverUrl: book.cover && `/v1/shared-books/${book.id}/cover`,
        recommendCount: count(book),
        recommendedByMe: this.#isRecommendedBy(book, account),
      }))
  }

  /** Who recommended the most books since Monday. */
  leaderboard(account: Account): LeaderboardEntry[] {
    const monday = startOfWeek(this.#now())
    const counts = new Map<string, number>()
    for (const { accountId, at } of this.#listed().flatMap((book) => this.#standing(book))) {
      if (at >= monday) counts.set(accountId, (counts.get(accountId) ?? 0) + 1)
    }
    return [...counts]
      .sort(([, a], [, b]) => b - a)
      .slice(0, LEADERBOARD_LENGTH)
      .map(([id, count]) => ({
        nickname: this.#accounts.findById(id)!.nickname,
        count,
        isMe: id === account.id,
      }))
  }

  coverOf(id: string): string | undefined {
    return this.#listed().find((book) => book.id === id)?.cover
  }

  #listed(): StoredBook[] {
    return this.#books.filter(
      (book) => book.reportedBy.length < REPORTS_TO_HIDE && this.#standing(book).length > 0,
    )
  }

  /** Oldest first. Recommendations end with their account. */
  #standing({ recommendations }: StoredBook): Recommendation[] {
    return recommendations.filter(
      ({ accountId, withdrawn }) => !withdrawn && this.#accounts.findById(accountId),
    )
  }

  #isRecommendedBy(book: StoredBook, account: Account): boolean {
    return this.#standing(book).some(({ accountId }) => accountId === account.id)
  }

  #checkDailyLimit(account: Account, wanted: StoredBook | undefined): void {
    const midnight = startOfDay(this.#now())
    const isToday = ({ accountId, at }: Recommendation) =>
      accountId === account.id && at >= midnight
    const today = this.#books.filter(
      (book) => book !== wanted && book.recommendations.some(isToday),
    )
    if (today.length < DAILY_LIMIT) return
    throw refuse(429, 'UPLOAD_LIMIT_REACHED', `每天最多推荐 ${DAILY_LIMIT} 本`)
  }

  #save(): void {
    if (this.#file) replaceFile(this.#file, JSON.stringify(this.#books))
  }
}

function matchKey({ title, author }: SharedBookUpload): string {
  return `${collapseLower(title)}\n${collapseLower(author)}`
}
