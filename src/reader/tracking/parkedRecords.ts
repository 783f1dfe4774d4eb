import { parseJsonRecord } from '../../utils/json'

/**
 * A page that is frozen or unloaded cannot wait for the database. What it has not stored yet is
 * written to local storage at once, one record for each book, and taken back at the next opening.
 */
export function parkedRecords<Fields extends object>(keyPrefix: string) {
  return {
    save(bookId: number, fields: Fields): void {
      try {
        localStorage.setItem(keyPrefix + bookId, JSON.stringify({ bookId, ...fields }))
      } catch {
        // There is nowhere else to keep it.
      }
    },
    take(bookId: number): Fields | undefined {
      try {
        const record = parseJsonRecord(localStorage.getItem(keyPrefix + bookId))
        localStorage.removeItem(keyPrefix + bookId)
        return record?.bookId === bookId ? (record as Fields) : undefined
      } catch {
        return undefined
      }
    },
  }
}
