/*
 * Restores whole backup files, both those with a state.json, which are merged, and legacy ones,
 * which replace tables. Most tests fill the database, export it, wipe or change the device,
 * restore and compare dumps of the tables, through `withNamesForIds` where rows may have got other
 * ids. Archives built with `zipOf` supply damaged, odd and legacy input, and `failWrites` breaks a
 * restore midway to show what is left behind. Database, localStorage and spies are shared by the
 * tests, so they are reset around each one.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import {
  openPageCountCache,
  readPageCounts,
  savePageCounts,
} from '../../../../engine/src/view/pageCountCache'
import {
  exportFile,
  restoreFile as restore,
  wipeDatabase as wipe,
} from '../../../../tests/fixtures/backup'
import { makeCard } from '../../../../tests/fixtures/card'
import { buildCardPack } from '../../../../tests/fixtures/cardPack'
import { everyTable, withNamesForIds } from '../../../../tests/fixtures/everyTable'
import { makeStagedWord } from '../../../../tests/fixtures/stagedWord'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import { pageCountKey } from '../../../db/books/pageCounts'
import {
  ARCHIVED_DECK_NAME,
  type Book,
  CardType,
  countReviewDays,
  createWordbook,
  db,
  deleteBook,
  deleteCards,
  getDailyStats,
  getDeletedStudy,
  getSetting,
  getShelfBooks,
  readTodaysSession,
  rebuildBookShelf,
  retireBook,
  SEC_PER_DAY,
  saveDailySession,
  savePackage,
  setSetting,
  storeMedia,
  sumByDay,
  touchBookOpened,
  trashBook,
} from '../../../db/database'
import { importApkg } from '../../../decks/pack/importApkg'
import { importBook } from '../../../library/import/importBook'
import { sleep } from '../../../utils/async'
import { DAY_MS, dateKey } from '../../../utils/time/days'
import { readBackupFile } from '../restore/readBackupFile'
import { restoreBackup } from '../restore/restoreBackup'
import { findTrashedBackupBooks } from '../restore/restoreBooks'
import { type RestoreProgress, withoutId } from '../restore/restoreSteps'

/**
 * A restore that fails may already have stored rows in these tables, so they are left out when the
 * study state before and after a failure is compared.
 */
const FILE_TABLES = ['books', 'bookShelf', 'media', 'packages']

/**
 * The content repeats the file name, so a dump shows which file a row holds. The given fields are
 * spread last and can replace any default, the id and the data included. Title and author are the
 * same for all books unless given, which makes them namesakes on purpose.
 */
function addBook(filename: string, fields: Partial<Book> = {}): Promise<number> {
  const text = `text of ${filename}`
  const cover = { coverUrl: '', coverThumbnail: '' }
  const file = { filename, data: new Blob([text]), size: text.length, format: 'txt' } as const
  return db.books.add({ title: '灯塔', author: 'A', addedAt: 1, ...cover, ...file, ...fields })
}

/**
 * Without a base the fixed ids are low, such as 101 for the deck. After `addPack` a high base is
 * needed: `bulkPut` overwrites a row of the same id without an error, so the pack's cards could be
 * lost unnoticed.
 */
async function fillEveryTable(base?: number): Promise<number> {
  const bookId = await addBook('灯塔.txt')
  for (const [name, rows] of Object.entries(everyTable(bookId, base)))
    await db.table(name).bulkPut(rows)
  await storeMedia('发音/a b.mp3', Uint8Array.of(1, 2), 'audio/mpeg', 42)
  // The book was added straight to its table, so the shelf has to be rebuilt from the books to
  // list it.
  await rebuildBookShelf()
  return bookId
}

/**
 * Imports the pack and also stores its file, so a backup holds the cards twice: in the state and
 * inside the pack. They get the guids cat#0 and owl#0.
 */
async function addPack(): Promise<void> {
  const notes = ['cat', 'owl'].map((guid) => ({ guid, fields: [guid, '动物'], decks: ['Animals'] }))
  const templates = [{ front: '{{Word}}', back: '{{Meaning}}' }]
  const pack = new Blob([await buildCardPack({ fields: ['Word', 'Meaning'], templates, notes })])
  await importApkg(pack)
  await savePackage('动物.apkg', pack, ['Animals'], 7)
}

/** Every row of every table, files as their text. */
async function dump(): Promise<Record<string, Record<string, unknown>[]>> {
  // Blobs are read as text because an equality check does not compare their bytes.
  const tables = db.tables.map(async (table) => {
    const rows = (await table.toArray()).map(async (row) =>
      row.data ? { ...row, data: await new Blob([row.data]).text() } : row,
    )
    return [table.name, await Promise.all(rows)]
  })
  return Object.fromEntries(await Promise.all(tables))
}

/** Texts are stored as they are, anything else as JSON. */
function zipOf(entries: Record<string, unknown>): Blob {
  const files = Object.entries(entries).map(([name, content]) => [
    name,
    strToU8(typeof content === 'string' ? content : JSON.stringify(content)),
  ])
  // Level 0 stores the entries without compression, so their bytes can be found and changed in the
  // finished archive.
  return new Blob([zipSync(Object.fromEntries(files), { level: 0 })])
}

/**
 * The format entry marks a backup that is merged. Legacy archives below have an app entry in its
 * place.
 */
const MANIFEST = { 'manifest.json': { format: 'nuvik-backup' } }
/**
 * A state given as a string goes in unchanged, which allows broken JSON and numbers that
 * `JSON.stringify` could not write.
 */
const backupOf = (state: unknown) => zipOf({ ...MANIFEST, 'state.json': state })

/**
 * Makes each write to one table throw, below the database library, so it does not matter by which
 * of its calls the row is written. Other tables reach the real method, which is taken before the
 * spy replaces it. Only add and put are covered, so deleting and clearing still work.
 * `vi.restoreAllMocks` ends the failure.
 */
function failWrites(table: string): void {
  vi.spyOn(console, 'trace').mockImplementation(() => {})
  for (const method of ['add', 'put'] as const) {
    const write = IDBObjectStore.prototype[method]
    vi.spyOn(IDBObjectStore.prototype, method).mockImplementation(function (
      this: IDBObjectStore,
      ...args
    ) {
      if (this.name === table) throw new Error('disk full')
      return write.apply(this, args)
    })
  }
}

beforeEach(async () => {
  localStorage.clear()
  await wipe()
})
afterEach(() => vi.restoreAllMocks())

