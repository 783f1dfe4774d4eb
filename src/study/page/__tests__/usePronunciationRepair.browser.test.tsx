/*
 * Runs the repair hook in a bare component against the card table, with the download and the
 * phonetic lookup mocked. It checks that an edit saved during the lookup survives, and that the
 * sound plays only while its card is still shown. Each render stores the hook's newest function in
 * `repair`, which the tests then call.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, test, vi } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import { type Card, db } from '../../../db/database'
import { lookupPhonetic, repairPronunciation } from '../../pronunciationRepair'
import { usePronunciationRepair } from '../usePronunciationRepair'

// Spying keeps the real functions, so the ones no test mocks, such as the backfill of the card's
// back, really run.
vi.mock('../../pronunciationRepair', { spy: true })

const senses = (text: string) => JSON.stringify([{ pos: 'v.', text }])
const card = makeCard({ id: 1, front: '[sound:run.mp3]run', definitions: senses('跑') })
const found = { ok: true, filename: 'run.mp3', changed: false, url: 'blob:run' }
const onChanged = vi.fn()
let repair: ReturnType<typeof usePronunciationRepair>

const root = createRoot(document.body)
const show = (shownCard: Card) => flushSync(() => root.render(<Page shownCard={shownCard} />))

function Page({ shownCard }: { shownCard: Card }) {
  repair = usePronunciationRepair(shownCard, onChanged, () => {})
  return null
}

beforeEach(async () => {
  await db.cards.put(card)
  show(card)
})

test('an edit that is saved while the phonetic is looked up stays', async () => {
  vi.mocked(repairPronunciation).mockResolvedValue(found)
  vi.mocked(lookupPhonetic).mockImplementation(async () => {
    // Lands after the repair has read the card and before it writes the phonetic, so building the
    // back from the earlier copy would bring the old definition back.
    await db.cards.update(1, { definitions: senses('经营') })
    return 'rʌn'
  })

  await repair()
  const stored = await db.cards.get(1)
  expect(stored).toMatchObject({ phonetic: 'rʌn', back: expect.stringContaining('经营') })
  expect(onChanged.mock.lastCall).toEqual([stored])
  // A restore would take it for the user's latest text.
  expect(stored).not.toHaveProperty('editedAt')
})

test('a repaired sound is heard while its card is on screen', async () => {
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  vi.mocked(lookupPhonetic).mockResolvedValue('')
  vi.mocked(repairPronunciation).mockResolvedValue(found)
  await repair()
  expect(play).toHaveBeenCalledOnce()
  vi.mocked(repairPronunciation).mockImplementation(async () => {
    show(makeCard({ id: 2 }))
    return found
  })
  // Card 2 is on screen before the download resolves, so the count stays at one.
  await repair()
  expect(play).toHaveBeenCalledOnce()
})
