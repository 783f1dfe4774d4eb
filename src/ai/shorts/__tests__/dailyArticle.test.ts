/*
 * Checks the life of a daily article on the device: creating it once, completing its questions,
 * starting automatic articles, deleting it, and limiting requests for questions. The generator is
 * mocked, so the tests see how often it is asked without any request being sent. Articles and
 * settings go through an in-memory IndexedDB that is emptied before each test, while the request
 * counter lives in a stubbed local storage.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, test, vi } from 'vitest'
import { stubLocalStorage } from '../../../../tests/fixtures/localStorage'
import { type DailyArticle, db } from '../../../db/schema'
import { deleteArticleOfDate, ensureArticleQuiz, getOrCreateTodayArticle } from '../dailyArticle'
import { generateDailyArticle, generateMissingQuiz } from '../dailyArticleGenerator'
import {
  loadDailyArticleAutoSettings,
  saveDailyArticleAutoSettings,
  shouldAutoGenerateArticle,
} from '../dailyArticleSettings'
import { sentenceForWord, takeStoryQuizRequest } from '../storyQuiz'

vi.mock('../dailyArticleGenerator')

/**
 * Months count from zero, so this is 5 March in local time.
 */
const noon = new Date(2024, 2, 5, 12).getTime()
const articleOf = (dateKey: string, fields: Partial<DailyArticle> = {}) =>
  ({ dateKey, words: ['ferry'], quiz: [], ...fields }) as DailyArticle

beforeEach(async () => {
  vi.clearAllMocks()
  await Promise.all(db.tables.map((table) => table.clear()))
})

test('a day has one article, however many screens ask for it', async () => {
  vi.mocked(generateDailyArticle).mockImplementation(async (dateKey) => {
    const article = articleOf(dateKey)
    // The mock stores the article as well, because the third call below must find it in the
    // database instead of asking again.
    await db.articles.put(article)
    return { ok: true, article }
  })
  const [first, second] = await Promise.all([
    getOrCreateTodayArticle(noon),
    getOrCreateTodayArticle(noon),
  ])
  // Both callers get the very same object, which shows that they shared one running request.
  expect(second).toBe(first)
  expect(await getOrCreateTodayArticle(noon)).toEqual({
    ok: true,
    article: articleOf('2024-03-05'),
  })
  expect(generateDailyArticle).toHaveBeenCalledExactlyOnceWith('2024-03-05', noon)
})

test('questions are asked for once a day at a time, and only when some are missing', async () => {
  const done = articleOf('2024-03-05', { quiz: [{ word: 'ferry', options: [], correctIndex: 0 }] })
  vi.mocked(generateMissingQuiz).mockResolvedValue(done)
  const open = articleOf('2024-03-05')
  // The article has one word and no question, so it needs a request, and the two simultaneous
  // calls must share it.
  expect(await Promise.all([ensureArticleQuiz(open), ensureArticleQuiz(open)])).toEqual([
    done,
    done,
  ])
  expect(await ensureArticleQuiz(done)).toBe(done)
  expect(generateMissingQuiz).toHaveBeenCalledOnce()
})

test('articles that come by themselves begin on the day after', async () => {
  await saveDailyArticleAutoSettings(true, noon)
  const settings = await loadDailyArticleAutoSettings()
  const days = ['2024-03-05', '2024-03-06']
  // Switched on at noon on 5 March, the setting leaves that day out and starts with the 6th.
  expect(days.map((day) => shouldAutoGenerateArticle(settings, day))).toEqual([false, true])
  await saveDailyArticleAutoSettings(false, noon)
  expect(await loadDailyArticleAutoSettings()).toEqual({ enabled: false, resumeFrom: null })
})

test('a deleted article takes its book and judgments along', async () => {
  const day = '2024-03-05'
  await db.articles.bulkPut([articleOf(day), articleOf('2024-03-04')])
  await db.books.add({ title: 'A', articleDateKey: day } as never)
  // The book of another day shows that the deletion goes by the date key and does not clear the
  // table.
  const kept = await db.books.add({ title: 'B', articleDateKey: '2024-03-04' } as never)
  await db.articleJudgments.add({ dateKey: day, lemma: 'ferry' } as never)
  await deleteArticleOfDate(day)
  expect(await db.books.toCollection().primaryKeys()).toEqual([kept])
  expect([await db.articles.count(), await db.articleJudgments.count()]).toEqual([1, 0])
})

test('a day has ten requests for questions, and old days are forgotten', () => {
  const stored = stubLocalStorage([
    ['vesk_story_quiz_requests', '{"2024-03-01":3,"2024-03-02":"x"}'],
  ])
  const taken = Array.from({ length: 11 }, () => takeStoryQuizRequest('2024-03-05'))
  // The refused eleventh request is not counted either: the stored number stays at 10.
  expect(taken).toEqual([...Array(10).fill(true), false])
  takeStoryQuizRequest('2024-03-06')
  // Writing keeps the new day and the one before it; the entries of 1 and 2 March are gone, the
  // unreadable count among them.
  expect([...stored.values()]).toEqual(['{"2024-03-06":1,"2024-03-05":10}'])
  // With a limit of 1, the second call is refused only if the first was remembered, although its
  // day is older than those stored.
  const clockSetBack = [1, 2].map(() => takeStoryQuizRequest('2024-03-01', 1))
  expect(clockSetBack).toEqual([true, false])
  vi.unstubAllGlobals()
})

// Blank sentences and those over 600 characters are passed over while a better one exists; a lone
// long one is cut to 600. Without any, the body's first sentence serves, or the whole trimmed body
// when no sentence ends.
test.each([
  {
    positions: { ferry: [' ', 'x'.repeat(601), ' The ferry left. '] },
    sentence: 'The ferry left.',
  },
  { positions: { ferry: ['x'.repeat(700)] }, sentence: 'x'.repeat(600) },
  { positions: {}, sentence: 'We wait!' },
  { positions: {}, body: ' No end ', sentence: 'No end' },
])(
  'the sentence of a word: $sentence',
  ({ positions, body = ' We wait! It is late.', sentence }) => {
    expect(sentenceForWord({ positions, body } as DailyArticle, 'ferry')).toBe(sentence)
  },
)