test('every table comes back on an empty device, and a second restore changes nothing', async () => {
  await addPack()
  await fillEveryTable(10_000)
  // These changes make the cards differ from those in the pack, so a restore that took them from
  // the pack file would be noticed. The order of 0 checks that a falsy value is not taken for an
  // absent one.
  const cat = await db.cards.get({ guid: 'cat#0' })
  await db.cards.update(cat!.id, { deckId: 10_001, front: 'my cat', type: CardType.Review })
  await db.cards.where({ guid: 'owl#0' }).modify({ randomOrder: 0 })
  localStorage.vesk_theme = 'system'
  const before = await dump()
  // A table that is empty here would pass the comparison below without proving anything. A table
  // added to the database therefore fails at this line until the fixtures fill it.
  expect(Object.keys(before).filter((name) => before[name]!.length === 0)).toEqual([])
  const file = await exportFile()

  await wipe()
  localStorage.clear()
  const reports: RestoreProgress[] = []
  await restore(file, { onProgress: (progress) => reports.push(progress) })
  const after = await dump()
  expect(withNamesForIds(after)).toEqual(withNamesForIds(before))
  expect(localStorage.vesk_theme).toBe('system')
  const percents = reports.map(({ current }) => current)
  // The reported progress may stand still but must not go back.
  expect(percents).toEqual(percents.toSorted((a, b) => a - b))
  expect(reports.at(-1)).toMatchObject({ stage: 'done', message: '导入完成' })

  // The counts alone could hide rows that were replaced or doubled, so the whole dump is compared
  // as well.
  expect(await restore(file)).toMatchObject({ insertedCards: 0, insertedRevlogs: 0 })
  expect(withNamesForIds(await dump())).toEqual(withNamesForIds(after))
})

test('a restored shelf knows when a book was last opened', async () => {
  const id = await addBook('灯塔.txt', { lastOpenedAt: 1 })
  await rebuildBookShelf()
  await touchBookOpened(id)
  const [entry] = await getShelfBooks()
  expect(entry!.lastOpenedAt).toBeGreaterThan(1)
  const file = await exportFile()
  await wipe()
  await restore(file)
  expect(await getShelfBooks()).toMatchObject([{ lastOpenedAt: entry!.lastOpenedAt }])
})

test('a retired book comes back as one, and takes its file from an older backup', async () => {
  const retired = await fillEveryTable()
  // Taken while the book still had its file. The export after `retireBook` has only the record of
  // the book.
  const withFile = await exportFile()
  await retireBook(retired)
  const before = withNamesForIds(await dump())
  const file = await exportFile()

  await wipe()
  // The record comes back with all that hangs on it, but without a file it neither counts as added
  // nor stands on the shelf.
  expect(await restore(file)).toMatchObject({ addedBooks: 0 })
  expect(withNamesForIds(await dump())).toEqual(before)
  expect(await getShelfBooks()).toEqual([])

  // The older backup supplies the file. The existing record is completed by it instead of getting
  // a second row beside it.
  expect(await restore(withFile)).toMatchObject({ addedBooks: 1 })
  expect(await getShelfBooks()).toMatchObject([{ title: '灯塔' }])
  const { books } = await dump()
  expect(books).toMatchObject([{ data: 'text of 灯塔.txt', fileDropped: false }])

  await trashBook(books![0]!.id as number)
  // The newer backup has no file for this book, so it offers nothing to take out of the trash.
  // Even when the id is named in the next call, the book stays there.
  expect(await findTrashedBackupBooks((await readBackupFile(file)).manifest)).toEqual([])
  await restore(file, { restoreTrashedIds: [books![0]!.id as number] })
  expect(await getShelfBooks()).toEqual([])
})

test('a book in the trash keeps words, notes, marks and reading time on the next phone', async () => {
  const bookId = await fillEveryTable()
  const onShelf = await exportFile()
  await trashBook(bookId)
  // Compares everything but the book and its shelf entry. These two must differ, because the
  // backup of a trashed book does not carry its file.
  const ofBook = async () => {
    const tables = Object.entries(withNamesForIds(await dump()))
    return tables.filter(([name]) => !['books', 'bookShelf'].includes(name))
  }
  const before = await ofBook()
  const file = await exportFile()

  await wipe()
  expect(await restore(file)).toMatchObject({ addedBooks: 0 })
  expect(await ofBook()).toEqual(before)
  expect(await getShelfBooks()).toEqual([])

  // A device that has the file keeps it, on the shelf and in the trash.
  await wipe()
  await restore(onShelf)
  const [book] = await getShelfBooks()
  // The first pass leaves the book on the shelf, the second puts it into the trash. In both cases
  // the backup, which knows it as trashed, must change neither its file nor its place.
  for (const put of [() => {}, () => trashBook(book!.id)]) {
    await put()
    const { books, bookShelf } = await dump()
    await restore(file)
    expect(await dump()).toMatchObject({ books, bookShelf })
    expect(books).toMatchObject([{ data: 'text of 灯塔.txt' }])
  }
})

test('a text book keeps the rules by which its places were counted', async () => {
  const bookId = await addBook('a.txt', { txtFoldStyle: 'merge' })
  const place = { bookId, cfi: 'epubcfi(/6/4!/4/6)', percentage: 0.5, chapterTitle: '' }
  await db.table('epubProgress').add({ ...place, updatedAt: 1 })
  const file = await exportFile()
  // A place in a text book is only right under the rules by which it was counted. An unread copy
  // takes over the merge style and the absent version together with the place from the backup. A
  // copy with a later place of its own keeps txt-rules-2, as taking the other rules would shift
  // that place.
  for (const [isRead, rules] of [
    [false, [undefined, 'merge']],
    [true, ['txt-rules-2', undefined]],
  ] as const) {
    await wipe()
    const copyId = await addBook('a.txt', { txtRuleVersion: 'txt-rules-2' })
    if (isRead) await db.table('epubProgress').add({ ...place, bookId: copyId, updatedAt: 2 })
    await restore(file)
    const [book] = await db.books.toArray()
    expect([book?.txtRuleVersion, book?.txtFoldStyle]).toEqual(rules)
  }
})

test.each([
  ['is read anew', [], 'gb18030'],
  ['stays as its marks count it', [{ cfiRange: 'epubcfi(/6/2!/4/4)' }], undefined],
])('a text that a former version garbled %s after a restore', async (_, marks, encoding) => {
  // These bytes are not valid UTF-8. Without marks the restore may settle on gb18030. A mark was
  // counted in the text as it was read before, so another encoding would move it, and the field
  // stays unset.
  const bookId = await addBook('a.txt', { data: new Blob([Uint8Array.of(0xd6, 0xd0, 0xce, 0xc4)]) })
  await db.table('epubHighlights').bulkAdd(marks.map((mark) => ({ ...mark, bookId })))
  const file = await exportFile()
  await wipe()
  await restore(file)
  expect((await db.books.toArray())[0]?.encoding).toBe(encoding)
})

test('a restored book is on the shelf as soon as it is stored', async () => {
  for (const name of ['one.txt', 'two.txt']) await addBook(name)
  const file = await exportFile()
  await wipe()
  const counts: Promise<number[]>[] = []
  const onProgress = ({ message }: RestoreProgress) => {
    if (message.startsWith('Step 2/3: 电子书')) {
      // The report is not awaited by the restore, so the two counts are only started here and
      // collected afterwards. Just the first pair is checked: with at least one book stored, the
      // shelf must already have as many entries.
      counts.push(Promise.all([db.books.count(), db.bookShelf.count()]))
    }
  }
  await restore(file, { onProgress })
  const [first] = await Promise.all(counts)
  expect(first![0]).toBeGreaterThan(0)
  expect(first![1]).toBe(first![0])
})

