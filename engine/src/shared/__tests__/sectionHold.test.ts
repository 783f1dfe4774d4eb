import { expect, test } from 'vitest'
import { holdSection } from '../sectionHold'

/** A format that keeps one address and revokes it at the first `unload`. */
function uncountedSection() {
  const calls: string[] = []
  let address: string | undefined
  return {
    calls,
    load: async () => {
      calls.push('load')
      address ??= `blob:${calls.length}`
      return address
    },
    unload: () => {
      calls.push('unload')
      address = undefined
    },
  }
}

test('the last holder unloads, once, and a new holder loads again', async () => {
  const section = uncountedSection()
  const first = holdSection(section)
  const second = holdSection(section)
  expect(await first.address).toBe(await second.address)
  first.release()
  first.release()
  await Promise.resolve()
  expect(section.calls).toEqual(['load'])

  second.release()
  const third = holdSection(section)
  await third.address
  expect(section.calls, 'taken over before the address was revoked').toEqual(['load'])

  third.release()
  await third.address
  await Promise.resolve()
  await holdSection(section).address
  expect(section.calls).toEqual(['load', 'unload', 'load'])
})

test('a failed load is neither unloaded nor kept', async () => {
  let works = false
  const section = { ...uncountedSection(), load: async () => (works ? 'blob:1' : Promise.reject()) }
  const failed = holdSection(section)
  await expect(failed.address).rejects.toBeUndefined()
  failed.release()
  works = true
  expect(await holdSection(section).address).toBe('blob:1')
  expect(section.calls).toEqual([])
})
