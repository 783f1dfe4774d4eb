/*
 * Checks the story and quiz code against a stubbed server, with the stress on what happens when
 * the database changes during a request. Every test starts with one stored article that has two
 * words and no questions. The server stub can run a database change before it answers, which
 * stands for another tab or a deletion.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { stubLocalStorage } from '../../../../tests/fixtures/localStorage'
import { type DailyArticle, db } from '../../../db/database'
import { generateDailyArticle } from '../dailyArticleGenerator'
import { completeQuiz } from '../quiz/completeQuiz'
import { recordJudgment } from '../quiz/judgments'
import { requestStory } from '../storyClient'

vi.mock('../../../vocab/cocaFrequency')
vi.mock('../articleTargetWords', () => ({
  articleTargetWords: async () => ({ words: [{ lemma: 'tide' }] }),
  readCautiousVocabularySize: async () => undefined,
}))

const options = [...'abcd'].map((en) => ({ en, zh: '义' }))
const itemOf = (word: string, correctIndex = 0) => ({ word, options, correctIndex })
const article = {
  dateKey: '2025-01-01',
  body: 'Text.',
  words: ['ferry', 'constructor'],
  quiz: [],
  positions: {},
  cardMap: {},
} as unknown as DailyArticle

/**
 * `meanwhile` finishes before the response exists, so the code under test has already sent its
 * request and meets the changed database when it stores the answer.
 */
function serve(status: number, body: object, meanwhile?: () => Promise<unknown>) {
  vi.stubGlobal('fetch', async () => {
    await meanwhile?.()
    return Response.json(body, { status })
  })
}

beforeEach(async () => {
  stubLocalStorage()
  await Promise.all(db.tables.map((table) => table.clear()))
  await db.articles.put(article)
})
afterEach(() => vi.unstubAllGlobals())

// The blank body matters only for status 200, where it counts as malformed. A code that the client
// does not know, such as TEA or OTHER, is not passed on.
test.each([
  [200, undefined, { message: '短文返回内容格式异常', retryable: true }],
  [403, 'UNAUTHORIZED', { code: 'SESSION_REQUIRED', retryable: false }],
  [418, 'TEA', { message: '短文请求失败 (418)', retryable: false, code: undefined }],
  [429, undefined, { message: '短文请求过于频繁，请稍后再试', retryable: true }],
  [503, 'AI_DISABLED', { message: 'AI 暂不可用', code: 'AI_DISABLED' }],
  [503, 'OTHER', { message: '短文服务暂不可用', code: undefined }],
])('a story answered %i %s fails', async (status, code, error) => {
  serve(status, { body: '  ', error: { code } })
  const request = {
    topic: 'Sea',
    words: ['ferry'],
    minOccur: 1,
    maxOccur: 6,
    freqWindow: 5000,
    length: 350,
  }
  await expect(requestStory(request)).rejects.toMatchObject(error)
})

test('questions that cannot be asked are dropped', async () => {
  const short = { ...itemOf('constructor'), options: options.slice(1) }
  // Dropped are the null, the question with three options and the one whose index is no whole
  // number. One question for two words makes the quiz partial.
  serve(200, { quiz: [null, short, itemOf('constructor', 1.5), itemOf('ferry')] })
  expect(await completeQuiz(article)).toMatchObject({
    quiz: [itemOf('ferry')],
    quizStatus: 'partial',
  })
})

test('new questions join what was stored while the server worked', async () => {
  serve(200, { quiz: [itemOf('ferry'), itemOf('constructor')] }, () =>
    db.articles.update(article.dateKey, { bookId: 4, quiz: [itemOf('ferry', 3)] }),
  )
  // The article passed in is out of date by the time the answer comes. The stored ferry question
  // with index 3 must win over the server's, and `bookId` must survive; only constructor is added.
  await completeQuiz(article)
  expect(await db.articles.get(article.dateKey)).toMatchObject({
    bookId: 4,
    quiz: [itemOf('ferry', 3), itemOf('constructor')],
    quizStatus: 'ready',
  })
})

test('an article deleted meanwhile stays deleted', async () => {
  serve(200, { quiz: [itemOf('ferry')] }, () => db.articles.clear())
  await expect(completeQuiz(article)).rejects.toThrow('这篇短文已不可用')
  expect(await db.articles.count()).toBe(0)
})

test('two taps store one judgment', async () => {
  const answer = { result: 'unknown', chosenIndex: 1, assisted: false } as const
  // Plain objects inherit a property named constructor, so a bare lookup in the empty `cardMap`
  // would find something, whereas `noCard` must be 1.
  await Promise.all([1, 2].map(() => recordJudgment(article, 'constructor', answer)))
  expect(await db.articleJudgments.toArray()).toMatchObject([{ rating: 'again', noCard: 1 }])
})

test('an article that another tab stored while the server wrote is kept', async () => {
  await db.articles.clear()
  serve(200, { body: 'Another text.' }, () => db.articles.put(article))
  // The article stored first is returned as a success, and the server's own text is discarded
  // instead of overwriting it.
  expect(await generateDailyArticle(article.dateKey, 0)).toMatchObject({ ok: true, article })
  expect(await db.articles.toArray()).toMatchObject([article])
})