test('a book that is imported while a backup brings it back stands on the shelf once', async () => {
  const files = Array.from({ length: 20 }, (_, at) => new File([`text ${at}`], `Book ${at}.txt`))
  for (const file of files) await importBook(file, 'txt')
  const backup = await exportFile()
  await wipe()
  let importing: ReturnType<typeof importBook> | undefined
  const onProgress = ({ message }: RestoreProgress) => {
    // Starts a single import at the first report of this step, since `??=` skips the later ones.
    // It takes the last of the 20 books, so that the restore has the others to store as well.
    if (message.startsWith('Step 2/3')) importing ??= importBook(files.at(-1)!, 'txt')
  }
  await restore(backup, { onProgress })
  // The import has to recognise the book as one on the shelf, and 20 entries, not 21, show that
  // neither side added it a second time.
  expect(await importing).toMatchObject({ kind: 'inShelf' })
  expect(await getShelfBooks()).toHaveLength(files.length)
})

test('any ZIP reader finds the entries, without trashed books and empty media', async () => {
  const bookId = await fillEveryTable()
  await trashBook(await addBook('trashed.txt'))
  await addBook('journal.txt', { source: 'journal' })
  await storeMedia('empty.mp3', new Blob([]), 'audio/mpeg')
  // No card belongs to these reviews. They are exported all the same, with an empty guid, a key of
  // two colons and the old card id, and with the two from the fixture they make 4102.
  await db.revlogs.bulkAdd(
    Array.from({ length: 4100 }, (_, reviewAt) => ({
      cardId: 9,
      ease: 3,
      interval: 1,
      lastInterval: 1,
      easeFactor: 2,
      reviewAt,
    })),
  )
  const entries = unzipSync(new Uint8Array(await (await exportFile()).arrayBuffer()))
  // The order counts too: media and books come before the manifest and the state. The trashed
  // book, the journal and the empty sound have no entry.
  expect(Object.keys(entries)).toEqual([
    'media/发音/a b.mp3',
    `books/${bookId}__灯塔.txt`,
    'manifest.json',
    'state.json',
  ])
  const state = JSON.parse(strFromU8(entries['state.json']!))
  expect(Object.keys(state)).toHaveLength(26)
  expect(state.revlogs).toHaveLength(4102)
  expect(state.revlogs[0].cardKey).toBe('2025-03-07::lantern')
  expect(state.revlogs.at(-1)).toMatchObject({ cardGuid: '', cardKey: '::', cardOldId: 9 })
})

test('odd and repeated file names survive', async () => {
  // Each name breaks some simple way of storing it: as a path, trimmed, with its slashes turned,
  // as a key of a plain object, where `__proto__` sets the prototype, or without regard to case.
  const names = [
    '../up.mp3',
    ' spaced.mp3 ',
    'back\\slash.mp3',
    '__proto__',
    'twice.mp3',
    'Twice.mp3',
  ]
  for (const name of names) await storeMedia(name, new Blob([name]), 'audio/mpeg')
  // Added past `storeMedia` to get a second row of the same name. Six files are expected back, and
  // for this name the content of the first one.
  await db.media.add({
    filename: 'twice.mp3',
    data: new Blob(['unused']),
    mimeType: '',
    createdAt: 1,
  })
  const file = await exportFile()
  await wipe()
  await restore(file)
  expect((await dump()).media).toMatchObject(names.map((name) => ({ filename: name, data: name })))
})

test('a used device keeps its own records, also under the ids of the backup', async () => {
  await fillEveryTable()
  for (const key of ['mdict_dicts', 'session_2025-03-07', 'tts_sentence_cache_bytes'])
    await setSetting(key, 'theirs')
  const file = await exportFile()

  await wipe()
  const { articleJudgments } = everyTable(1)
  await db.table('articleJudgments').add({ ...articleJudgments[0], lemma: 'own' })
  // The device uses ids that the backup uses as well, for other content. Its deck has the name of
  // the one in the backup, so the card lantern is found by deck and front and not by its number.
  await db.decks.add({ id: 101, name: '灯塔::2025-03-07', description: 'mine', createdAt: 9 })
  await db.cards.bulkAdd([
    makeCard({ id: 103, deckId: 101, front: 'own', type: CardType.Review }),
    makeCard({ id: 104, deckId: 101, front: 'lantern', notes: 'mine', createdAt: 0 }),
  ])
  // Another file name, but the same title and author: the book counts as the one in the backup and
  // is not added beside it.
  const bookId = await addBook('my copy.txt')
  // The example sentence differs from that of the backup in case and outer spaces only, so it must
  // still be the same saved word. The link below then points to 105.
  await db.stagedWords.add({
    ...makeStagedWord({ word: 'lantern', bookId, exampleSentence: ' they RUN home. ' }),
    id: 105,
    createdAt: 1,
  })
  await setSetting('mdict_dicts', 'mine')
  await setSetting('tts_sentence_cache_bytes', '5')
  const own = await dump()

  expect(await restore(file)).toMatchObject({ updatedCards: 1, insertedCards: 0, importedBooks: 1 })
  const merged = await dump()
  // The first row of each of these tables is the device's own and must not change in any field,
  // whatever the backup has under its id.
  for (const name of ['decks', 'books', 'cards', 'stagedWords', 'articleJudgments']) {
    expect(merged[name]![0]).toEqual(own[name]![0])
  }
  // All references follow the card lantern to 104: both reviews, the article's map and the
  // judgment. The card itself takes the stability from the backup and keeps the notes that were
  // written here.
  expect(merged).toMatchObject({
    books: [{}],
    cards: [{}, { stability: 4.5, notes: 'mine' }],
    revlogs: [{ cardId: 104 }, { cardId: 104 }],
    epubHighlights: [{ bookId }],
    wordLinkItems: [{ stagedWordId: 105 }],
    articles: [{ cardMap: { lantern: 104 } }],
    articleJudgments: [{}, { cardId: 104 }],
  })
  // The first key keeps the device's value and the session does not come over. The third is empty
  // afterwards although both sides had a value. The selected deck is the device's own 101.
  const keys = ['mdict_dicts', 'session_2025-03-07', 'tts_sentence_cache_bytes', 'selected_deck_id']
  expect(await Promise.all(keys.map(getSetting))).toEqual(['mine', null, null, '101'])
})

