/*
 * Checks how server texts override built-in ones, and how the store behind them fetches, announces
 * and keeps them. The lookups run on a fixed config. The store tests import the module afresh
 * under fake timers, with fetch and localStorage stubbed, so that no state leaks from one to the
 * next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { stubLocalStorage } from '../../../../tests/fixtures/localStorage'
import { type PageTextConfig, pageText, pageTextMapEntry, pageTextOverride } from '../pageText'

const config: PageTextConfig = {
  version: 1,
  pages: {
    about: { title: '关于本应用', same: '版本', wish: '还剩 {count} 天', odd: 7 },
    changelog: { groupLabels: { fix: '修复' } },
  },
}

// Only `title` is a usable replacement: `same` equals the default, `wish` has a placeholder that
// isn't allowed, `odd` is a number, and `constructor` finds an inherited function.
test.each([
  { key: 'title', text: '关于本应用', override: '关于本应用' },
  { key: 'same', text: '版本', override: null },
  { key: 'wish', text: '版本', override: null },
  { key: 'odd', text: '版本', override: null },
  { key: 'constructor', text: '版本', override: null },
])('the text of $key', ({ key, text, override }) => {
  expect(pageText(config, 'about', key, '版本')).toBe(text)
  expect(pageTextOverride(config, 'about', key, '版本', null)).toBe(override)
  expect(pageText(null, 'about', key, '版本')).toBe('版本')
})

test('a map of texts falls back entry by entry', () => {
  const label = (key: string) => pageTextMapEntry(config, 'changelog', 'groupLabels', key, '其他')
  // `toString` exists on every plain object, so only an own-property check makes it fall back.
  expect(['fix', 'new', 'toString'].map(label)).toEqual(['修复', '其他', '其他'])
})

let answer: unknown
const request = vi.fn(async () => Response.json(answer))
beforeEach(() => {
  vi.useFakeTimers()
  vi.resetModules()
  request.mockClear()
  vi.stubGlobal('fetch', request)
  stubLocalStorage()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('new texts are announced once and outlive the run', async () => {
  const store = await import('../pageTextStore')
  const changed = vi.fn()
  store.subscribePageTexts(changed)
  // The loop assigns the outer `answer`, which the fetch mock reads at each call. Of the three
  // answers, only the first valid config may be announced.
  for (answer of [{ version: '2' }, config, config]) {
    await store.refreshPageTexts()
    // Five minutes pass, so that the next unforced refresh asks again.
    vi.advanceTimersByTime(300_000)
  }
  expect([request.mock.calls.length, changed.mock.calls.length]).toEqual([3, 1])
  // Drops the module's memory, so the config has to come from storage.
  vi.resetModules()
  expect((await import('../pageTextStore')).getPageTextConfig()).toEqual(config)
})

test('the server is asked every half minute at most, by mere screens every five', async () => {
  const { refreshPageTexts } = await import('../pageTextStore')
  const askedAfter = async (ms: number, force: boolean) => {
    vi.advanceTimersByTime(ms)
    const before = request.mock.calls.length
    await refreshPageTexts({ force })
    return request.mock.calls.length > before
  }
  // A failed request counts too: the next forced one has to wait out the full 30,000 ms.
  request.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  expect(await askedAfter(0, true)).toBe(true)
  expect(await askedAfter(29_999, true)).toBe(false)
  expect(await askedAfter(1, true)).toBe(true)
  expect(await askedAfter(120_000, false)).toBe(false)
  // 120,000 + 180,000 ms make five minutes since the last request.
  expect(await askedAfter(180_000, false)).toBe(true)
  // With the clock set back an hour, the last request lies in the future, which must not block a
  // new one.
  vi.setSystemTime(Date.now() - 3_600_000)
  expect(await askedAfter(0, true)).toBe(true)
})
