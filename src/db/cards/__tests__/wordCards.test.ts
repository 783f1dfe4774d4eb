import 'fake-indexeddb/auto'
import { beforeEach, expect, test, vi } from 'vitest'
import { makeStagedWord } from '../../../../tests/fixtures/stagedWord'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import {
  addStagedWord,
  cardifiedKey,
  correctQuickCard,
  createCardFromSelections,
  createCardsInWordbook,
  createWordbook,
  db,
  editCard,
  getCardifiedSenses,
  getCardifiedSentences,
  getWordbookDecks,
  getWordbookWords,
  prefetchCardifiedSenses,
  quickCardFromLookup,
  renameWordbook,
  undoCardifyAction,
  undoQuickCard,
} from '../../database'

const fetched = vi.hoisted(() => vi.fn(async (_word: string) => null))
vi.mock('../../words/pronunciation', async (load) => ({
  ...(await load<typeof import('../../words/pronunciation')>()),
  getPronunciationUrl: fetched,
}))
const selection = { pos: 'v.', text: '跑', exampleEn: 'Run!', senseNote: 'fast' }

beforeEach(async () => {
  fetched.mockClear()
  await Promise.all(db.tables.map((table) => table.clear()))
})

test('a quick card lies in the deck of its book and day, and an undo takes it all back', async () => {
  const card = (await quickCardFromLookup({ ...makeStagedWord(), selection }))!
  const stored = await db.cards.get(card.cardId)
  const word = (await db.stagedWords.get(card.wordId))!
  expect(word.cardId).toBe(card.cardId)
  expect(stored).toMatchObject({
    front: '[sound:run.mp3]run',
    definitions: JSON.stringify([{ pos: 'v.', text: '跑', example: 'Run!', senseNote: 'fast' }]),
    contextSentences: ['They run home.'],
    source: 'Emma',
    createdAt: word.createdAt,
  })
  expect(stored).not.toHaveProperty('wordLinks')
  expect(fetched).toHaveBeenCalledExactlyOnceWith('run')
  expect(await getCardifiedSenses('Emma', 'run')).toEqual(new Set(['跑']))
  expect(await getCardifiedSentences('Emma', 'run')).toEqual(new Set(['they run home.']))
  expect(await getCardifiedSenses('Emma', 'ran')).toEqual(new Set())

  await undoQuickCard(card)
  expect(await db.cards.count()).toBe(0)
  expect(await db.stagedWords.count()).toBe(0)
})

test('a quick card takes a better sense, unless it was edited or taken back', async () => {
  const makeCard = async (word: string) =>
    (await quickCardFromLookup({ ...makeStagedWord({ word }), selection }))!
  const definition = '[{"pos":"v.","text":"经营"}]'
  const better = { ...makeStagedWord({ definition }), selection: { pos: 'v.', text: '经营' } }

  const card = await makeCard('run')
  await correctQuickCard(card, better)
  expect(await db.cards.get(card.cardId)).toMatchObject({
    definitions: definition,
    back: expect.stringMatching(/run[^跑]+经营/),
  })
  expect(await db.stagedWords.get(card.wordId)).toMatchObject({ word: 'run', definition })

  const edited = await makeCard('dash')
  await editCard(edited.cardId, { back: '我的' })
  const former = await db.cards.get(edited.cardId)
  await correctQuickCard(edited, better)
  expect(await db.cards.get(edited.cardId)).toEqual(former)
  await undoQuickCard(edited)
  await correctQuickCard(edited, better)
  expect(await db.cards.count()).toBe(1)
  expect(await db.stagedWords.count()).toBe(1)
})

test('a name with its capital is the word that was saved without it', async () => {
  await quickCardFromLookup({ ...makeStagedWord({ word: 'gatsby' }), selection })
  expect(await getCardifiedSenses('Emma', 'Gatsby')).toEqual(new Set(['跑']))
  const again = await quickCardFromLookup({ ...makeStagedWord({ word: 'Gatsby' }), selection })
  expect(again).toMatchObject({ excerptCreated: false })
})