test('namesakes stay apart and repeats become one, however often they are restored', async () => {
  const card = (oldId: number, deckId: number, guid = '') => ({
    oldId,
    deckId,
    guid,
    deckName: '',
    front: 'run',
  })
  const word = (id: number) => ({ ...makeStagedWord({ bookId: -1 }), id })
  // Built by hand, because it needs references to nothing: deck 99, book 77 and card 77 are not in
  // the file.
  const file = backupOf({
    decks: [1, 2].map((id) => ({ id, name: 'Same', createdAt: id })),
    cardSchedule: [
      card(1, 1, 'a'),
      card(2, 1, 'b'),
      card(3, 1),
      card(4, 1),
      card(5, 2),
      card(6, 99),
    ],
    stagedWords: [word(1), word(2), { ...word(3), bookId: 77 }],
    wordNoteItems: [1, 2, 3].map((id) => ({
      stagedWordId: id,
      content: `note ${id}`,
      updatedAt: id,
    })),
    articles: [{ dateKey: '2025-01-01', bookId: 77, cardMap: { gone: 77 } }],
    articleJudgments: [{ id: 1, dateKey: '2025-01-01', lemma: 'gone', cardId: 77 }],
    settings: [
      { key: 'selected_deck_id', value: '99' },
      { key: 'new_card_deck_order', value: '{}' },
      { key: 'odd', value: {} },
    ],
  })
  // Cards 1 and 2 differ by guid and 5 by its deck. Cards 3 and 4 have no guid and share deck and
  // front, so one is skipped. Card 6 goes to a new unnamed deck, which makes five inserted.
  expect(await restore(file)).toMatchObject({ insertedCards: 5, skippedCards: 1 })
  const first = await dump()
  // Saved words 1 and 2 become one with the later of their notes. Word 3 is dropped with its
  // unknown book, otherwise its still later note would have won. The setting whose value is no
  // text is left out, and the other two lose what cannot be resolved.
  expect(first).toMatchObject({
    decks: [{ name: 'Same' }, { name: 'Same' }, { name: '未命名牌组' }],
    stagedWords: [{ bookId: -1 }],
    wordNoteItems: [{ content: 'note 2' }],
    settings: [{ value: '[]' }, { value: '' }],
  })
  // References to the unknown book and card are removed, while the article and its judgment stay.
  // The judgment is marked as having no card.
  expect(first.articles).toEqual([{ dateKey: '2025-01-01', cardMap: {} }])
  expect(first.articleJudgments).toEqual([
    { id: expect.any(Number), dateKey: '2025-01-01', lemma: 'gone', noCard: 1 },
  ])
  await restore(file)
  expect(await dump()).toEqual(first)
})

test('two senses of a word in one deck keep their own schedules and reviews', async () => {
  const deckId = await db.decks.add({ name: 'Mine', description: '', createdAt: 1 })
  // The position serves as stability, as review time and as part of the id: 900 is the first
  // sense, 901 the second.
  for (const [stability, back] of ['跑', '经营'].entries()) {
    const sense = { deckId, front: 'run', back, stability, type: CardType.Review, createdAt: 1 }
    const cardId = await db.cards.add(makeCard({ id: 900 + stability, ...sense }))
    const review = { ease: 3, interval: 1, lastInterval: 1, easeFactor: 2, reviewAt: stability }
    await db.revlogs.add({ cardId, ...review })
  }
  const readSenses = async () => {
    const [cards, logs] = await Promise.all([db.cards.toArray(), db.revlogs.toArray()])
    const reviewsOf = (id: number) => logs.filter(({ cardId }) => cardId === id).length
    return cards.map(({ id, back, stability }) => `${back} ${stability} ${reviewsOf(id)}`).sort()
  }
  const before = await readSenses()
  const file = await exportFile()
  // Restored onto the unchanged device, after one sense was deleted while its review stayed in the
  // log, and after a wipe. Each time both senses must have their own stability and exactly one
  // review.
  for (const prepare of [() => {}, () => db.cards.delete(900), wipe]) {
    await prepare()
    await restore(file)
    expect(await readSenses()).toEqual(before)
  }
})

test('a card with a bare guid is not doubled by its pack, and an empty pack fails nothing', async () => {
  await addPack()
  await savePackage('lost.apkg', new Blob([]), ['Lost'])
  // The pack itself calls this card cat#0. Both forms must mean the same card, or the restore
  // would add the pack's version beside the studied one.
  await db.cards.where({ guid: 'cat#0' }).modify({ guid: 'cat', stability: 9 })
  const file = await exportFile()
  await wipe()
  await restore(file)
  expect(await db.cards.toArray()).toMatchObject([{ stability: 9 }, { guid: 'owl#0' }])
})

test('the link types of the device stay beside those of the backup', async () => {
  const key = 'custom_link_types'
  const types = (...ids: string[]) => JSON.stringify(ids.map((id, order) => ({ id, order })))
  await setSetting(key, types('mine', 'both'))
  await restore(backupOf({ settings: [{ key, value: types('both', 'theirs') }] }))
  // The types of the backup come first and keep their order. The device's own type follows and
  // gets a new number, here 2 in place of 0, so that no two types share a position.
  expect(await getSetting(key)).toBe(types('both', 'theirs', 'mine'))
})

test('the files left out of a scan stay left out, with those of the backup', async () => {
  const key = 'book_scan_excluded'
  const list = (...values: string[]) =>
    JSON.stringify(values.map((value) => ({ type: 'file', value })))
  await setSetting(key, list('mine.txt', 'both.txt'))
  await restore(backupOf({ settings: [{ key, value: list('both.txt', 'theirs.txt') }] }))
  // The entry that both have appears once, and the device's own one is added at the end.
  expect(await getSetting(key)).toBe(list('both.txt', 'theirs.txt', 'mine.txt'))
})

test('a legacy backup replaces the settings, but not those about what it leaves alone', async () => {
  // The first four belong to things that a legacy backup does not carry and must stay. The theme
  // and the day's statistics are replaced, here by nothing, and are taken out of the expectation
  // below.
  const own = {
    mdict_dicts: '["mine"]',
    vocab_status_snapshot: '{"wind":"newMastered"}',
    custom_link_types: '[{"id":"mine","order":0}]',
    book_scan_excluded: '[{"type":"file","value":"mine.txt"}]',
    epub_theme: 'dark',
    'daily_2025-01-01': '{"totalLearned":9}',
  }
  for (const [key, value] of Object.entries(own)) await setSetting(key, value)
  const theirs = {
    mdict_dicts: '["theirs"]',
    overdue_redistributed: '{"1":[7]}',
    selected_deck_id: '3',
    shared_uploaded_books_v1: '{"1":{"sharedId":"a"}}',
  }
  const settings = Object.entries(theirs).map(([key, value]) => ({ key, value }))
  await restore(
    zipOf({
      'manifest.json': { app: 'Nuvik' },
      'books.json': [{ title: 'Emma', author: '', filename: 'emma.epub' }],
      'settings.json': settings,
    }),
  )
  const [book] = await db.books.toArray()
  const { epub_theme: _, 'daily_2025-01-01': __, ...staying } = own
  const stored = (await db.settings.toArray()).map(({ key, value }) => [key, value])
  // The spread order matters: the device's value of mdict_dicts overrides that of the backup. The
  // entry for book 1 moves to the id that the restored book got here.
  expect(Object.fromEntries(stored)).toEqual({
    ...theirs,
    ...staying,
    shared_uploaded_books_v1: `{"${book!.id}":{"sharedId":"a"}}`,
  })
})

test('recommendations follow their books to the new ids, beside those of the device', async () => {
  const key = 'shared_uploaded_books_v1'
  const entry = (sharedId: string) => ({ sharedId, sharedAt: 1 })
  const oldId = await addBook('theirs.txt')
  // Id 0 belongs to no book, so its entry cannot follow one and must be dropped.
  await setSetting(key, JSON.stringify({ [oldId]: entry('theirs'), 0: entry('removed') }))
  const file = await exportFile()

  await wipe()
  // Another book has the old id on this device. An entry copied without translating its id would
  // be credited to the wrong book.
  await addBook('mine.txt', { id: oldId, title: 'Mine' })
  await setSetting(key, JSON.stringify({ [oldId]: entry('mine') }))
  await restore(file)
  // The highest id is that of the book that was just restored.
  const newId = (await db.books.toCollection().last())!.id
  expect(JSON.parse((await getSetting(key))!)).toEqual({
    [oldId]: entry('mine'),
    [newId]: entry('theirs'),
  })
})

