import { db, type ShelfBook, shelfBookOf } from '../schema'

/** The books on the shelf, newest first. */
export async function getShelfBooks(): Promise<ShelfBook[]> {
  const books = await db.bookShelf.orderBy('addedAt').toArray()
  return books.filter(({ deletedAt }) => !deletedAt).reverse()
}

/** The same with the books in the trash. */
export function getAllShelfEntries(): Promise<ShelfBook[]> {
  return db.bookShelf.toArray()
}

/** Writes the shelf's copy of a book afresh; a book that has no place there loses it. */
export async function syncShelfEntry(id: number): Promise<void> {
  await db.transaction('rw', db.books, db.bookShelf, async () => {
    const book = await db.books.get(id)
    const entry = book && shelfBookOf(book)
    if (!entry) return db.bookShelf.delete(id)
    await db.bookShelf.put(keepOpeningTime(entry, await db.bookShelf.get(id)))
  })
}

/** Takes a book off the shelf only; its own record stays. */
export async function deleteShelfBook(id: number): Promise<void> {
  await db.bookShelf.delete(id)
}

/** Notes the time on the shelf only: a change of the book's record would store its whole file anew. */
export async function touchBookOpened(id: number): Promise<void> {
  await db.bookShelf.update(id, { lastOpenedAt: Date.now() })
}

/** Makes the whole shelf anew from the stored books. */
export async function rebuildBookShelf(): Promise<void> {
  await db.transaction('rw', db.books, db.bookShelf, async () => {
    const former = new Map((await db.bookShelf.toArray()).map((entry) => [entry.id, entry]))
    const entries: ShelfBook[] = []
    // One at a time: older records hold whole book files in memory.
    await db.books.each((book) => {
      const entry = shelfBookOf(book)
      if (entry) entries.push(keepOpeningTime(entry, former.get(entry.id)))
    })
    await db.bookShelf.clear()
    await db.bookShelf.bulkPut(entries)
  })
}

/** A book's own record only tells of openings before a restore or in a former version. */
function keepOpeningTime(entry: ShelfBook, former: ShelfBook | undefined): ShelfBook {
  const latest = Math.max(entry.lastOpenedAt ?? 0, former?.lastOpenedAt ?? 0)
  return { ...entry, lastOpenedAt: latest || undefined }
}
