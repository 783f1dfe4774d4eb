/*
 * Checks how `ObjectAddresses` counts holders, using real blob addresses that are fetched to see
 * whether they still work. A resource can be held from outside or by another resource, whose
 * loader passes on the owner it was given; letting go of the owner then lets go of what it holds.
 */
import { expect, test } from 'vitest'
import { ObjectAddresses } from '../objectAddresses'

const blob = new Blob(['x'])
/**
 * Fetching a revoked blob address rejects, which counts as no longer live.
 */
const isLive = async (address: string | undefined) =>
  fetch(address!).then(
    () => true,
    () => false,
  )

test('an address lives until its last holder lets go', async () => {
  const addresses = new ObjectAddresses()
  let loads = 0
  const loadPicture = async () => {
    loads++
    return blob
  }
  let picture: string | undefined
  const openChapter = (name: string) =>
    addresses.hold(name, async (chapter) => {
      picture = await addresses.hold('picture', loadPicture, chapter)
      await addresses.hold('picture', loadPicture, chapter)
      return blob
    })
  // Both calls for "one" start before either has finished. They share one address but count as two
  // holds, so it takes two releases to end it.
  const [first, again] = await Promise.all([openChapter('one'), openChapter('one')])
  await openChapter('two')
  expect([again, loads]).toEqual([first, 1])

  addresses.release('one')
  expect(await isLive(first)).toBe(true)
  addresses.release('one')
  // The picture outlives chapter "one" because chapter "two" still holds it.
  expect([await isLive(first), await isLive(picture)]).toEqual([false, true])
  addresses.release('two')
  expect(await isLive(picture)).toBe(false)
})

test('what is let go before it is made is cleared away, and can be asked for again', async () => {
  const addresses = new ObjectAddresses()
  let picture: string | undefined
  const load = () =>
    addresses.hold('chapter', async (chapter) => {
      picture = await addresses.hold('picture', async () => blob, chapter)
      return blob
    })
  const early = load()
  // The release comes while the first making is under way, so the second call must make a new
  // address instead of joining one that is about to be cleared.
  addresses.release('chapter')
  const late = await load()
  expect([await isLive(await early), await isLive(late), await isLive(picture)]).toEqual([
    false,
    true,
    true,
  ])
  addresses.destroy()
  expect([await isLive(late), await isLive(picture)]).toEqual([false, false])
})

test('a failure is not remembered', async () => {
  const addresses = new ObjectAddresses()
  await expect(addresses.hold('a', () => Promise.reject(new Error('torn')))).rejects.toThrow('torn')
  // An empty result is not kept either: the next call runs its own loader and gets an address.
  expect(await addresses.hold('a', async () => undefined)).toBeUndefined()
  expect(await isLive(await addresses.hold('a', async () => blob))).toBe(true)
})

test('documents that show each other do not wait for each other for ever', async () => {
  const addresses = new ObjectAddresses()
  const load = (name: string, other: string): Promise<string | undefined> =>
    addresses.hold(name, async (resource) => {
      // Each document would otherwise wait for the other's address before finishing its own. The
      // one that finds the circle returns without waiting, which frees both.
      if (addresses.isCircular(other, resource)) return blob
      await addresses.hold(other, async () => blob, resource)
      return blob
    })
  expect(await Promise.all([load('a', 'b'), load('b', 'a')])).toEqual([
    expect.stringMatching('blob:'),
    expect.stringMatching('blob:'),
  ])
})
