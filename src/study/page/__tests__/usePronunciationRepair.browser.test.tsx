import 'fake-indexeddb/auto'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import { db } from '../../../db/database'
import { lookupPhonetic, repairPronunciation } from '../../pronunciationRepair'
import { usePronunciationRepair } from '../usePronunciationRepair'

vi.mock('../../pronunciationRepair', { spy: true })

const onChanged = vi.fn()
let repair: ReturnType<typeof usePronunciationRepair>

function Page() {
  repair = usePronunciationRepair(onChanged, () => {})
  return null
}

test('an edit that is saved while the phonetic is looked up stays', async () => {
  const senses = (text: string) => JSON.stringify([{ pos: 'v.', text }])
  const card = makeCard({ id: 1, front: '[sound:run.mp3]run', definitions: senses('跑') })
  await db.cards.add(card)
  const found = { ok: true, filename: 'run.mp3', changed: false }
  vi.mocked(repairPronunciation).mockResolvedValue(found)
  vi.mocked(lookupPhonetic).mockImplementation(async () => {
    await db.cards.update(1, { definitions: senses('经营') })
    return 'rʌn'
  })

  renderToStaticMarkup(<Page />)
  await repair(card)
  const stored = await db.cards.get(1)
  expect(stored).toMatchObject({ phonetic: 'rʌn', back: expect.stringContaining('经营') })
  expect(onChanged.mock.lastCall).toEqual([stored])
  // A restore would take it for the user's latest text.
  expect(stored).not.toHaveProperty('editedAt')
})
