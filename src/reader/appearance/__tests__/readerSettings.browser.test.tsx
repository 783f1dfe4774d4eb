/*
 * Stores raw texts and checks what the settings make of them, then drives the hook through a
 * mounted probe, and last turns settings into a page style. The settings table is emptied after
 * each test, since the tests share one database.
 */
import { createRoot } from 'react-dom/client'
import { afterEach, expect, onTestFinished, test } from 'vitest'
import { db, getSetting } from '../../../db/database'
import { initialReaderSettings, loadReaderSettings } from '../readerSettings'
import { readerStyleFromSettings } from '../readerStyle'
import { type ReaderSettings, useReaderSettings } from '../useReaderSettings'

afterEach(() => db.settings.clear())

// A stored size beyond the limit stands, but a text that is no number gives the default. Tiers are
// sorted, and doubles and unknown ones dropped; if none is left, the default returns, while a list
// stored empty stays empty.
test.each([
  ['epub_fontSize', '40', { fontSize: 40 }],
  ['epub_fontSize', 'large', { fontSize: 18 }],
  ['epub_font_name', 'comic', { fontName: 'inter' }],
  ['epub_tier_enabled', '[3,3,9,1]', { tierEnabled: [1, 3] }],
  ['epub_tier_enabled', '[0,8]', { tierEnabled: [1, 2, 3, 4, 5, 6] }],
  ['epub_tier_enabled', '[]', { tierEnabled: [] }],
  ['epub_spacing_before_wordwise', '1.4', { spacingBeforeWordwise: null }],
])('%s stored as %s', async (key, value, expected) => {
  await db.settings.put({ key, value })
  expect(await loadReaderSettings()).toMatchObject(expected)
})

let settings: ReaderSettings

function Probe() {
  settings = useReaderSettings()
  return null
}

test('glosses raise the line spacing and give it back', async () => {
  const root = createRoot(document.createElement('div'))
  onTestFinished(() => root.unmount())
  root.render(<Probe />)
  // Loading replaces the whole state, so the setters are used only after it.
  await expect.poll(() => settings?.isLoading).toBe(false)

  // Not awaited: the next setter must already see 1.4.
  void settings.setSpacing(1.4)
  await settings.setWordwiseGloss(true)
  await settings.setSpacing(1.3)
  expect(await loadReaderSettings()).toMatchObject({ spacing: 1.8, spacingBeforeWordwise: 1.4 })
  await settings.setSpacing(3)
  expect(await getSetting('epub_spacing')).toBe('2.4')
  await settings.setWordwiseGloss(false)
  await expect.poll(() => settings.spacing).toBe(1.4)
  expect(await getSetting('epub_spacing_before_wordwise')).toBe('')
})

// A size of 20 is 20 / 16 = 1.25, and the bottom is 64 + 20 = 84.
test.each([
  ['book', { fontSize: 1.25, pageTurnStyle: 'noAnimation', topMargin: 30, bottomMargin: 84 }],
  ['article', { fontSize: 1.125, pageTurnStyle: 'scroll', topMargin: 0, textAlign: 'start' }],
] as const)('the style of a classic %s', (kind, expected) => {
  const settings = { ...initialReaderSettings(), fontSize: 20, fontName: 'serif' }
  expect(
    readerStyleFromSettings({ ...settings, readingMode: 'classic' }, 30, 20, kind),
  ).toMatchObject({
    ...expected,
    fontPath: '/fonts/SourceSerif4-Regular.woff2',
  })
})