test('articles come back with place and words, and stay off the shelf', async () => {
  const author = 'Nuvik · 每日短文'
  const day = { source: 'article', articleDateKey: '2025-03-07' } as const
  const shortId = await addBook('article-2025-03-07.txt', { author, ...day })
  const journalId = await addBook('journal-5.txt', { source: 'journal', journalId: 5 })
  const { decks, cards, epubProgress, articles, stagedWords, readingExposureUnits } =
    everyTable(shortId)
  await db.table('decks').bulkAdd(decks)
  await db.cards.bulkAdd(cards)
  await db.table('articles').add({ ...articles[0], bookId: shortId })
  // One article and one journal page, each with a place, a saved word and a reading unit, as these
  // must follow both kinds of book.
  for (const [at, bookId] of [shortId, journalId].entries()) {
    await db.table('epubProgress').add({ ...epubProgress[0], bookId })
    await db.table('stagedWords').add({ ...stagedWords[0], id: at + 1, bookId })
    await db.table('readingExposureUnits').add({ ...readingExposureUnits[0], id: at + 1, bookId })
  }
  const before = withNamesForIds(await dump())
  const file = await exportFile()
  await wipe()
  expect(await restore(file)).toMatchObject({ addedBooks: 0 })
  const after = withNamesForIds(await dump())
  expect(after).toEqual(before)
  expect(after.bookShelf).toEqual([])

  const entries = unzipSync(new Uint8Array(await file.arrayBuffer()))
  const manifest = JSON.parse(strFromU8(entries['manifest.json']!))
  // Without its source entry the book must still be recognised as an article, with its date, from
  // what else the manifest says about it.
  for (const book of manifest.sourceBooks) delete book.source
  entries['manifest.json'] = strToU8(JSON.stringify(manifest))
  await wipe()
  await restore(new Blob([zipSync(entries)]))
  expect(await db.books.get({ title: '灯塔', author })).toMatchObject(day)
})

test('books of one title find their own copies, and a dropped file comes back', async () => {
  // All four books here have the same title and author, so only the file name tells them apart.
  const names = ['first.txt', 'second.txt', 'article-2025-01-01.txt']
  for (const name of names) await addBook(name)
  const file = await exportFile()

  await wipe()
  // An article on the device must not be taken for a book of the backup that shares its title and
  // has a similar file name.
  await addBook('article-2025-01-13.txt', { source: 'article' })
  const trashed = await addBook('second.txt')
  // The row stays in the trash without its file, which the restore can bring back when the id is
  // named.
  await trashBook(trashed, { dropFile: true })
  const backup = await readBackupFile(file)
  expect(await findTrashedBackupBooks(backup.manifest)).toMatchObject([{ id: trashed }])
  await restoreBackup(backup, { restoreTrashedIds: [trashed] })
  const { books, bookShelf } = await dump()
  // The second book is filled again in its old row, before the first and the third, which are
  // added as new rows. The article keeps its own text.
  expect(books!.map(({ data }) => data)).toEqual(
    ['article-2025-01-13.txt', names[1], names[0], names[2]].map((name) => `text of ${name}`),
  )
  // Three entries, as the device's article is not on the shelf. The third name looks like that of
  // an article, but the name alone does not make it one.
  expect(bookShelf!.map(({ deletedAt }) => deletedAt)).toEqual([0, 0, 0])
})

test.each([
  'decks',
  'packages',
  'books',
  'media',
  'cards',
  'revlogs',
  'settings',
  'pageCache',
  'stagedWords',
  'articleJudgments',
])('a failing write to %s leaves the study state alone, and a retry completes', async (table) => {
  await savePackage(
    'empty.apkg',
    new Blob([await buildCardPack({ fields: ['F'], templates: [], notes: [] })]),
    ['Empty'],
  )
  await fillEveryTable()
  const complete = withNamesForIds(await dump())
  const file = await exportFile()
  await wipe()
  // This row and the setting after it give the device something to lose. Both are written before
  // the failure is switched on, since it would hit them too.
  await db.table('pageCache').add({ id: 'mine' })
  await setSetting('selected_deck_id', '')
  localStorage.vesk_theme = 'light'
  // Decks and files may be stored ahead of the rest, so a failed attempt can leave some behind.
  // All other tables must be exactly as before.
  const studyState = async () =>
    Object.entries(await dump()).filter(([name]) => ![...FILE_TABLES, 'decks'].includes(name))
  const before = await studyState()

  failWrites(table)
  const onProgress = vi.fn()
  await expect(restore(file, { onProgress })).rejects.toThrow('disk full')
  // The failure has to be the last report, so that nobody is left waiting at some percentage.
  expect(onProgress.mock.lastCall).toMatchObject([
    { stage: 'error', message: expect.stringMatching(/^导入失败: /) },
  ])
  expect(await studyState()).toEqual(before)
  expect(localStorage.vesk_theme).toBe('light')

  vi.restoreAllMocks()
  await restore(file)
  // What the first attempt stored must be found again and not doubled, so the retry ends in the
  // same state as a restore without a failure.
  expect(withNamesForIds(await dump())).toEqual(complete)
})

test('what was deleted or renamed of a pack does not come back from its file', async () => {
  await addPack()
  // The stored pack file still has the owl and the old deck name. The restore must therefore take
  // cards and names from the state and use the pack only to complete them.
  await db.cards.where({ guid: 'owl#0' }).delete()
  await db.decks.toCollection().modify({ name: '动物' })
  const file = await exportFile()
  await wipe()
  await restore(file)
  expect(await dump()).toMatchObject({
    cards: [{ guid: 'cat#0', word: 'cat' }],
    decks: [{ name: '动物' }],
    packages: [{ filename: '动物.apkg' }],
  })
})

test('pictures of packs with equal names stay apart', async () => {
  const cardOf = (guid: string) => ({ ...makeCard({ id: 1, front: guid }), id: undefined, guid })
  const back = '<img src="1.jpg">'
  // Both devices get a picture and a sound of the same name but with other content.
  const fill = async (guid: string) => {
    await db.cards.add({ ...cardOf(guid), back })
    await storeMedia('1.jpg', new Blob([guid]), 'image/jpeg', 5)
    await storeMedia('cat.mp3', new Blob([guid]), 'audio/mpeg', 5, 'voice')
  }
  await fill('theirs')
  const file = await exportFile()
  await wipe()
  await fill('ours')
  for (const _ of ['once', 'again']) {
    await restore(file)
    const { cards, media } = await dump()
    // The picture from the backup gets a free name, and the card that shows it is changed to
    // match. The sound with a source is not copied, the device's own one stays. The second round
    // must recognise the renamed picture instead of making another copy.
    expect(cards).toMatchObject([{ back }, { back: '<img src="1 (2).jpg">' }])
    expect(media).toMatchObject([
      { filename: '1.jpg', data: 'ours' },
      { filename: 'cat.mp3', data: 'ours', source: 'voice' },
      { filename: '1 (2).jpg', data: 'theirs', createdAt: 5 },
    ])
    expect(media).toHaveLength(3)
  }
})

