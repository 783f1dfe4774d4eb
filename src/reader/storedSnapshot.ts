import { parseMarkup } from '../../engine/src/shared/markup/parseMarkup'
import type { ContextSnapshot, StoredBytes } from '../db/schema'
import { buildSnapshotFromRange } from '../utils/markup/contextSnapshot'
import { loadBookZip, resolveZipPath } from './bookZip'
import { cfiSpineIndex, toRangeFromCfi } from './cfi'
import { readStoredSpine } from './storedSpine'

/** So much of a sentence must be found again; its end may have been completed when it was saved. */
const COMPARED_LETTERS = 40

/**
 * The paragraphs around a staged word, taken from the book's stored file. Null when the place cannot
 * be found or holds another sentence than the expected one.
 */
export async function snapshotFromStoredEpub(
  bookId: number,
  bytes: StoredBytes,
  cfi: string,
  expectedSentence: string,
): Promise<ContextSnapshot | null> {
  try {
    const chapter = await readChapter(bookId, bytes, cfi)
    const range = chapter && toRangeFromCfi(chapter, cfi)
    const snapshot = range && buildSnapshotFromRange(range)
    if (!snapshot) return null
    return holdsSentence(snapshot, expectedSentence) ? snapshot : null
  } catch {
    return null
  }
}

/** Snapshots saved long ago can lack their own sentence. */
export function holdsSentence({ snapshotText }: ContextSnapshot, sentence: string): boolean {
  return lettersOf(snapshotText).includes(lettersOf(sentence).slice(0, COMPARED_LETTERS))
}

/** A saved sentence can have other quotes and spaces than its book, and the numbers of notes. */
function lettersOf(text: string): string {
  return text.replace(/\P{L}/gu, '')
}

async function readChapter(
  bookId: number,
  bytes: StoredBytes,
  cfi: string,
): Promise<Document | null> {
  const { packagePath, hrefs } = await readStoredSpine(bookId, bytes)
  const href = hrefs[cfiSpineIndex(cfi) ?? -1]
  if (!href) return null
  const archive = await loadBookZip(bookId, bytes)
  const text = await archive.loadText(resolveZipPath(packagePath, href))
  return text ? parseMarkup(text).doc : null
}
