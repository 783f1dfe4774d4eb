/*
 * Tests the dictionary client together with the real request handler and queries, but without a
 * real worker or download. LocalWorker takes the place of Worker and hands each request to a
 * handler whose three loaders are mocks. By default opening gives a small database in memory and
 * replacing a damaged one fails; single tests make the loaders fail, hang or answer late. The
 * client is imported anew for each test, so its worker and its readiness don't carry over.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { loadNodeSqlite } from '../../../scripts/nodeSqlite'
import { smallDictionary } from '../../../tests/fixtures/dictionary'
import type { SqliteDatabase } from '../../utils/sqlite'
import { buildPhraseIndex, type PhraseIndex } from '../worker/phraseIndex'
import type { DictRequest } from '../worker/protocol'
import { type DictionaryQueries, prepareQueries } from '../worker/queries'
import { createRequestHandler } from '../worker/requestHandler'

/**
 * Null stands for a dictionary that could not be opened.
 */
const initDictionaryBackend = vi.fn<() => Promise<DictionaryQueries | null>>()
const replaceDamagedDictionary = vi.fn<() => Promise<DictionaryQueries>>()
const loadPhraseIndex = vi.fn<() => Promise<PhraseIndex>>()
/**
 * The workers the client has created in this test, in order; an empty list proves that none was
 * started.
 */
let workers: LocalWorker[]
let database: SqliteDatabase
let client: typeof import('../dictionaryClient')

