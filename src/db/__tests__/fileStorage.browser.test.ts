/*
 * Checks that books and media survive in a browser that refuses to store blobs. The write methods
 * of IndexedDB are replaced by ones that fail for a Blob and pass everything else on, then a book
 * is saved, trashed and restored and a sound is stored.
 */
import { expect, test, vi } from 'vitest'
import { db, getMediaUrl, restoreBook, saveEpub, storeMedia, trashBook } from '../database'

/** As WebKit answers in private windows. */
function refuseBlobs(method: 'add' | 'put') {
  const write = IDBObjectStore.prototype[method]
  vi.spyOn(IDBObjectStore.prototype, method).mockImplementation(function (
    this: IDBObjectStore,
    value,
    key,
  ) {
    if (!(value.data instanceof Blob)) return write.call(this, value, key)
    const error = new DOMException('Error preparing Blob/File data', 'UnknownError')
    // The browser's own accessors reject an object that is no real request, so own properties
    // cover them.
    const refusal = Object.create(IDBRequest.prototype, {
      error: { value: error },
      result: { value: undefined },
      onerror: { writable: true },
      onsuccess: { writable: true },
    })
    // A real request on the same store delays the refusal until the caller has set its handler,
    // and keeps the transaction active meanwhile.
    this.count().onsuccess = () => {
      const event = new Event('error', { cancelable: true })
      Object.defineProperty(event, 'target', { value: refusal })
      refusal.onerror(event)
    }
    return refusal
  })
}

test('files are kept where the browser stores no blobs', async () => {
  refuseBlobs('add')
  refuseBlobs('put')
  const meta = { title: 'Notes', author: 'A', coverUrl: '', format: 'txt' } as const
  const id = await saveEpub(new File(['Woods'], 'Notes.txt'), meta)
  await trashBook(id)
  await restoreBook(id)
  await storeMedia('a.mp3', new TextEncoder().encode('sound'), 'audio/mpeg')

  const { data, deletedAt } = (await db.books.get(id))!
  // An ArrayBuffer shows that the bytes were stored in the other form.
  expect([data instanceof ArrayBuffer, deletedAt]).toEqual([true, 0])
  expect(await new Response(data).text()).toBe('Woods')
  expect(await (await fetch((await getMediaUrl('a.mp3'))!)).text()).toBe('sound')
  expect(await db.books.count()).toBe(1)
})