test('older backups take the words of pack cards from the pack', async () => {
  await addPack()
  const file = await exportFile()
  const entries = unzipSync(new Uint8Array(await file.arrayBuffer()))
  const state = JSON.parse(strFromU8(entries['state.json']!))
  // Removes the field as if the backup had been written without it, so only the pack file can
  // supply the words.
  for (const card of state.cardSchedule) delete card.word
  entries['state.json'] = strToU8(JSON.stringify(state))
  await wipe()
  await restore(new Blob([zipSync(entries)]))
  expect(await db.cards.toArray()).toMatchObject([{ word: 'cat' }, { word: 'owl' }])
})

/** How many words were known, from the day before the changes that `everyTable` logs. */
function dayTotals(...totals: number[]): string {
  // The first total is put on the day before 1970 began, the next ones on the days after it: 8 and
  // 9 give 8 for day -1 and 9 for day 0.
  return JSON.stringify(
    Object.fromEntries(totals.map((total, day) => [dateKey((day - 1) * DAY_MS), total])),
  )
}

/** A device with cards of every origin, each later changed in another way by `goOn`. */
async function fillDevice(): Promise<void> {
  await addPack()
  await fillEveryTable(10_000)
  const lantern = await db.cards.get(10_003)
  const wordbook = { name: '生词', description: '', source: 'custom', createdAt: 50 } as const
  const deckId = await db.decks.add({ ...wordbook })
  const made = ['moved', 'edited', 'mastered', 'alone'].map((front, at) =>
    makeCard({ id: 20_000 + at, deckId, front, back: `释义 ${at}`, createdAt: 60 + at }),
  )
  // A deck with a single card, which `goOn` first archives before it deletes the deck. The card
  // copies the schedule of an existing one under a new id and front.
  const emptied = await db.decks.add({ ...wordbook, name: '旧', createdAt: 51 })
  await db.cards.bulkAdd([...made, { ...lantern!, id: 20_010, deckId: emptied, front: 'last one' }])
  await setSetting('vocab_test_latest', '{"testedAt":1,"estimateSize":4000}')
  await setSetting('vocab_test_history', '[{"date":"2025-01-01","estimateSize":4000}]')
  await setSetting('vocab_status_snapshot', '{"wind":"newMastered"}')
  await setSetting('deleted_learned_cards', '{"2025-01-01":2}')
  await setSetting('vocab_snapshot_total', '9')
  await setSetting('vocab_day_totals', dayTotals(8, 9))
}

/**
 * Plays the time after a backup and relies on the ids and names that `fillDevice` made. Cards are
 * studied, moved, renamed and deleted, a deck is deleted and another renamed, and each later
 * record gets a higher number or time. The card alone is left as it was.
 */
async function goOn(): Promise<void> {
  const later = { lastReviewAt: 1000, nextReviewAt: 5e12, type: CardType.Review, stability: 30 }
  const cards = await db.cards.toArray()
  const idOf = (front: string) => cards.find((card) => card.front === front)!.id
  const rate = async (front: string) => {
    await db.cards.update(idOf(front), later)
    // 9e6 seconds are about 104 days, well into the range of mastered cards.
    const review = { ease: 5, interval: 9e6, lastInterval: 1, easeFactor: 2, reviewAt: 1000 }
    await db.revlogs.add({ cardId: idOf(front), ...review })
  }
  for (const front of ['lantern', 'moved', 'mastered', 'last one']) await rate(front)
  await db.cards.update(cards.find(({ guid }) => guid === 'cat#0')!.id, later)
  // Must come after the ratings, as only mastered cards are archived on deletion. Both are
  // expected in the hidden deck later on.
  await deleteCards([idOf('mastered'), idOf('last one')])
  await db.cards.update(idOf('moved'), { deckId: 10_002 })
  await db.cards.update(idOf('edited'), { front: 'edited since' })
  await db.decks.where({ name: '旧' }).delete()
  await db.decks.where({ name: '生词' }).modify({ name: '新名' })

  for (const table of [db.epubProgress, db.bookReadingPlan, db.wordNoteItems, db.wordPairNotes])
    await db.table(table.name).toCollection().modify({ updatedAt: 90, content: '后来' })
  for (const table of [db.readingSessions, db.readingHourly])
    await db.table(table.name).toCollection().modify({ totalMs: 99_000 })
  await db.wordLookups.toCollection().modify({ count: 8 })
  const [change] = await db.vocabChangeLog.toArray()
  // Without the id the table gives the copy a key of its own. The total of 10 agrees with the
  // snapshot that is set below.
  await db.vocabChangeLog.add({ ...withoutId(change!), timestamp: 70, totalAfter: 10 })
  await setSetting('daily_2025-03-07', '{"totalLearned":30}')
  await setSetting('vocab_test_latest', '{"testedAt":2,"estimateSize":5000}')
  await setSetting(
    'vocab_test_history',
    '[{"date":"2025-01-01","estimateSize":4000},{"date":"2025-02-01","estimateSize":5000}]',
  )
  await setSetting('vocab_status_snapshot', '{"wind":"newMastered","sea":"newMastered"}')
  await setSetting('deleted_learned_cards', '{"2025-01-01":2,"2025-01-02":1}')
  await setSetting('vocab_snapshot_total', '10')
  await setSetting('vocab_day_totals', dayTotals(8, 9, 10))
}

test('an older backup takes nothing back that was done since', async () => {
  await fillDevice()
  const file = await exportFile()
  await goOn()
  // Such a change lies under the day of its review, though it was counted later.
  const [change] = await db.vocabChangeLog.toArray()
  await db.vocabChangeLog.add({ ...withoutId(change!), timestamp: -3 * DAY_MS })
  // Compared with raw ids: the device has all rows already, so the restore must not even give one
  // a new id.
  const before = await dump()
  await restore(file)
  const after = await dump()
  for (const name of Object.keys(before)) expect(after[name], name).toEqual(before[name])
})

test.each([
  [
    'here',
    { totalLearned: 12, newLearned: 5, studyTime: 600 },
    { totalLearned: 3, studyTime: 900 },
  ],
  [
    'there',
    { totalLearned: 3, studyTime: 900 },
    { totalLearned: 12, newLearned: 5, studyTime: 600 },
  ],
])("today's study goes on after both devices, with more cards %s", async (_, ours, theirs) => {
  const today = dateKey(Date.now())
  await saveDailySession({ sessionDate: today, ...ours })
  await setSetting(`daily_${today}`, JSON.stringify(ours))
  await restore(backupOf({ settings: [{ key: `daily_${today}`, value: JSON.stringify(theirs) }] }))
  // The higher number of each kind wins. Adding them would count cards studied before the backup
  // twice and give 15 cards and 1500 instead of 900 for the time.
  const both = { totalLearned: 12, newLearned: 5, studyTime: 900 }
  expect(await readTodaysSession()).toMatchObject(both)
  expect(await getDailyStats(1)).toMatchObject([both])
})

async function dropDeletedTimes(): Promise<void> {
  // Leaves the counts of deleted study without the times behind them, as a device has them that
  // never stored such times.
  await db.settings.filter(({ key }) => /^deleted_\w+_times_/.test(key)).delete()
}

