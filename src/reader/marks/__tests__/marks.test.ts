/*
 * Checks the logic behind the marks on a page: bookmarks in view, stored highlights, the tier
 * table and word glosses. Highlights go through an in-memory IndexedDB, which is imported first so
 * that it exists when the database module loads, while glosses get their answers from a mocked
 * dictionary. The gloss module keeps its answers between tests, so each gloss test needs words of
 * its own.
 */
import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { type Book, db, type EpubBookmark, getHighlights } from '../../../db/database'
import { lookupWord } from '../../../dictionary/dictionaryClient'
import { buildTierIndex } from '../../../vocab/tiers/tierIndex'
import { ReaderBridge } from '../../host/bridge'
import { bookmarksInView, visibleCfiRange } from '../bookmarks'
import { bookHighlights } from '../highlights'
import { buildTierTable } from '../tierTable'
import { fetchWordGlosses, shortGlossOf } from '../wordGlosses'

// As isDictReady answers true, fetchWordGlosses never reaches ensureDictReady, which this mock
// does not provide.
vi.mock('../../../dictionary/dictionaryClient', () => ({
  isDictReady: () => true,
  lookupWord: vi.fn(),
}))

test('a page holds the bookmark at its start, not the one at its end', () => {
  // In order: exactly the range's start, exactly its end, and a place without "!", which cannot be
  // compared.
  const cfis = ['epubcfi(/6/4!/4/2/1:5)', 'epubcfi(/6/4!/4/6/1:9)', 'epubcfi(/6/4)']
  const bookmarks = cfis.map((cfi, id) => ({ id, cfi, chapterHref: 'two' }) as EpubBookmark)
  const range = visibleCfiRange('epubcfi(/6/4!/4,/2/1:5,/6/1:9)')
  expect(bookmarksInView(bookmarks, range, 'two')).toEqual({
    inView: [bookmarks[0]],
    damaged: [bookmarks[2]],
  })
})

test('a range has one highlight, and deleting it leaves no twin behind', async () => {
  const highlights = bookHighlights(1, new ReaderBridge())
  await db.books.add({ id: 1 } as Book)
  // Run at once, the second add must find the row of the first and recolour it, not store another.
  await Promise.all([highlights.add('here', 'sea', 'blue'), highlights.add('here', 'sea', 'rose')])
  const stored = await getHighlights(1)
  expect(stored).toMatchObject([{ color: 'rose' }])
  await db.epubHighlights.add({ ...stored[0]!, id: 99 })
  await highlights.remove('here')
  expect(await getHighlights(1)).toEqual([])
})

test('the tier table fades simple words, and inflected forms take after their lemma', async () => {
  const ranks = { the: 1, state: 137, walk: 300, speak: 335, dog: 753, glimmer: 9000 }
  const rare = { spoke: 13_761, dogged: 19_046, stately: 19_500, abeyance: 31_000 }
  const index = await buildTierIndex(
    Object.fromEntries(
      Object.entries({ ...ranks, ...rare }).map(([word, r]) => [word, { r, d: '' }]),
    ),
    { the: 'cet4', walk: 'cet4', glimmer: 'gre', spoke: 'gre', dogged: 'gre', stately: 'gre' },
  )
  const table = await buildTierTable(index, [1, 6, 7], true)
  // "spoke" ranks 13761 itself but fades through "speak" at 335, within the limit of 2000.
  // "dogged" and "stately" are exempt despite "dog" and "state", and "the" is dropped as a stop
  // word.
  expect(table.words).toEqual([
    { word: 'walk', tier: 1, faded: true },
    { word: 'glimmer', tier: 6 },
    { word: 'spoke', tier: 6, faded: true },
    { word: 'dogged', tier: 6 },
    { word: 'stately', tier: 6 },
    { word: 'abeyance', tier: 7, segment: 2 },
  ])
  // Both spellings of "walking" merge and copy the entry of "walk"; "walk" is in the table
  // already, and "ships" has no lemma there.
  expect(table.variantsFor(['Walking', 'walking', 'walk', 'ships'])).toEqual([
    { word: 'walking', tier: 1, faded: true },
  ])
  expect((await buildTierTable(index, [1], false)).words).toEqual([])
})

test('a gloss is asked for again after a failure, but not after a miss', async () => {
  const miss = { primary: null, allEntries: [], pronByHeadword: {} }
  vi.mocked(lookupWord)
    .mockResolvedValueOnce({ ...miss, failed: true })
    .mockResolvedValue(miss)
  expect(await fetchWordGlosses(['Zed', 'zed ', ''])).toEqual([
    { word: 'zed', gloss: '', retry: true },
  ])
  await fetchWordGlosses(['zed'])
  expect(await fetchWordGlosses(['zed'])).toEqual([{ word: 'zed', gloss: '' }])
  // One call failed and one missed. An empty gloss skips the capitalised look-up, and the third
  // fetch uses the kept miss.
  expect(lookupWord).toHaveBeenCalledTimes(2)
})

test('no gloss stands above a word that only its capital tells from another', async () => {
  // Both spellings are needed, since an absent key would make the mock reject and the word come
  // back with retry.
  const entries: Record<string, [headword: string, t: string]> = {
    poles: ['pole', 'n. 杆子'],
    Poles: ['Poles', 'n. 波兰人'],
    tents: ['tent', 'n. 帐篷'],
    Tents: ['tent', 'n. 帐篷'],
  }
  vi.mocked(lookupWord).mockImplementation(async (word) => {
    const [headword, t] = entries[word]!
    return { primary: null, allEntries: [{ headword, entry: { t } }], pronByHeadword: {} }
  })
  expect(await fetchWordGlosses(['poles', 'tents'])).toEqual([
    { word: 'poles', gloss: '' },
    { word: 'tents', gloss: '帐篷' },
  ])
})

// The second text has 12 characters; cut to 8 it ends inside the bracket, so the open remark goes
// too. The last has 9, so its leading remark is dropped before the cut.
test.each([
  ['\nn. ①灯笼；提灯\nv. 照亮', '灯笼'],
  ['a. 忧郁的（尤指长期的情绪）', '忧郁的'],
  ['一二三四五六七八九', '一二三四五六七八'],
  ['[法] 陪审团席', '陪审团席'],
  ['n. （装运邮件的）邮船', '邮船'],
])('the short gloss of %j', (text, gloss) => {
  expect(shortGlossOf(text)).toBe(gloss)
})
