/*
 * Runs whole imports against the real database and compares the decks, cards and media they leave
 * behind. Packs are built in memory from a shared vocabulary, whose variations cover layouts,
 * damage, merging, deletion and cancelling. Many tests import the same pack again, as a repeated
 * import must neither double cards nor bring back single deleted ones. The tables are shared
 * between tests and therefore emptied before each one.
 */
import { unzipSync, zipSync } from 'fflate'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import {
  buildCardPack,
  type PackContent,
  type PackLayout,
  zstdZeros,
} from '../../../../tests/fixtures/cardPack'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import {
  db,
  deleteCards,
  deleteDeck,
  getMediaRecord,
  SEC_PER_DAY,
  storeMedia,
} from '../../../db/database'
import { collectImageRefs, collectSoundRefs } from '../../../utils/markup/mediaNames'
import { addDays } from '../../../utils/time/days'
import { importApkg } from '../importApkg'
import { ApkgImportManager } from '../importManager'
import { openPackArchive } from '../packArchive'

/**
 * Gives four cards: two for "a", one for "b" and one for "old". The second card of "b" would have
 * an empty front, as its meaning is blank, and is not made.
 */
const VOCABULARY: PackContent = {
  fields: ['Word', 'Meaning'],
  templates: [
    { front: '{{Word}}', back: '{{FrontSide}}<hr>{{Meaning}}' },
    { front: '{{Meaning}}', back: '{{Word}}' },
  ],
  css: '.card { color: teal }',
  notes: [
    { guid: 'a', fields: ['cat', '猫<img src="0">'], decks: ['En::Pets::Small', 'En::Back'] },
    { guid: 'b', fields: ['dog', ''], decks: ['En::Pets::Small', 'En::Back'] },
    { guid: 'old', fields: ['owl', '鸮'], decks: ['Birds'] },
  ],
  media: { 'a cat.PNG': Uint8Array.of(1, 2, 3) },
}

/**
 * The file name matters: a merged pack whose decks have no common parent is named "words" after
 * it.
 */
const packOf = async (content: PackContent, layout?: PackLayout) =>
  new File([await buildCardPack(content, layout)], 'words.apkg')

/**
 * Each note lists one deck and yields one card, so `count` is also the number of cards.
 */
function manyNotes(count: number): PackContent {
  const notes = Array.from({ length: count }, (_, i) => ({
    guid: `n${i}`,
    fields: [`word${i}`, '词'],
    decks: ['Many'],
  }))
  return { ...VOCABULARY, notes, media: {} }
}

/** Each card's deck and when it is due. */
async function readCards(): Promise<unknown[]> {
  // Names stand in for ids, because a deck made again by an import may have another id. Sorting by
  // guid makes the result independent of the order of insertion.
  const names = new Map((await db.decks.toArray()).map(({ id, name }) => [id, name]))
  const cards = await db.cards.orderBy('guid').toArray()
  return cards.map(({ guid, deckId, nextReviewAt }) => [guid, names.get(deckId), nextReviewAt])
}

/**
 * Gives the cards a review log and an interval of 60 days, so that deleting them exercises what is
 * kept of mastered cards.
 */
async function master(cardIds: number[]): Promise<void> {
  const interval = 60 * SEC_PER_DAY
  for (const cardId of cardIds) {
    const log = { cardId, ease: 3, interval, lastInterval: 0, easeFactor: 2, reviewAt: 9 }
    await db.revlogs.add(log)
    await db.cards.update(cardId, { interval, lastReviewAt: 9, nextReviewAt: addDays(9, 60) })
  }
}

beforeEach(() => Promise.all(db.tables.map((table) => table.clear())))
afterEach(() => vi.restoreAllMocks())

test.each(['new', 'middle', 'old'] as const)('the %s layout comes in once', async (layout) => {
  // This card has the guid of the pack's third note without a card number, and still has to count
  // as that card. So neither the card nor its deck "Birds" is added.
  await db.cards.add(makeCard({ id: 1, deckId: 99, guid: 'old', randomOrder: 41 }))
  const pack = await packOf(VOCABULARY, layout)
  // Started together, so that each could miss the cards of the other if imports were not kept
  // apart.
  await Promise.all([importApkg(pack), importApkg(pack)])

  const decks = await db.decks.toArray()
  const nameOf = (id?: number) => decks.find((deck) => deck.id === id)?.name
  expect(decks.map(({ name, parentId }) => [name, nameOf(parentId)])).toEqual([
    ['En', undefined],
    ['En::Pets', 'En'],
    ['En::Pets::Small', 'En::Pets'],
    ['En::Back', 'En'],
  ])
  // The first card is the one added above. New cards continue its random order from 41, first
  // those of the first template, then those of the second.
  const [, ...cards] = await db.cards.toArray()
  expect(cards.map((card) => [card.guid, nameOf(card.deckId), card.randomOrder])).toEqual([
    ['a#0', 'En::Pets::Small', 42],
    ['b#0', 'En::Pets::Small', 43],
    ['a#1', 'En::Back', 44],
  ])
  expect(cards[0]).toMatchObject({
    word: 'cat',
    back: 'cat<hr>猫<img src="a cat.PNG">',
    templateCss: VOCABULARY.css,
  })
  expect(await getMediaRecord('a cat.PNG')).toMatchObject({
    mimeType: 'image/png',
    data: { size: 3 },
  })

  await importApkg(pack)
  expect(await Promise.all([db.cards.count(), db.decks.count(), db.media.count()])).toEqual([
    4, 4, 1,
  ])
})