test.each([
  ['now', true],
  ['in a former version, which kept no times', false],
])(
  'what was studied with a card or book deleted %s counts once when it comes back',
  async (_, keepsTimes) => {
    const { id: deckId } = await createWordbook('生词')
    const cardId = await db.cards.add(makeCard({ id: 1, deckId, front: 'wind' }))
    const log = { cardId, interval: 3 * SEC_PER_DAY, lastInterval: 0, easeFactor: 2 }
    // Three reviews on one day, the last one failed. They count as three reviews but as one
    // learned card.
    await db.revlogs.bulkAdd([3, 3, 0].map((ease, i) => ({ ...log, ease, reviewAt: 1000 + i })))
    const [bookId, otherId] = [await addBook('a.txt'), await addBook('b.txt')]
    const session = { dateKey: '2025-01-01', sessions: 1, lastReadAt: 1, updatedAt: 1 }
    await db.readingSessions.bulkAdd([
      { ...session, bookId, totalMs: 50 },
      { ...session, bookId: otherId, totalMs: 7 },
    ])
    // Deleted before the export, so its 7 milliseconds are among the deleted ones both in the file
    // and on the device. They must not be added up to 14.
    await deleteBook(otherId)
    const file = await exportFile()
    await deleteCards([cardId])
    await deleteBook(bookId)
    const counted = async () => {
      const { reviews, learned, readingMs } = await getDeletedStudy()
      const deleted = [reviews, learned, readingMs].map((counts) => [...counts.values()])
      return [await db.revlogs.count(), await db.readingSessions.count(), ...deleted]
    }
    // The log is empty and all study has moved to the counts of deleted things: three reviews, one
    // learned card and 50 + 7 = 57 milliseconds.
    expect(await counted()).toEqual([0, 0, [3], [1], [57]])
    if (!keepsTimes) await dropDeletedTimes()
    const later = await exportFile()
    await restore(file)
    // With the card and the book their records are back, so their share has to leave the deleted
    // counts: 57 - 50 = 7. Otherwise the same study would count in both places.
    expect(await counted()).toEqual([3, 1, [], [], [7]])
    // Card and book were deleted on the other device alone.
    await restore(later)
    // The file written after the deletion must neither remove the records that are back nor bring
    // its deleted counts in beside them.
    expect(await counted()).toEqual([3, 1, [], [], [7]])
    await wipe()
    await restore(file)
    expect(await counted()).toEqual([3, 1, [], [], [7]])
  },
)

/** For the streak: cards that stand in the log, and deleted ones. */
async function countLearned(): Promise<number[]> {
  // A card counts either through its log entries or through the deleted counts. Both are added by
  // day, so a card found in both would be counted twice.
  const logs = await db.revlogs.toArray()
  const { learned } = await getDeletedStudy()
  return [...sumByDay(countReviewDays(logs).countLearned(), learned).values()]
}

test.each([
  ['now', true],
  ['in a former version, which kept no times', false],
])(
  'cards deleted %s stay learned on a day on which the others were studied on both devices',
  async (_, keepsTimes) => {
    const { id: deckId } = await createWordbook('生词')
    const cards = [1, 2, 3, 4, 5].map((id) => makeCard({ id, deckId, front: `word ${id}` }))
    const log = { ease: 3, interval: 3 * SEC_PER_DAY, lastInterval: 0, easeFactor: 2 }
    const study = (ids: number[], start: number) =>
      db.revlogs.bulkAdd(ids.map((cardId) => ({ ...log, cardId, reviewAt: start + cardId })))
    await db.cards.bulkAdd(cards)
    // The backup knows cards 4 and 5 only, studied a second later on the same day than here.
    await study([4, 5], 2000)
    const file = await exportFile()
    // The device must not know the reviews in the file, as those are meant to come from elsewhere.
    await db.revlogs.clear()
    await study([1, 2, 3, 4, 5], 1000)
    await deleteCards([1, 2, 3])
    if (!keepsTimes) await dropDeletedTimes()
    const here = await exportFile()
    await restore(file)
    // Three deleted cards and the two that are left make 5. Adding both devices would give 7, and
    // taking the file's two off the deleted ones would give 3.
    expect(await countLearned()).toEqual([5])
    // The same in the other order: first the backup with two cards, then the state with the
    // deletions.
    await wipe()
    await restore(file)
    await restore(here)
    expect(await countLearned()).toEqual([5])
  },
)

test('a newer backup brings a device up to date, also at the second attempt', async () => {
  await fillDevice()
  await goOn()
  const file = await exportFile()
  const newer = await dump()
  await wipe()
  await fillDevice()
  // The first attempt breaks off in the log of known words. The second one must not be misled by
  // anything that the first left behind.
  failWrites('vocabChangeLog')
  await expect(restore(file)).rejects.toThrow('disk full')
  vi.restoreAllMocks()
  await restore(file)
  const after = await dump()
  const countRows = (tables: typeof after) =>
    Object.fromEntries(Object.entries(tables).map(([name, rows]) => [name, rows.length]))
  // The deck that was deleted meanwhile stays, as all that the device has.
  expect(countRows(after)).toEqual({ ...countRows(newer), decks: newer.decks!.length + 1 })
  // Cards may have other ids after the merge, so their schedules are compared as a sorted list
  // without them.
  const studied = ({ cards }: typeof after) =>
    cards!.map(({ stability, nextReviewAt }) => `${stability} ${nextReviewAt}`).sort()
  expect(studied(after)).toEqual(studied(newer))
  const hidden = after.decks!.find(({ name }) => name === ARCHIVED_DECK_NAME)!.id
  // These are the cards that were mastered before they were deleted, mastered and last one. They
  // must arrive as archived although this device still had them in their decks.
  expect(after.cards!.filter(({ deckId }) => deckId === hidden)).toHaveLength(2)
  for (const name of ['epubProgress', 'wordNoteItems', 'vocabChangeLog', 'settings']) {
    expect(withNamesForIds(after)[name], name).toEqual(withNamesForIds(newer)[name])
  }
})

async function withFlippedByte(): Promise<Blob> {
  const file = zipOf({
    ...MANIFEST,
    'state.json': { decks: [{ id: 1, name: 'New' }] },
    'books/a.txt': 'book',
    'media/a.mp3': '~~~~',
  })
  const bytes = new Uint8Array(await file.arrayBuffer())
  // Read as one character per byte, so the position in the text is that in the file. The tildes
  // occur in the last entry alone, and with one of them changed its checksum no longer agrees. The
  // deck and the book before it are sound, so all entries must be checked before anything is
  // written.
  bytes[strFromU8(bytes, true).indexOf('~~~~')] = 0
  return new Blob([bytes])
}

