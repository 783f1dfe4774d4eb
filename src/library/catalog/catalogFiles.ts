import { isRecord, isText, numberOrZero, textOrEmpty } from '../../utils/json'
/** The two files that the server publishes about the bookstore, and how far they are trusted. */

import { SERVER_ORIGIN } from '../../utils/network/serverOrigin'
import type { FingerprintBasis } from '../../vocab/coverage/coverageCache'
import { CATALOG_BOOK_FORMS, CATALOG_BOOK_TAGS } from './catalogTerms'

interface CatalogDifficulty {
  /** From 1 to 10.9. */
  level: number
  requiredVocab: number | null
}

/** What the catalog doesn't say, or says wrongly, is "" or 0. */
export interface CatalogBook {
  id: string
  title: string
  subtitle: string
  author: string
  category: string
  form: string
  tags: string[]
  blurb: string
  coverUrl: string
  coverThumbUrl: string
  wordCount: number
  addedAt: string
  difficulty: CatalogDifficulty | null
  /** A key of `BOOK_SOURCE_NAMES`, or a name to show as it is. */
  source: string
  sourceUrl: string
  epubUrl: string
  epubBytes: number
}

export interface BookstoreCatalog {
  version: number
  updated: string
  /** What the fingerprints must have been made with. */
  difficultyMeta: FingerprintBasis | null
  books: CatalogBook[]
}

/** A catalog as it arrives. */
interface CatalogFile extends Pick<BookstoreCatalog, 'version' | 'updated'> {
  difficultyMeta?: FingerprintBasis | null
  books: ListedBook[]
}

type ListedBook = Pick<CatalogBook, 'id' | 'title'> & Record<string, unknown>

export interface FingerprintsMeta extends FingerprintBasis {
  formatVersion: number
  wordlistHash: number
}

export interface BookstoreFingerprints {
  version: number
  generatedBy: string
  meta: FingerprintsMeta
  /** By catalog id. */
  books: Record<string, { code: string }>
}

/** No encoding makes these a part of a route or the name of a file. */
const UNUSABLE_IDS = ['', '.', '..']

export function isCatalogFile(value: unknown): value is CatalogFile {
  if (!isRecord(value) || !Array.isArray(value.books)) return false
  return (
    Number.isInteger(value.version) &&
    isText(value.updated) &&
    value.books.every((book) => isText(book?.id) && isText(book?.title))
  )
}

export function isFingerprintsFile(value: unknown): value is BookstoreFingerprints {
  if (!isRecord(value)) return false
  const { version, generatedBy, meta, books } = value
  return (
    isRecord(meta) &&
    [version, meta.formatVersion, meta.analyzerVersion, meta.wordlistHash].every(
      Number.isInteger,
    ) &&
    [generatedBy, meta.dictSha256, meta.cocaSha256].every(isText) &&
    isRecord(books) &&
    Object.values(books).every((book) => isRecord(book) && isText(book.code))
  )
}

export function sameFingerprintBasis(a: FingerprintBasis, b: FingerprintBasis): boolean {
  return (
    a.analyzerVersion === b.analyzerVersion &&
    a.dictSha256 === b.dictSha256 &&
    a.cocaSha256 === b.cocaSha256
  )
}

/** Of several books with one id the first is kept. */
export function normalizeCatalog(catalog: CatalogFile): BookstoreCatalog {
  const takenIds = new Set(UNUSABLE_IDS)
  const books = catalog.books.filter(({ id }) => !takenIds.has(id) && takenIds.add(id))
  return {
    ...catalog,
    difficultyMeta: catalog.difficultyMeta ?? null,
    books: books.map(normalizeBook),
  }
}

export function smallCoverOf(book: CatalogBook): string {
  return book.coverThumbUrl || book.coverUrl
}

function normalizeBook(book: ListedBook): CatalogBook {
  return {
    ...book,
    subtitle: textOrEmpty(book.subtitle),
    author: textOrEmpty(book.author),
    category: textOrEmpty(book.category),
    form: normalizeBookForm(book.form),
    tags: normalizeBookTags(book.tags),
    blurb: textOrEmpty(book.blurb),
    coverUrl: safeUrl(book.coverUrl),
    coverThumbUrl: normalizeCoverThumbUrl(book.coverThumbUrl),
    wordCount: numberOrZero(book.wordCount),
    addedAt: textOrEmpty(book.addedAt),
    difficulty: normalizeDifficulty(book.difficulty),
    source: textOrEmpty(book.source),
    sourceUrl: safeUrl(book.sourceUrl),
    epubUrl: safeUrl(book.epubUrl),
    epubBytes: numberOrZero(book.epubBytes),
  }
}

function normalizeDifficulty(value: unknown): CatalogDifficulty | null {
  const { level, requiredVocab } = Object(value)
  const hasLevel = typeof level === 'number' && level >= 1 && level <= 10.9
  const hasVocab = requiredVocab === null || (Number.isInteger(requiredVocab) && requiredVocab > 0)
  return hasLevel && hasVocab ? { level, requiredVocab } : null
}

function normalizeBookForm(value: unknown): string {
  return CATALOG_BOOK_FORMS.has(value) ? textOrEmpty(value) : ''
}

function normalizeBookTags(value: unknown): string[] {
  return Array.isArray(value) ? [...new Set(value)].filter((tag) => CATALOG_BOOK_TAGS.has(tag)) : []
}

function normalizeCoverThumbUrl(value: unknown): string {
  const url = textOrEmpty(value).trim()
  return /^https:\/\/\S+$/.test(url) ? url : ''
}

/** These URLs are fetched and opened, so only HTTPS passes, and HTTP to our own server. */
function safeUrl(value: unknown): string {
  const text = textOrEmpty(value)
  try {
    const { protocol, origin } = new URL(text)
    return protocol === 'https:' || (protocol === 'http:' && origin === SERVER_ORIGIN) ? text : ''
  } catch {
    return ''
  }
}
