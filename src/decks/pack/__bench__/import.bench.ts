/*
 * Measures the import of a large generated pack against the bare work of unzipping it and adding
 * its records. Setup builds the pack and, from the same notes, the finished card records, so the
 * bare run spends no time on reading the collection or filling templates. The tables are emptied
 * before and after.
 */
import { unzipSync } from 'fflate'
import type { Bench } from '../../../../scripts/bench/bench'
import { buildCardPack } from '../../../../tests/fixtures/cardPack'
import { bareTransaction } from '../../../db/__bench__/bareTransaction'
import { type Card, db, type NewRecord, UNSTUDIED } from '../../../db/database'
import { importApkg } from '../importApkg'

const NOTES = 20_000
const MEDIA_FILES = 2000

let pack: Blob
let cards: NewRecord<Card>[]

const clearImport = () => Promise.all([db.cards.clear(), db.decks.clear(), db.media.clear()])

export const packImport: Bench = {
  name: 'card pack: 20,000 notes with 2,000 media files',
  // A second round would find every card imported.
  rounds: 1,
  warmUps: 0,
  async setup() {
    // Every 1000 notes share a deck, which makes 20 decks. The remainder spreads 2000 sound files
    // over 20,000 notes, so each file is used by 10 of them.
    const notes = Array.from({ length: NOTES }, (_, i) => ({
      guid: `note${i}`,
      fields: [`word${i}`, `第 ${i} 个词的释义 [sound:${i % MEDIA_FILES}.mp3]`],
      decks: [`Words::Unit ${Math.floor(i / 1000)}`],
    }))
    // Random bytes hardly compress, so the media keep their size of 4096 bytes each in the
    // archive.
    const media = Array.from({ length: MEDIA_FILES }, (_, i) => [
      `${i}.mp3`,
      crypto.getRandomValues(new Uint8Array(4096)),
    ])
    const bytes = await buildCardPack({
      fields: ['Word', 'Meaning'],
      templates: [{ front: '{{Word}}', back: '{{FrontSide}}<hr>{{Meaning}}' }],
      notes,
      media: Object.fromEntries(media),
    })
    pack = new Blob([bytes])
    cards = notes.map(({ guid, fields: [word = '', meaning] }, i) => ({
      ...UNSTUDIED,
      deckId: Math.floor(i / 1000),
      guid,
      word,
      front: word,
      back: `${word}<hr>${meaning}`,
      randomOrder: i,
      createdAt: Date.now(),
    }))
    await clearImport()
  },
  ours: () => importApkg(pack),
  async bare() {
    const entries = unzipSync(new Uint8Array(await pack.arrayBuffer()))
    await bareTransaction('readwrite', ['cards', 'media'], ([cardStore, mediaStore]) => {
      for (const card of cards) cardStore!.add(card)
      for (let i = 0; i < MEDIA_FILES; i++) {
        mediaStore!.add({ filename: `bare${i}.mp3`, data: new Blob([entries[i] as BlobPart]) })
      }
    })
  },
  teardown: async () => void (await clearImport()),
}
