/*
 * Holds the state of the dialog that shows a saved sentence in its paragraphs. Opening shows the
 * stored snapshot at once if it contains the sentence; otherwise the dialog loads while the book's
 * file is read, and what is found there is both shown and saved with the word. A failed read falls
 * back to whatever was stored, possibly null.
 */
import { useState } from 'react'
import {
  bookDataToArrayBuffer,
  type ContextSnapshot,
  db,
  updateStagedWordSnapshot,
} from '../../db/database'
import { holdsSentence, snapshotFromStoredEpub } from '../../reader/storedSnapshot'
import type { ContextRecord } from './useContextRecords'

/** The open dialog with the paragraphs around a sentence. */
interface SourceContext {
  record: ContextRecord
  snapshot: ContextSnapshot | null
  loading: boolean
}

/** Finds the paragraphs around a saved sentence: stored with the word, or else in the book's file. */
export function useSourceContext() {
  const [context, setContext] = useState<SourceContext | null>(null)

  async function openContext(record: ContextRecord) {
    const stored = storedSnapshot(record)
    const isComplete = stored !== null && holdsSentence(stored, record.text)
    setContext({ record, snapshot: stored, loading: !isComplete })
    if (isComplete) return
    const found = await readFromBook(record).catch(() => null)
    if (found) updateStagedWordSnapshot(record.stagedWordId, found).catch(() => {})
    const snapshot = found ?? stored
    // The read can outlast the dialog. Comparing the record by identity drops a result whose
    // dialog was closed or now shows another sentence.
    setContext((open) => (open?.record === record ? { record, snapshot, loading: false } : open))
  }

  return { context, openContext, closeContext: () => setContext(null) }
}

function storedSnapshot({ snapshotText, hlStart, hlEnd }: ContextRecord): ContextSnapshot | null {
  // An offset of 0 is valid, so the offsets are compared with undefined and not tested for truth.
  if (!snapshotText || hlStart === undefined || hlEnd === undefined) return null
  return { snapshotText, hlStart, hlEnd }
}

async function readFromBook(record: ContextRecord): Promise<ContextSnapshot | null> {
  const book = await db.books.get(record.bookId)
  if (!book?.data || book.fileDropped) return null
  const bytes = await bookDataToArrayBuffer(book.data)
  return snapshotFromStoredEpub(record.bookId, bytes, record.cfi, record.text)
}