test.each([null, 'merged'] as const)('a deleted pack comes back as it was (%s)', async (target) => {
  const pack = await packOf(VOCABULARY)
  const importCards = async () => {
    const imported = await importApkg(pack, target)
    return imported.reduce((sum, { cardsImported }) => sum + cardsImported, 0)
  }
  expect(await importCards()).toBe(4)
  // Collected before anything is deleted, so a deck that is created by deleting would not be among
  // them.
  const roots = await db.decks.filter(({ parentId }) => parentId === undefined).toArray()
  const mastered = await db.cards.where('guid').notEqual('b#0').primaryKeys()
  await master(mastered)
  // Deleted on its own, unlike the others, which go with their decks. It must stay out of both
  // later imports: the first adds 0 cards, the second 3 of the original 4.
  await deleteCards(await db.cards.where({ guid: 'a#1' }).primaryKeys())
  const before = await readCards()
  expect(await importCards()).toBe(0)
  for (const { id } of roots) await deleteDeck(id)
  expect(await importCards()).toBe(3)
  expect(await readCards()).toEqual(before)
})

test('a deck that was made anew without its mastered cards gets them from the pack', async () => {
  const pack = await packOf(VOCABULARY)
  await importApkg(pack)
  await master(await db.cards.toCollection().primaryKeys())
  const before = await readCards()
  const decks = await db.decks.toArray()
  for (const { id } of decks) await deleteDeck(id)
  // The decks return under their old ids and names, but with a creation time later than the
  // deletions. The cards have to come back in their old places with their due times.
  await db.decks.bulkAdd(decks.map((deck) => ({ ...deck, createdAt: Date.now() + 1 })))
  await importApkg(pack)
  expect(await readCards()).toEqual(before)
})

test.each([
  ['the deck that its decks lie in', VOCABULARY.notes.slice(0, 2), 'En', 3],
  ['the file, for decks that lie apart', VOCABULARY.notes, 'words', 4],
])('a merged pack makes one deck, named after %s', async (_, notes, name, count) => {
  const pack = await packOf({ ...VOCABULARY, notes })
  const [imported] = await importApkg(pack, 'merged')
  // The second import must find the merged deck and its cards instead of making another.
  await importApkg(pack, 'merged')
  expect(await db.decks.toArray()).toMatchObject([{ id: imported!.deckId, name }])
  const cards = await db.cards.toArray()
  expect(cards.map(({ deckId }) => deckId)).toEqual(Array(count).fill(imported!.deckId))
})

test('a damaged collection gives way to a real older one, never to the placeholder', async () => {
  const withDamagedCollection = async (layout: PackLayout) => {
    const entries = unzipSync(await buildCardPack(manyNotes(3), layout))
    // Replaces one entry and keeps the rest. In the new layout nothing readable is left, while the
    // old one has a collection with the 3 cards.
    return new Blob([zipSync({ ...entries, 'collection.anki21b': Uint8Array.of(1, 2, 3) })])
  }
  await expect(importApkg(await withDamagedCollection('new'))).rejects.toThrow('无法识别')
  expect(await db.cards.count()).toBe(0)

  await importApkg(await withDamagedCollection('old'))
  expect(await db.cards.count()).toBe(3)
})

/** A pack of one card with a picture and a sound, both under names that any pack may have. */
function petPack(name: string, bytes: number[]): Promise<File> {
  const fields = [`${name}<img src="1.jpg">`, '[sound:cat.mp3]']
  const notes = [{ guid: name, fields, decks: [name] }]
  const media = { '1.jpg': Uint8Array.from(bytes), 'cat.mp3': Uint8Array.from(bytes) }
  return packOf({ ...VOCABULARY, notes, media })
}

/** The bytes behind the picture and the sound of each card. */
async function readCardFiles(): Promise<Record<string, string[]>> {
  const cards = await db.cards.toArray()
  const files = cards.map(async (card) => {
    const names = [...collectImageRefs([card]), ...collectSoundRefs([card])]
    const records = await Promise.all(names.map(getMediaRecord))
    const texts = records.map(async (record) =>
      new Uint8Array(await new Response(record?.data).arrayBuffer()).join(),
    )
    return [card.word, await Promise.all(texts)]
  })
  return Object.fromEntries(await Promise.all(files))
}

