import { expect, test } from 'vitest'
import { holdSection } from '../sectionHold'

/** A format that keeps one URL and revokes it at the first `unload`. */
function uncountedSection() {
  const calls: string[] = []
  let url: string | undefined
  return {
    calls,
    load: async () => {
      calls.push('load')
      url ??= `blob:${calls.length}`
      return url
    },
    unload: () => {
      calls.push('unload')
      url = undefined
    },
  }
}

test('the last holder unloads, once, and a new holder loads again', async () => {
  const section = uncountedSection()
  const first = holdSection(section)
  const second = holdSection(section)
  expect(await first.url).toBe(await second.url)
  first.release()
  // A second release by the same holder must not use up the hold of `second`.
  first.release()
  await Promise.resolve()
  expect(section.calls).toEqual(['load'])

  second.release()
  // Taken in the same turn as the last release, before a deferred unload can run.
  const third = holdSection(section)
  await third.url
  expect(section.calls, 'taken over before the URL was revoked').toEqual(['load'])

  third.release()
  await third.url
  await Promise.resolve()
  await holdSection(section).url
  expect(section.calls).toEqual(['load', 'unload', 'load'])
})

test('a failed load is neither unloaded nor kept', async () => {
  let works = false
  // This `load` records nothing, so an entry in `calls` could only come from `unload`.
  const section = { ...uncountedSection(), load: async () => (works ? 'blob:1' : Promise.reject()) }
  const failed = holdSection(section)
  await expect(failed.url).rejects.toBeUndefined()
  failed.release()
  works = true
  expect(await holdSection(section).url).toBe('blob:1')
  expect(section.calls).toEqual([])
})
