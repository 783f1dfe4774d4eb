import { unzipSync, zipSync } from 'fflate'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import {
  buildCardPack,
  type PackContent,
  type PackLayout,
} from '../../../../tests/fixtures/cardPack'
import { db, getMediaRecord } from '../../../db/database'
import { importApkg } from '../importApkg'
import { ApkgImportManager } from '../importManager'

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

const packOf = async (content: PackContent, layout?: PackLayout) =>
  new File([await buildCardPack(content, layout)], 'words.apkg')

function manyNotes(count: number): PackContent {
  const notes = Array.from({ length: count }, (_, i) => ({
    guid: `n${i}`,
    fields: [`word${i}`, '词'],
    decks: ['Many'],
  }))
  return { ...VOCABULARY, notes, media: {} }
}

beforeEach(() => Promise.all(db.tables.map((table) => table.clear())))
afterEach(() => vi.restoreAllMocks())

test.each(['new', 'middle', 'old'] as const)('the %s layout comes in once', async (layout) => {
  await db.cards.add(makeCard({ id: 1, deckId: 99, guid: 'old', randomOrder: 41 }))
  const pack = await packOf(VOCABULARY, layout)
  await importApkg(pack)

  const decks = await db.decks.toArray()
  const nameOf = (id?: number) => decks.find((deck) => deck.id === id)?.name
  expect(decks.map(({ name, parentId }) => [name, nameOf(parentId)])).toEqual([
    ['En', undefined],
    ['En::Pets', 'En'],
    ['En::Pets::Small', 'En::Pets'],
    ['En::Back', 'En'],
  ])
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

test('a damaged collection gives way to a real older one, never to the placeholder', async () => {
  const withDamagedCollection = async (layout: PackLayout) => {
    const entries = unzipSync(await buildCardPack(manyNotes(3), layout))
    return new Blob([zipSync({ ...entries, 'collection.anki21b': Uint8Array.of(1, 2, 3) })])
  }
  await expect(importApkg(await withDamagedCollection('new'))).rejects.toThrow('无法识别')
  expect(await db.cards.count()).toBe(0)

  await importApkg(await withDamagedCollection('old'))
  expect(await db.cards.count()).toBe(3)
})

test('a target deck takes every card, batch by batch', async () => {
  const reports: number[] = []
  const result = await importApkg(await packOf(manyNotes(450)), 5, undefined, (progress) => {
    if (progress.stage === 'importing') reports.push(progress.current)
  })
  expect(result).toEqual([{ deckId: 5, cardsImported: 450 }])
  expect(reports).toEqual([0, 200, 400, 450])
  expect(await db.decks.count()).toBe(0)
})

test('an import started right after a cancel adds no card twice', async () => {
  const pack = await packOf(manyNotes(450))
  const manager = new ApkgImportManager()
  const messages: string[] = []
  manager.subscribe((task) => task && messages.push(task.progress.message))
  let second: Promise<void> | undefined
  const bulkAdd = db.cards.bulkAdd.bind(db.cards) as (cards: unknown) => Promise<unknown>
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
  expect(messages.at(-1)).toBe('导入完成！共 250 张卡片')
  expect(await db.packages.count()).toBe(1)
})
