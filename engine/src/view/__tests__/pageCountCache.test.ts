/*
 * Runs the page count cache against an in-memory IndexedDB, covering saving, reading, the record
 * version and forgetting one book.
 */
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import {
  clearPageCounts,
  openPageCountCache,
  readPageCounts,
  savePageCounts,
} from '../pageCountCache'

test('page counts come back until their book is forgotten; older records do not count', async () => {
  const database = await openPageCountCache()
  await savePageCounts(database, 'a_16px', 40, new Map([[1, 10]]))
  await savePageCounts(database, 'ab_16px', 7, new Map())
  expect(await readPageCounts(database, 'a_16px')).toMatchObject({
    version: 4,
    totalPages: 40,
    sectionPageMap: { 1: 10 },
  })

  const old = database.transaction('pageCache', 'readwrite').objectStore('pageCache')
  // Written directly, as saving stores version 4. The read below comes later on the same store and
  // so waits for this write.
  old.put({ id: 'old_16px', version: 3, totalPages: 1, sectionPageMap: {}, timestamp: 0 })
  expect(await readPageCounts(database, 'old_16px')).toBeUndefined()

  // "ab_16px" also begins with "a", so matching must include the underscore.
  await clearPageCounts(database, 'a')
  expect(await readPageCounts(database, 'a_16px')).toBeUndefined()
  expect(await readPageCounts(database, 'ab_16px')).toBeDefined()
})
