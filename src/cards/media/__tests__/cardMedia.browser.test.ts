/*
 * Runs the card media modules in a browser against the real database, from a stored file to the
 * URL that plays or shows it. Tables are filled through the database functions, then the preloads
 * and the player are called and the exported caches show what came of it. These caches, the media
 * map and the current player are module state that the tests share, so the order of steps within a
 * test matters.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { db, setSetting, storeMedia } from '../../../db/database'
import { playCardAudio, playSoundFile, stopCardAudio } from '../cardAudio'
import {
  cardAudioCache,
  onCardAudioReady,
  preloadCardAudio,
  preloadCardImages,
  preloadImageCache,
  runInBatches,
  setCardAudioUrl,
} from '../cardMedia'
import { loadMediaMap, subscribeMediaMap } from '../mediaMap'

const store = (name: string) => storeMedia(name, new Uint8Array([1]), 'image/png')

beforeEach(async () => {
  await Promise.all(db.tables.map((table) => table.clear()))
  // The caches are maps that outlive a test, so they are emptied by hand along with the tables.
  cardAudioCache.clear()
  preloadImageCache.clear()
})

test('numbered pictures follow the pack that was imported last', async () => {
  await store('cat.png')
  await store('dog.png')
  await loadMediaMap()
  // No map names 12 yet, so mediaFileName returns it unchanged, no stored file is called that, and
  // nothing is cached for it.
  await preloadCardImages(['12', 'dog.png'])
  expect([...preloadImageCache.keys()]).toEqual(['dog.png'])

  // The listener must be in place before the setting is written, or the change could pass unheard
  // and the wait would not end.
  const changed = new Promise<void>((resolve) => subscribeMediaMap(resolve))
  await setSetting('apkg_media_map', '{"12":"cat.png","13":5}')
  await changed
  await preloadCardImages(['12'])
  expect(preloadImageCache.has('cat.png')).toBe(true)
})

test('a replaced file gives up its URL', async () => {
  await store('run.mp3')
  await preloadCardAudio(['run.mp3', 'missing.mp3'])
  const before = cardAudioCache.get('run.mp3')
  expect([...cardAudioCache.keys()]).toEqual(['run.mp3'])

  // Storing under a taken name makes the database report the old file as forgotten, which drops
  // its cache entry. The next preload therefore looks the URL up afresh.
  await store('run.mp3')
  expect(cardAudioCache.size).toBe(0)
  await preloadCardAudio(['run.mp3'])
  expect(cardAudioCache.get('run.mp3')).not.toBe(before)
})

test('listeners hear of each new URL once, whatever another listener does', () => {
  const heard = vi.fn()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const stops = [
    onCardAudioReady(() => {
      throw new Error('broken')
    }),
    onCardAudioReady(heard),
  ]
  setCardAudioUrl('a.mp3', 'blob:1')
  setCardAudioUrl('a.mp3', 'blob:1')
  // Neither a repeated URL nor an empty file name gets past the first check of setCardAudioUrl, so
  // only the first of these three calls is heard.
  setCardAudioUrl('', 'blob:2')
  for (const stop of stops) stop()
  setCardAudioUrl('a.mp3', 'blob:3')
  expect(heard.mock.calls).toEqual([['a.mp3']])
})

test('a batch starts when the one before has ended', async () => {
  const running = new Set<number>()
  let most = 0
  await runInBatches([1, 2, 3, 4, 5, 6, 7], async (item) => {
    running.add(item)
    most = Math.max(most, running.size)
    // Seven items make batches of 1 to 6 and then 7. Were a free place filled at once, 7 would
    // start beside items that are still running.
    if (item === 7) expect(running.size).toBe(1)
    await Promise.resolve()
    running.delete(item)
  })
  expect(most).toBe(6)
})

test('a sound cuts off the one before it, whose late end changes nothing', async () => {
  const players: { url: string; pause: () => void; onended: () => void }[] = []
  vi.stubGlobal(
    'Audio',
    class {
      pause = vi.fn()
      play = () => Promise.resolve()
      onended = () => {}
      constructor(readonly url: string) {
        players.push(this)
      }
    },
  )
  playCardAudio('blob:1')
  playCardAudio('blob:2')
  expect(players[0]!.pause).toHaveBeenCalled()
  // By now the second sound is the current player. If the first one's end cleared it regardless,
  // stopCardAudio would have nothing to pause.
  players[0]!.onended()
  stopCardAudio()
  expect(players[1]!.pause).toHaveBeenCalled()

  // The stand-in server speaks every word.
  await playSoundFile('Hello.MP3')
  // The cache keeps the name as the card spells it, while the downloaded word is stored in lower
  // case.
  expect(players[2]!.url).toBe(cardAudioCache.get('Hello.MP3'))
  expect((await db.media.toArray()).map(({ filename }) => filename)).toEqual(['hello.mp3'])
  vi.unstubAllGlobals()
})
