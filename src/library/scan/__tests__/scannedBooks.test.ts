/*
 * Checks how found files are matched with stored books, when a cached scan is accepted, and how
 * sizes read. Matching rests on the name and size together, so the cases vary one while the other
 * stays.
 */
import { expect, test } from 'vitest'
import {
  duplicateScanKeys,
  formatFileSize,
  parseBookScanCache,
  scanFileKey,
  scanFileStatus,
  shelfStatusByKey,
} from '../scannedBooks'

test('a found file is told by its name and size; the copy on the shelf counts', () => {
  const shelved = { filename: 'a.epub', size: 10 }
  const trashed = { ...shelved, deletedAt: 5 }
  // Both orders are tried, because the copy on the shelf has to win whether it is read before or
  // after the one in the trash.
  for (const books of [
    [shelved, trashed],
    [trashed, shelved],
  ]) {
    const statuses = shelfStatusByKey([...books, { filename: 'b.txt', size: 1, deletedAt: 5 }])
    expect(scanFileStatus(statuses, 'a.epub', 10)).toBe('inShelf')
    expect(scanFileStatus(statuses, 'b.txt', 1)).toBe('inTrash')
    expect(scanFileStatus(statuses, 'a.epub', 11)).toBe('new')
  }
  const found = [10, 11, 10].map((size) => ({ name: 'a.epub', size }))
  expect(duplicateScanKeys(found)).toEqual(new Set([scanFileKey('a.epub', 10)]))
})

test('only a whole scan of this version is taken from the last visit', () => {
  const scan = { v: 3, files: [], info: { root: '/sdcard' } }
  expect(parseBookScanCache(JSON.stringify({ ...scan, more: 1 }))).toEqual(scan)
  // `JSON.stringify` leaves out undefined fields, so the third case is a cache without `info`.
  for (const damaged of [{ v: 2 }, { files: {} }, { info: undefined }, { info: {} }]) {
    expect(parseBookScanCache(JSON.stringify({ ...scan, ...damaged }))).toBeNull()
  }
  expect(parseBookScanCache('{"v":3')).toBeNull()
})

test.each([
  [-1, '大小未知'],
  [0, '1 KB'],
  [1536, '2 KB'],
  [1_048_576, '1.0 MB'],
])('%d bytes read as %s', (bytes, text) => {
  expect(formatFileSize(bytes)).toBe(text)
})
