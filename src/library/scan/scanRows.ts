import { type Book, db, isRetired } from '../../db/database'
import type { ScannedBookFile } from '../../platform/nativeBridge'
import { isExcluded, type ScanExclusion } from './scanExclusions'
import {
  duplicateScanKeys,
  type ScanStatus,
  scanFileKey,
  scanFileStatus,
  shelfStatusByKey,
} from './scannedBooks'

/** A file found on the device, as the list shows it. */
export interface ScanRow {
  /** The file's path. */
  id: string
  file: ScannedBookFile
  status: ScanStatus
  /** Another listed file has the same name and size. */
  duplicate: boolean
  state: 'idle' | 'importing' | 'imported' | 'failed'
  failure?: string
}

export function buildScanRows(files: ScannedBookFile[], exclusions: ScanExclusion[]): ScanRow[] {
  const kept = files.filter((file) => !isExcluded(file, exclusions))
  const duplicates = duplicateScanKeys(kept)
  const { compare } = new Intl.Collator()
  return kept
    .sort((a, b) => compare(a.relativePath, b.relativePath))
    .map((file) => ({
      id: file.path,
      file,
      status: 'new',
      duplicate: duplicates.has(scanFileKey(file.name, file.size)),
      state: 'idle',
    }))
}

/** The rows with the statuses that the stored books give them now. */
export async function refreshRowStatuses(rows: ScanRow[]): Promise<ScanRow[]> {
  const books: Pick<Book, 'filename' | 'size' | 'deletedAt'>[] = []
  // One at a time: older records hold whole book files in memory.
  await db.books.each((book) => {
    const { filename, size, deletedAt } = book
    if (!isRetired(book)) books.push({ filename, size, deletedAt })
  })
  const statuses = shelfStatusByKey(books)
  return rows.map((row) => ({
    ...row,
    status: scanFileStatus(statuses, row.file.name, row.file.size),
  }))
}

export function isSelectable({ status, state }: ScanRow): boolean {
  return status !== 'inShelf' && state !== 'importing'
}

/** The selected rows that can be imported, in list order. */
export function selectedRows(rows: ScanRow[], selection: ReadonlySet<string>): ScanRow[] {
  return rows.filter((row) => selection.has(row.id) && row.status !== 'inShelf')
}

export function idsOf(rows: ScanRow[]): Set<string> {
  return new Set(rows.map(({ id }) => id))
}
