/*
 * Exercises the media store through the URLs it hands out, which are fetched, compared and
 * expected to stop working. Files are keyed by name: storing a name again replaces the bytes and
 * makes the earlier URL invalid. The tests share one database without clearing it, so each uses
 * names of its own.
 */
import { expect, test, vi } from 'vitest'
import {
  db,
  deleteOldestMediaByPrefix,
  getMediaRecord,
  getMediaUrl,
  onMediaForgotten,
  storeMedia,
  sumMediaBytesByPrefix,
  touchMediaAccess,
} from '../database'

const bytes = (text: string) => new TextEncoder().encode(text)
const textAt = async (url: string | null) => (await fetch(url!)).text()

// A blob URL carries the origin of the page that made it, so markup served from one could run
// script as the app; the HTML and XML types here go out as plain bytes. A data URL has an opaque
// origin, which is why SVG may keep its type.
test.each([
  ['image/svg+xml', /^data:image\/svg\+xml/, 'image/svg+xml'],
  ['text/html', /^blob:/, 'application/octet-stream'],
  ['image/png, text/html', /^blob:/, 'application/octet-stream'],
  ['image/x+xml', /^blob:/, 'application/octet-stream'],
  ['audio/mpeg', /^blob:/, 'audio/mpeg'],
])('a file of type %s gets no URL that runs script as the app', async (type, form, served) => {
  await storeMedia('outside', bytes('<script>alert(1)</script>'), type)
  const url = await getMediaUrl('outside')
  expect(url).toMatch(form)
  expect((await fetch(url!)).headers.get('Content-Type')).toBe(served)
})

test('a replaced file keeps its record but gets a fresh URL', async () => {
  const id = await storeMedia('run.mp3', bytes('old'), 'audio/mpeg', 5, 'dict')
  const before = await getMediaUrl('run.mp3')
  expect(await getMediaUrl('run.mp3')).toBe(before)

  const forgotten = vi.fn()
  const stop = onMediaForgotten(forgotten)
  // The URL is requested while the new bytes are being stored, so it may be the old or the new
  // one. If it is not the final one, it must be revoked by the end.
  const [again, during] = await Promise.all([
    storeMedia('run.mp3', bytes('new'), 'audio/ogg', 9),
    getMediaUrl('run.mp3'),
  ])
  stop()
  expect(forgotten).toHaveBeenCalledWith('run.mp3')
  expect(again).toBe(id)
  expect(await getMediaRecord('run.mp3')).toMatchObject({
    id,
    createdAt: 5,
    source: 'dict',
    mimeType: 'audio/ogg',
  })
  const after = await getMediaUrl('run.mp3')
  expect(await textAt(after)).toBe('new')
  await expect(textAt(before)).rejects.toThrow()
  if (during !== after) await expect(textAt(during)).rejects.toThrow()
  expect(await getMediaUrl('missing.mp3')).toBeNull()
})

test('two stores of one new name leave one record', async () => {
  const ids = await Promise.all(['a', 'b'].map((text) => storeMedia('twice', bytes(text), '')))
  expect(ids[0]).toBe(ids[1])
  expect(await db.media.where('filename').equals('twice').count()).toBe(1)
})

test('trimming removes the least recently used files of the family only', async () => {
  const now = Date.now()
  const minute = 60_000
  await storeMedia('other', bytes('12345'), '', 1)
  await storeMedia('tts_a', bytes('1234'), '', now - 11 * minute)
  await storeMedia('tts_b', bytes('12'), '', now - 10.5 * minute)
  await storeMedia('tts_c', bytes('123'), '', now - 9 * minute)
  await getMediaUrl('tts_b')
  // A time 11 minutes old is renewed, one of 9 minutes is left alone, and a name without a record
  // is ignored.
  for (const name of ['tts_a', 'tts_c', 'unknown']) await touchMediaAccess(name)
  expect((await getMediaRecord('tts_a'))?.createdAt).toBeGreaterThanOrEqual(now)
  expect((await getMediaRecord('tts_c'))?.createdAt).toBe(now - 9 * minute)

  expect(await sumMediaBytesByPrefix('tts_')).toBe(9)
  expect(await deleteOldestMediaByPrefix('tts_', 0)).toEqual({ deleted: 0, freedBytes: 0 })
  // Oldest first: tts_b frees 2 bytes, short of 3, so tts_c goes too and makes 5. Had getMediaUrl
  // renewed tts_b, tts_c alone would have been enough.
  expect(await deleteOldestMediaByPrefix('tts_', 3)).toEqual({ deleted: 2, freedBytes: 5 })
  expect(await getMediaUrl('tts_b')).toBeNull()
  expect(await sumMediaBytesByPrefix('')).toBeGreaterThanOrEqual(9)
})
