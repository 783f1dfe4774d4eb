import { formatBookSize } from '../../db/books/bookFiles'
import type { Book } from '../../db/database'
import type { BookScanInfo, ScannedBookFile } from '../../platform/nativeBridge'
import { parseJsonRecord } from '../../utils/json'

/** Whether a file found on the device is among the stored books. */
export type ScanStatus = 'new' | 'inShelf' | 'inTrash'

/** The last scan of the device, as it is stored for the next visit. */
interface BookScanCache {
  v: number
  files: ScannedBookFile[]
  info: BookScanInfo
}

export const BOOK_SCAN_CACHE_VERSION = 3

export type ScanFilter = 'all' | ScanStatus | 'excluded'

export const SCAN_FILTERS: readonly { key: ScanFilter; label: string }[] = [
  { key: 'all', label: '全部' },
  { key: 'new', label: '未导入' },
  { key: 'inShelf', label: '已在书架' },
  { key: 'inTrash', label: '回收站' },
  { key: 'excluded', label: '已排除' },
]

/** How long a finger holds a file before it is offered to be hidden. */
export const SCAN_LONG_PRESS_MS = 500

/** Null when there is no scan of this version; the device is then scanned anew. */
export function parseBookScanCache(stored: string | null | undefined): BookScanCache | null {
  const { v, files, info } = (parseJsonRecord(stored) ?? {}) as Partial<BookScanCache>
  if (v !== BOOK_SCAN_CACHE_VERSION || !Array.isArray(files)) return null
  return typeof info?.root === 'string' ? { v, files, info } : null
}

/** Files of the same name and size count as the same book. */
export function scanFileKey(name: string, size: number): string {
  return `${name}\0${size}`
}

/** Where the stored books are, by `scanFileKey`; a copy on the shelf outdoes one in the trash. */
export function shelfStatusByKey(
  books: Pick<Book, 'filename' | 'size' | 'deletedAt'>[],
): Map<string, ScanStatus> {
  const statuses = new Map<string, ScanStatus>()
  for (const { filename, size, deletedAt = 0 } of books) {
    const key = scanFileKey(filename, size)
    if (deletedAt <= 0) statuses.set(key, 'inShelf')
    else if (!statuses.has(key)) statuses.set(key, 'inTrash')
  }
  return statuses
}

export function scanFileStatus(
  statuses: ReadonlyMap<string, ScanStatus>,
  name: string,
  size: number,
): ScanStatus {
  return statuses.get(scanFileKey(name, size)) ?? 'new'
}

/** The keys of books that were found more than once. */
export function duplicateScanKeys(files: Pick<ScannedBookFile, 'name' | 'size'>[]): Set<string> {
  const seen = new Set<string>()
  const repeated = new Set<string>()
  for (const { name, size } of files) {
    const key = scanFileKey(name, size)
    if (seen.has(key)) repeated.add(key)
    seen.add(key)
  }
  return repeated
}

export function formatFileSize(bytes: number): string {
  return bytes < 0 ? '大小未知' : formatBookSize(bytes)
}
