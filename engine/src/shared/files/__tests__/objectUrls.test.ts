/*
 * Checks the life of the URLs that `ObjectUrls` hands out: made once per name, shared while held,
 * revoked after the last release. Chapters stand for outer resources and the picture for one
 * nested in them, so the tests cover holds by callers as well as holds by owners.
 */
import { expect, test } from 'vitest'
import { ObjectUrls } from '../objectUrls'

const blob = new Blob(['x'])
const isLive = async (url: string | undefined) =>
  fetch(url!).then(
    () => true,
    () => false,
  )

test('a URL lives until its last holder lets go', async () => {
  const urls = new ObjectUrls()
  let loads = 0
  // Counts its runs, to show that four requests for the picture, two from each chapter, load it
  // once.
  const loadPicture = async () => {
    loads++
    return blob
  }
  let picture: string | undefined
  const openChapter = (name: string) =>
    urls.hold(name, async (chapter) => {
      picture = await urls.hold('picture', loadPicture, chapter)
      // The same chapter asks twice, yet its release alone must give up its whole claim on the
      // picture. Otherwise the picture would still be live after "two" is released.
      await urls.hold('picture', loadPicture, chapter)
      return blob
    })
  const [first, again] = await Promise.all([openChapter('one'), openChapter('one')])
  await openChapter('two')
  expect([again, loads]).toEqual([first, 1])

  urls.release('one')
  expect(await isLive(first)).toBe(true)
  urls.release('one')
  expect([await isLive(first), await isLive(picture)]).toEqual([false, true])
  urls.release('two')
  expect(await isLive(picture)).toBe(false)
})

test('what is let go before it is made is cleared away, and can be asked for again', async () => {
  const urls = new ObjectUrls()
  let picture: string | undefined
  const load = () =>
    urls.hold('chapter', async (chapter) => {
      picture = await urls.hold('picture', async () => blob, chapter)
      return blob
    })
  const early = load()
  urls.release('chapter')
  // Asked for under the same name after the release, this chapter has to end up with a live URL
  // although the earlier one is cleared away.
  const late = await load()
  expect([await isLive(await early), await isLive(late), await isLive(picture)]).toEqual([
    false,
    true,
    true,
  ])
  // Ends the chapter and the picture nested in it at once, though neither was released.
  urls.destroy()
  expect([await isLive(late), await isLive(picture)]).toEqual([false, false])
})

test('a failure is not remembered', async () => {
  const urls = new ObjectUrls()
  // The rejection reaches the caller, and the name stays free for the next two attempts.
  await expect(urls.hold('a', () => Promise.reject(new Error('torn')))).rejects.toThrow('torn')
  expect(await urls.hold('a', async () => undefined)).toBeUndefined()
  expect(await isLive(await urls.hold('a', async () => blob))).toBe(true)
})

test('documents that show each other do not wait for each other for ever', async () => {
  const urls = new ObjectUrls()
  const load = (name: string, other: string): Promise<string | undefined> =>
    urls.hold(name, async (resource) => {
      if (urls.isCircular(other, resource)) return blob
      await urls.hold(other, async () => blob, resource)
      return blob
    })
  // Started together so that each load meets the other unfinished; a missed circle would show as a
  // test that never ends.
  expect(await Promise.all([load('a', 'b'), load('b', 'a')])).toEqual([
    expect.stringMatching('blob:'),
    expect.stringMatching('blob:'),
  ])
})