/** The real worker's behaviour on this thread. */
class LocalWorker {
  onmessage?: (event: { data: unknown }) => void
  onerror?: (event: unknown) => void
  terminate = vi.fn()
  /**
   * Each worker has a handler of its own, but the mocks are shared, so their call counts run
   * across workers.
   */
  #handle = createRequestHandler({
    initDictionaryBackend,
    replaceDamagedDictionary,
    loadPhraseIndex,
  })

  constructor() {
    workers.push(this)
  }

  async postMessage(request: DictRequest) {
    // The answer is cloned as a real worker's would be: the client gets a copy, and a value that
    // can't be cloned fails here too. A request whose loader never settles gets no answer.
    this.onmessage?.({ data: structuredClone(await this.#handle(request)) })
  }
}

beforeEach(async () => {
  const sqlite = await loadNodeSqlite()
  // A new database each time, because some tests drop its tables.
  database = sqlite.openBytes(smallDictionary(sqlite))
  workers = []
  // The reset also removes one-time answers that an earlier test left unused.
  initDictionaryBackend.mockReset().mockImplementation(async () => prepareQueries(database))
  replaceDamagedDictionary.mockReset().mockRejectedValue(new Error('offline'))
  loadPhraseIndex.mockReset()
  vi.stubGlobal('Worker', LocalWorker)
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  // The order matters: with the modules forgotten and Worker already replaced, the import gives a
  // client with no state that can only meet LocalWorker.
  vi.resetModules()
  client = await import('../dictionaryClient')
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const suggested = async (term: string) => (await client.suggestWords(term)).map(({ word }) => word)

// A row holds the typed word, the headwords found in order, the headword of the primary entry and
// the pronunciations. "running" finds itself and "run", and "run" is primary; "zed" has a
// pronunciation but no entry.
test.each([
  [' Apple ', ['apple'], 'apple', {}],
  ['apples', ['apple'], 'apple', { apples: 'ˈæpəlz' }],
  ['Went', ['went', 'go'], 'go', {}],
  ['running', ['running', 'run'], 'run', {}],
  ['wrought', ['wrought'], 'wrought', {}],
  ['happily', ['happy'], 'happy', {}],
  ['Mother’s', ['mother'], 'mother', {}],
  ['take off', ['take off'], 'take off', {}],
  ['a', ['a'], 'a', {}],
  ['blank', [], undefined, {}],
  ['zed', [], undefined, { zed: 'zed' }],
])('looking up "%s" finds %j', async (word, headwords, primary, pronunciations) => {
  await client.ensureDictReady()
  const result = await client.lookupWord(word)
  expect(result.allEntries.map(({ headword }) => headword)).toEqual(headwords)
  // The comparison is by identity, so the primary entry must be one of the listed objects. With no
  // entries, find gives undefined.
  expect(result.allEntries.find(({ entry }) => entry === result.primary)?.headword).toBe(primary)
  expect(result.pronByHeadword).toEqual(pronunciations)
  // An ordinary object would return its inherited constructor here, as if that word had a
  // pronunciation.
  expect(result.pronByHeadword.constructor).toBeUndefined()
})

test('examples come as a list only when they are one', async () => {
  await client.ensureDictReady()
  const results = await Promise.all(['ephemeral', 'happy', 'run'].map(client.lookupWord))
  // The text "[unfinished" starts like a list but isn't valid JSON, so it stays a string; "run"
  // has no examples.
  expect(results.map(({ primary }) => primary?.x)).toEqual([
    [{ d: 'lasting a very short time' }],
    '[unfinished',
    undefined,
  ])
})

test('tokens and texts are mapped to headwords', async () => {
  // An unknown token gives null and keeps its place, so that answers and tokens still match by
  // index.
  expect(await client.lemmatizeTokens(['Went', 'apples', 'xyzzy'])).toEqual(['went', 'apple', null])
  // A text gives each headword once, in the order of first appearance, and "a" is left out
  // although it has an entry.
  expect(await client.lemmatizeSection('A mother runs. Apples! I run, a mother.')).toEqual([
    'mother',
    'run',
    'apple',
  ])
})

// A row holds the name of the case, the typed term and the expected words in order. "花园的苹果" is
// found in no line as a whole, so its words are searched and lead to "orchard".
test.each([
  ['completions leave out phrases', 'AP', ['apple', 'apply']],
  ['a typed phrase comes first', 'Take off', ['take off']],
  ['a typed form leads to its word', 'mothers', ['mother']],
  ['two letters get no near spellings', 'gi', []],
  [
    'near spellings: the closest, then the most frequent',
    'recieve',
    ['receive', 'relieve', 'recite'],
  ],
  ['near spellings follow the completions, each word once', 'apply', ['apply', 'apple']],
  ['a line that is the term alone comes first', '苹果', ['apple', 'cider', 'apple pie', 'orchard']],
  ['an unknown Chinese term is searched by its words', '花园的苹果', ['orchard']],
  ['nothing reaches SQL', "苹果') OR 1=1 --花园", ['orchard']],
])('suggestions: %s', async (_, term, words) => {
  expect(await suggested(term)).toEqual(words)
})

test('a database with entries alone still answers from memory', async () => {
  for (const table of ['coca_rank', 'pron', 'zh_index']) database.query(`DROP TABLE ${table}`)
  // Missing tables are an error unless they are explicitly allowed. Near spellings then still
  // work, while the Chinese search finds nothing without its index.
  expect(() => prepareQueries(database)).toThrow()
  initDictionaryBackend.mockResolvedValue(prepareQueries(database, { allowMissingTables: true }))
  expect([await suggested('mohter'), await suggested('花园的苹果')]).toEqual([['mother'], []])
})

test('nothing starts the worker before it is needed', async () => {
  // A look-up before the dictionary is ready comes back empty without starting it, unlike
  // lemmatizeTokens, which opens it when there are tokens.
  expect((await client.lookupWord('apple')).primary).toBeNull()
  expect(await client.lemmatizeTokens([])).toEqual([])
  expect(await client.lookupPhrase({ selection: '  ' })).toEqual([])
  expect(workers).toEqual([])
})

test('a failed opening gives empty answers and is tried again, once for all who wait', async () => {
  // Only the first opening fails. The two calls that wait later share one new attempt, which makes
  // two openings in all.
  initDictionaryBackend.mockResolvedValueOnce(null)
  expect(await client.lemmatizeTokens(['go', 'run'])).toEqual([null, null])
  expect(client.isDictReady()).toBe(false)
  await Promise.all([client.ensureDictReady(), client.ensureDictReady()])
  expect([client.isDictReady(), initDictionaryBackend.mock.calls.length]).toEqual([true, 2])
})

test('a look-up that throws is answered empty, and can be told from a miss', async () => {
  await client.ensureDictReady()
  expect((await client.lookupWord('xyzzy')).failed).toBeUndefined()
  // Without its table the query throws. A look-up reports that with `failed`, which a plain miss
  // leaves undefined, while lemmatizeTokens rejects.
  database.query('DROP TABLE entries')
  expect(await client.lookupWord('apple')).toMatchObject({ allEntries: [], failed: true })
  await expect(client.lemmatizeTokens(['apple'])).rejects.toThrow('did not answer')
})

test('a dictionary that became unreadable is replaced as soon as that is possible, once', async () => {
  await client.ensureDictReady()
  const sqlite = await loadNodeSqlite()
  database.query('DROP TABLE entries')
  // The first attempt at a replacement is rejected by the default mock, so this look-up fails.
  expect((await client.lookupWord('apple')).failed).toBe(true)
  const copy = prepareQueries(sqlite.openBytes(smallDictionary(sqlite)))
  replaceDamagedDictionary.mockResolvedValue(copy)
  // Both requests meet the damaged dictionary at once and share the second attempt, hence two
  // calls and not three.
  const [found, lemmas] = await Promise.all([
    client.lookupWord('apple'),
    client.lemmatizeTokens(['apples']),
  ])
  expect([found.primary !== null, lemmas]).toEqual([true, ['apple']])
  expect(replaceDamagedDictionary).toHaveBeenCalledTimes(2)
})

test('a crash ends every wait, and the next call gets a new worker', async () => {
  // Only the first worker hangs while opening; the one created after the crash gets the default
  // database.
  initDictionaryBackend.mockReturnValueOnce(new Promise(() => {}))
  loadPhraseIndex.mockReturnValue(new Promise(() => {}))
  const waiting = Promise.all([suggested('app'), client.lookupPhrase({ selection: 'pick up' })])
  // There is no await since the requests were made, so the client must have created its worker
  // synchronously.
  workers[0]!.onerror?.({})
  expect(await waiting).toEqual([[], []])
  expect(workers[0]!.terminate).toHaveBeenCalled()
  expect(await suggested('moth')).toEqual(['mother'])
})

test('a slow dictionary ends the wait and still becomes ready later', async () => {
  vi.useFakeTimers()
  // The 70 seconds start here and not when the client asks. After 60 the wait is over without a
  // dictionary, and 10 more bring it.
  initDictionaryBackend.mockReturnValue(
    new Promise((resolve) => setTimeout(resolve, 70_000, prepareQueries(database))),
  )
  await Promise.all([client.ensureDictReady(), vi.advanceTimersByTimeAsync(60_000)])
  expect(client.isDictReady()).toBe(false)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(client.isDictReady()).toBe(true)
})

test('phrases need no database', async () => {
  const entry = { w: 'pick up', tier: 'A', r: 1, t: '捡起', ty: 'phrasal' }
  loadPhraseIndex.mockResolvedValue(await buildPhraseIndex([entry]))
  // The positions count words of the trimmed selection, and the end is exclusive: "Picked it up"
  // runs from 0 to 3. The "it" in the middle is skipped to match "pick up".
  expect(await client.lookupPhrase({ selection: ' Picked it up ' })).toEqual([
    { entry, start: 0, end: 3, surface: 'Picked it up', droppedPronoun: true },
  ])
  expect(initDictionaryBackend).not.toHaveBeenCalled()
})

test('a phrase list that failed is fetched again for the next phrase', async () => {
  const entry = { w: 'pick up', tier: 'A', r: 1, t: '捡起', ty: 'phrasal' }
  // The first phrase comes back empty. The second must call the loader again and not reuse the
  // rejected promise.
  loadPhraseIndex
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValue(await buildPhraseIndex([entry]))
  expect(await client.lookupPhrase({ selection: 'pick up' })).toEqual([])
  expect(await client.lookupPhrase({ selection: 'pick up' })).toMatchObject([{ entry }])
})