test('packs with equal file names keep their pictures and sounds, until they are deleted', async () => {
  // A dictionary sound already has the name that the packs use. It must be neither replaced by an
  // import nor removed with a deck.
  await storeMedia('cat.mp3', Uint8Array.of(0), 'audio/mpeg', 1, 'dict')
  const packs = await Promise.all([
    petPack('a', [1, 2]),
    petPack('b', [1, 3]),
    petPack('c', [1, 3]),
  ])
  // Going through the packs twice also shows that a repeated import stores no further files.
  for (const pack of [...packs, ...packs]) await importApkg(pack)
  const expected = { a: ['1,2', '1,2'], b: ['1,3', '1,3'], c: ['1,3', '1,3'] }
  expect(await readCardFiles()).toEqual(expected)
  // The dictionary sound, two files of "a", and two that "b" and "c" share because their bytes are
  // equal.
  expect(await db.media.count()).toBe(5)

  const decks = await db.decks.toArray()
  // Deleting "a" removes its two files. Deleting "b" removes none, since "c" still uses them, and
  // they go with "c". The dictionary sound is left.
  for (const [name, filesLeft] of Object.entries({ a: 3, b: 3, c: 1 })) {
    await deleteDeck(decks.find((deck) => deck.name === name)!.id)
    // Polls the count, so the test also holds if files are removed after `deleteDeck` has
    // resolved.
    await waitFor(async () => expect(await db.media.count()).toBe(filesLeft))
  }
  expect(await getMediaRecord('cat.mp3')).toMatchObject({ data: { size: 1 } })
})

test('an import ends when its deck is deleted, and loses no card for the next one', async () => {
  const templates = [{ front: '{{Word}}', back: '[sound:a.mp3]' }]
  const media = { 'a.mp3': Uint8Array.of(1) }
  const pack = await packOf({ ...manyNotes(450), templates, media })
  let deleted: Promise<void> | undefined
  const first = importApkg(pack, null, undefined, ({ stage, current }) => {
    // Deletes the deck after the first batch of 200, while 250 cards are still to come. The
    // promise is kept so that the counts are read after the deletion has finished.
    if (stage === 'importing' && current === 200) {
      deleted = db.decks
        .toCollection()
        .primaryKeys()
        .then(([id]) => deleteDeck(id!))
    }
  })
  await expect(first).rejects.toThrow('牌组已被删除')
  await deleted
  // Cards that went with the aborted import must not be remembered as deleted, or the next import
  // would skip them.
  expect([await db.cards.count(), await db.media.count()]).toEqual([0, 0])
  await importApkg(pack)
  expect([await db.cards.count(), await db.media.count()]).toEqual([450, 1])
})

test('a small pack that unpacks to gigabytes is refused', async () => {
  // Each file passes alone, and two make 180 MiB. The third would bring the sum to 270 MiB, so the
  // limit has to apply to all reads of an archive together.
  const file = zstdZeros(90 * 1024 * 1024)
  const archive = await openPackArchive(new Blob([zipSync({ 0: file, 1: file, 2: file })]))
  await archive.read('0')
  await archive.read('1')
  await expect(archive.read('2')).rejects.toThrow('过大')
})

test('a target deck takes every card, batch by batch', async () => {
  const reports: number[] = []
  await db.decks.add({ id: 5, name: 'Target', description: '', createdAt: 0 })
  const result = await importApkg(await packOf(manyNotes(450)), 5, undefined, (progress) => {
    if (progress.stage === 'importing') reports.push(progress.current)
  })
  expect(result).toEqual([{ deckId: 5, cardsImported: 450 }])
  // Cards are written 200 at a time: one report before the first batch, then one after each, the
  // last with the remaining 50. The pack's own deck "Many" is not created.
  expect(reports).toEqual([0, 200, 400, 450])
  expect(await db.decks.count()).toBe(1)
})

test('an import started right after a cancel adds no card twice', async () => {
  const pack = await packOf(manyNotes(450))
  const manager = new ApkgImportManager()
  const messages: string[] = []
  manager.subscribe((task) => task && messages.push(task.progress.message))
  let second: Promise<void> | undefined
  // Bound before the spy is installed, so that calling it reaches the real method.
  const bulkAdd = db.cards.bulkAdd.bind(db.cards) as (cards: unknown) => Promise<unknown>
  // Cancels at the worst moment, when the first batch is about to be written, and starts the next
  // import from there. That one counts as running, so a third is refused. The batch is then
  // written all the same.
  vi.spyOn(db.cards, 'bulkAdd').mockImplementationOnce((async (cards: unknown) => {
    manager.cancel()
    second = manager.startImport(pack)
    await expect(manager.startImport(pack)).rejects.toThrow('已有导入任务在进行中')
    return bulkAdd(cards)
  }) as never)
  await manager.startImport(pack)
  await second

  expect(await db.cards.count()).toBe(450)
  expect(messages).toContain('已取消导入')
  manager.cancel()
  // The cancelled import left 200 cards, so the second one adds the other 250. Cancelling after
  // the end must not change the last message.
  expect(messages.at(-1)).toBe('导入完成！共 250 张卡片')
  // Two imports of the same pack keep one copy of it.
  expect(await db.packages.count()).toBe(1)
})