// The archives are made by functions, so each is built within its own test and the cut one comes
// from the filled database. `JSON.parse` reads 1e999 as Infinity, a number that is no possible
// date. The zeros take up 300 MB unpacked but very little in the archive, so the size has to be
// judged by the unpacked data.
test.each<[string, () => Blob | Promise<Blob>, string]>([
  ['no archive', () => new Blob(['hello']), '不完整或已损坏'],
  ['a cut file', async () => (await exportFile()).slice(0, -200), '不完整或已损坏'],
  ['a flipped byte in the last file', withFlippedByte, '已损坏（media/a.mp3）'],
  [
    'a listed book without its file',
    () =>
      zipOf({
        'manifest.json': { format: 'nuvik-backup', sourceBooks: [{ filename: 'a.txt' }] },
        'state.json': { decks: [{ id: 1, name: 'New' }] },
      }),
    '已损坏（a.txt）',
  ],
  ['a book', () => zipOf({ mimetype: 'epub' }), '缺少 manifest.json'],
  ['no state', () => zipOf(MANIFEST), '备份文件缺少 state.json'],
  ['another app', () => zipOf({ 'manifest.json': { app: 'Other' } }), '检测到: Other'],
  ['an empty manifest', () => zipOf({ 'manifest.json': 'null' }), '检测到: 未知'],
  ['broken JSON', () => backupOf('{"decks":['), '已损坏（state.json）'],
  ['rows that are none', () => backupOf({ revlogs: [null] }), '已损坏（revlogs）'],
  [
    'a front that is no text',
    () => backupOf({ cardSchedule: [{ front: {} }] }),
    '已损坏（cardSchedule）',
  ],
  [
    'a time beyond all dates',
    () => backupOf('{"revlogs":[{"reviewAt":1e999}]}'),
    '已损坏（revlogs）',
  ],
  [
    'a small file of zeros without end',
    () => new Blob([zipSync({ 'media/zeros.mp3': new Uint8Array(300 * 1024 * 1024) })]),
    '解压后过大',
  ],
  [
    'a broken legacy list',
    () => zipOf({ 'manifest.json': { app: 'Nuvik' }, 'packages.json': '[' }),
    '已损坏（packages.json）',
  ],
])('%s ends in a plain message and changes nothing', async (_, makeFile, message) => {
  await fillEveryTable()
  const before = await dump()
  await expect(restore(await makeFile())).rejects.toThrow(message)
  expect(await dump()).toEqual(before)
})

test('an empty backup changes no record', async () => {
  // Exported before the tables are filled, so it lists none of the rows that the device has at the
  // restore.
  const file = await exportFile()
  await fillEveryTable()
  const before = await dump()
  await restore(file)
  expect(await dump()).toEqual(before)
})

test.each([
  ['stay when a backup is merged', { ...MANIFEST, 'state.json': {} }, true],
  ['go when a legacy backup replaces the books', { 'manifest.json': { app: 'Nuvik' } }, false],
])('the page counts of books %s', async (_, backup, stay) => {
  const key = `${pageCountKey(await addBook('灯塔.txt'))}_16px`
  const cache = await openPageCountCache()
  // Closes the cache also when an assertion fails.
  onTestFinished(() => cache.close())
  await savePageCounts(cache, key, 40, new Map())
  await restore(zipOf(backup))
  // Where the counts are to stay, they are there from the start and the check would pass at once.
  // The pause gives a wrong deletion time to happen. Where they are to go, `waitFor` covers a
  // longer delay.
  await sleep(50)
  await waitFor(async () => expect(Boolean(await readPageCounts(cache, key))).toBe(stay))
})

test('a second restore is refused while one runs', async () => {
  const backup = await readBackupFile(backupOf({}))
  // Not awaited on purpose, so that the second call meets a running restore. It is awaited at the
  // end to keep it from writing into the next test.
  const running = restoreBackup(backup)
  await expect(restoreBackup(backup)).rejects.toThrow('已有恢复任务在进行中')
  await running
})

test('a legacy backup replaces its tables as a whole or not at all', async () => {
  const cards = Array.from({ length: 450 }, (_, at) => makeCard({ id: at + 1, randomOrder: at }))
  const file = zipOf({
    'manifest.json': { app: 'Nuvik' },
    'decks.json': [{ id: 1, name: 'Old' }],
    'cards.json': cards,
    'books.json': [{ title: 'Emma', author: '', filename: 'emma.epub', addedAt: 1 }],
    'books/emma.epub': 'bytes',
    'packages.json': [{ filename: 'lost.apkg' }],
  })
  await fillEveryTable()
  const before = await dump()
  // The failure comes in one of the tables while others are replaced too. The dump must be
  // unchanged in full, files included, unlike with a merged backup, which may leave files behind.
  failWrites('packages')
  await expect(restore(file)).rejects.toThrow('disk full')
  expect(await dump()).toEqual(before)

  vi.restoreAllMocks()
  const onProgress = vi.fn()
  await restore(file, { onProgress })
  // Tables without a list in the archive are emptied, and cards keep their ids and order. The pack
  // is listed without its file and comes back with empty data instead of failing the restore.
  expect(await dump()).toMatchObject({
    decks: [{ id: 1, name: 'Old' }],
    cards,
    revlogs: [],
    media: [],
    books: [{ data: 'bytes' }],
    bookShelf: [{ title: 'Emma' }],
    packages: [{ data: '' }],
  })
  // The total is 450 cards, one deck, one book and one pack, 453 rows.
  expect(onProgress.mock.calls.slice(-2).map(([{ message }]) => message)).toEqual([
    '正在导入… (453/453)',
    '导入完成',
  ])
})

test.each([
  ['follow them by their order', [1, 2, 3], ['two', 'three'], []],
  ['follow them when each has one', [4, 7, 9], ['two', 'three'], []],
  ['stay out when ids have gaps', [1, 3, 4], [], []],
  ['go to the books that were opened', [1, 3, 4], ['two', 'three'], ['two', 'three']],
  ['stay out when they lie in a book never opened', [1, 2, 3], [], ['one']],
])('in a legacy backup the places of books %s', async (_, oldIds, placed, opened) => {
  // Takes up an id first, so the restored books get other ids than 1, 2 and 3 and a place copied
  // without translation would be noticed.
  await addBook('former.txt')
  const names = ['one', 'two', 'three']
  // The list of books has no ids, so the old ones appear only in the places. The chapter title
  // names the book that a place really belongs to.
  const place = (at: number) => ({ bookId: oldIds[at], chapterTitle: names[at] })
  // In this case a mark in the first book is added, so three ids are seen for three books and 4, 7
  // and 9 can be assigned in order. With 1, 3 and 4 only 3 and 4 are seen, and which two books
  // they mean stays open unless exactly two were opened.
  const hasAll = oldIds[0] === 4
  const result = await restore(
    zipOf({
      'manifest.json': { app: 'Nuvik' },
      'books.json': names.map((title) => ({
        title,
        author: '',
        filename: `${title}.epub`,
        lastOpenedAt: opened.includes(title) ? 5 : undefined,
      })),
      'epub_progress.json': [2, 1].map(place),
      'epub_highlights.json': hasAll ? [place(0)] : [],
    }),
  )
  const titles = new Map((await db.books.toArray()).map(({ id, title }) => [id, title]))
  const progress = await db.epubProgress.toArray()
  // Both checks are needed: the first shows which books have a place, the second that each got its
  // own. When the ids point to books that were never opened, no place is kept, as a wrong one
  // would be worse, and the result says that places were lost.
  expect(progress.map(({ bookId }) => titles.get(bookId))).toEqual(placed)
  expect(progress.map(({ chapterTitle }) => chapterTitle)).toEqual(placed)
  expect(result.lostPlaces).toBe(placed.length === 0)
})