test('a word that looks like markup stays text on its card, and is found again', async () => {
  const word = '<img src="x" onerror=alert(1)> & co'
  const id = await addStagedWord(makeStagedWord({ word }))
  const { cardId, childDeckId } = (await createCardFromSelections(id, [selection]))!
  expect((await db.cards.get(cardId))!.front).not.toMatch(/[<>"]/)
  expect(await getWordbookWords(childDeckId)).toEqual(new Set([word]))
  expect(await getCardifiedSenses('Emma', word)).toEqual(new Set(['跑']))
})

test('the senses with a card are the same for one word and for many', async () => {
  const card = (await quickCardFromLookup({ ...makeStagedWord(), selection }))!
  const { id: _, ...stored } = (await db.cards.get(card.cardId))!
  const bare = (text: string) => ({ front: 'dash', definitions: `[{"pos":"v.","text":"${text}"}]` })
  await db.cards.bulkAdd([
    { ...stored, ...bare(' 猛冲') },
    { ...stored, ...bare('在别处'), deckId: 99 },
  ])
  const senses = { run: ['跑'], dash: ['猛冲'], walk: [] }
  const items = Object.keys(senses).map((word) => ({ bookTitle: 'Emma', word }))
  const prefetched = await prefetchCardifiedSenses(items)
  for (const [word, texts] of Object.entries(senses)) {
    expect(await getCardifiedSenses('Emma', word)).toEqual(new Set(texts))
    expect(prefetched.get(cardifiedKey('Emma', word))).toEqual(new Set(texts))
  }
})

test('a word offered in two tabs becomes one card', async () => {
  const id = await addStagedWord(makeStagedWord())
  const [first, second] = await Promise.all([
    createCardFromSelections(id, [selection]),
    createCardFromSelections(id, [selection]),
  ])
  expect(second).toEqual({ ...first, found: true })
  expect(await db.cards.count()).toBe(1)
})

test('undoing a second quick card gives the word its first card back', async () => {
  const first = (await quickCardFromLookup({ ...makeStagedWord(), selection }))!
  const second = (await quickCardFromLookup({ ...makeStagedWord(), selection }))!
  expect(second).toMatchObject({ excerptCreated: false, previousCardId: first.cardId })
  await undoQuickCard(second)
  expect(await db.stagedWords.toArray()).toMatchObject([{ cardId: first.cardId }])

  const third = (await quickCardFromLookup({ ...makeStagedWord(), selection }))!
  await db.cards.delete(first.cardId)
  await undoQuickCard(third)
  expect(await db.stagedWords.toArray()).toMatchObject([{ cardId: null }])
})

test('a card that cannot be linked to its word is not made at all', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const fail = () => {
    throw new Error('disk full')
  }
  db.stagedWords.hook('updating', fail)
  const id = await addStagedWord(makeStagedWord())
  await expect(createCardFromSelections(id, [selection])).rejects.toThrow('disk full')
  expect(await quickCardFromLookup({ ...makeStagedWord({ word: 'dash' }), selection })).toBeNull()
  db.stagedWords.hook('updating').unsubscribe(fail)
  log.mockRestore()
  expect(await db.cards.count()).toBe(0)
  expect(await db.decks.count()).toBe(0)
  expect(await db.stagedWords.toArray()).toMatchObject([{ word: 'run' }])
})

test('a word is carded into the day it was saved on, or into a wordbook', async () => {
  const createdAt = Date.parse('2024-05-01T23:00')
  const id = await db.stagedWords.add({ ...makeStagedWord(), createdAt })
  expect(await createCardFromSelections(id, [])).toBeNull()
  const daily = (await createCardFromSelections(id, [selection]))!
  expect(await db.decks.get(daily.childDeckId)).toMatchObject({ name: '2024-05-01' })
  await undoCardifyAction({ kind: 'skip', wordId: id })
  await undoCardifyAction({ kind: 'card', wordId: id, cardId: daily.cardId })
  expect(await db.stagedWords.get(id)).toMatchObject({ cardId: null })

  const book = await createWordbook('TOEFL')
  const carded = (await createCardFromSelections(id, [selection], book.id))!
  expect(carded.childDeckId).toBe(book.id)
  expect(await db.cards.toArray()).toEqual([expect.not.objectContaining({ source: 'Emma' })])
})

test('wordbooks have names of their own and know their words', async () => {
  const { id } = await createWordbook(' TOEFL ')
  expect(await createWordbook('TOEFL')).toEqual({ id, created: false })
  const other = await createWordbook('GRE')
  const bookDeck = await db.decks.add({
    name: 'Emma',
    source: 'book',
    description: '',
    createdAt: 1,
  })
  expect(await renameWordbook(id, ' ')).toEqual({ ok: false, reason: 'invalid' })
  expect(await renameWordbook(bookDeck, 'x')).toEqual({ ok: false, reason: 'notWordbook' })
  expect(await renameWordbook(id, 'GRE')).toEqual({ ok: false, reason: 'duplicate' })
  expect(await renameWordbook(id, 'Emma')).toEqual({ ok: true })
  expect((await getWordbookDecks()).map((deck) => deck.id)).toEqual([id, other.id])

  const entries = [
    { word: 'Run', phonetic: 'rʌn', selections: [selection] },
    { word: 'skipped', selections: [] },
    { word: 'dash', selections: [selection] },
  ]
  let failDownload = () => {}
  const download = new Promise<null>((_, reject) => {
    failDownload = () => reject(new Error('offline'))
  })
  fetched.mockReturnValueOnce(download)
  const ids = await createCardsInWordbook(id, entries)
  expect(await db.cards.bulkGet(ids)).toMatchObject([
    { front: '[sound:run.mp3]Run', definitions: '[{"pos":"v.","text":"跑","example":"Run!"}]' },
    { front: '[sound:dash.mp3]dash' },
  ])
  expect(await getWordbookWords(id)).toEqual(new Set(['run', 'dash']))
  // The sounds come one by one, also after one that failed.
  expect(fetched.mock.calls).toEqual([['Run']])
  failDownload()
  await waitFor(() => expect(fetched).toHaveBeenLastCalledWith('dash'))
})
