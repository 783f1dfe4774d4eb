/*
 * Sends requests to the AI endpoints of an in-process server and checks answers, event streams and
 * refusals. One login before the tests supplies the token that `ask` puts on each request unless a
 * test overrides it. Tests choose a misbehaving model by sending a `MODEL_TROUBLE` text as part of
 * their input. `streamedEvents` turns a streamed reply into a list of events, so that tests can
 * compare it with the plain answer.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { parseEventStream } from '../../../src/ai/parse/eventStream'
import { DUMMY_FEATURE_TOKEN } from '../../../src/utils/network/appTokens'
import { createServer } from '../../app'
import { TEST_ACCOUNTS } from '../../testAccounts'
import { streamModel } from '../model'
import { MODEL_TROUBLE } from '../modelTrouble'
import { startScriptedModel } from '../scriptedModel'

const server = createServer({ forTests: true })
const sentence = 'Call me Ishmael, I’ve said.'
/**
 * Filled in by `beforeAll`, so it may be used inside tests but not in the tables of `test.each`,
 * which are evaluated earlier.
 */
let token: string

beforeAll(async () => {
  const body = JSON.stringify(TEST_ACCOUNTS[0])
  token = (
    await (await server.request('/api/v1/auth/email/login', { method: 'POST', body })).json()
  ).token
})
// Keeps the stubbed `AI_BASE_URL` of one test from reaching those after it.
afterEach(() => vi.unstubAllEnvs())

/**
 * The given headers are spread last and so replace the defaults; a test drops the login by passing
 * an empty `Authorization`.
 */
function ask(path: string, body: object, headers: object = {}, asked = server) {
  return asked.request(`/v1/ai/${path}`, {
    method: 'POST',
    headers: { 'X-App-Token': DUMMY_FEATURE_TOKEN, Authorization: `Bearer ${token}`, ...headers },
    body: JSON.stringify(body),
  })
}

async function streamedEvents(body: object) {
  const events: Record<string, string>[] = []
  const reader = parseEventStream((name, data) => events.push({ name, ...JSON.parse(data) }))
  // The whole reply is awaited and parsed in one push, so these tests see the order of the events
  // but not their timing.
  reader.push(await (await ask('parse', { lemma: 'call', stream: true, ...body })).text())
  return events
}

test('the streamed pieces add up to the plain answer', async () => {
  const plain = await (await ask('parse', { lemma: 'call', sentence })).json()
  expect(plain).toMatchObject({
    pos: 'n.',
    meaning: '测试释义',
    sentenceTranslation: `译文：${sentence}`,
  })

  const events = await streamedEvents({ sentence })
  // Leaving out `part` selects the deltas that have none, since both sides are then undefined.
  const texts = (leg: string, part?: string) =>
    events.filter((e) => e.name === 'delta' && e.leg === leg && e.part === part).map((e) => e.text!)
  expect(texts('translate').join('')).toBe(plain.sentenceTranslation)
  // Ensures that the sense came gradually; the next check would also pass with an empty list.
  expect(texts('word', 'sense').length).toBeGreaterThan(2)
  // Unlike the translation, whose deltas are joined, each sense delta repeats the text from its
  // start, so each must be a beginning of the final one.
  expect(texts('word', 'sense').filter((text) => !plain.wordSense.startsWith(text))).toEqual([])
  expect(events.at(-1)).toEqual({ name: 'done', ...plain })
})

test.each([
  [MODEL_TROUBLE.cuts, 'UPSTREAM_ERROR'],
  [MODEL_TROUBLE.rambles, 'BAD_MODEL_OUTPUT'],
])('a stream of a model that %s ends in an error, not in an answer', async (trouble, code) => {
  const events = await streamedEvents({ sentence: trouble })
  expect(events.at(-1)).toMatchObject({ name: 'error', code })
  // Checked apart from the last event, because a `done` followed by an error would pass the line
  // above.
  expect(events.map(({ name }) => name)).not.toContain('done')
})

test('a model that answers beside the question is asked once more', async () => {
  const events = await streamedEvents({ sentence: MODEL_TROUBLE.stumbles })
  expect(events.at(-1)).toMatchObject({ name: 'done', meaning: '测试释义' })
  const grammar = await ask('grammar', { sentence: `It ${MODEL_TROUBLE.stumbles} once` })
  expect((await grammar.json()).tree.children).toHaveLength(3)
})

test('constituents are cut from the sentence, and those that do not fit are counted', async () => {
  const { tree, stats, promptVersion } = await (await ask('grammar', { sentence })).json()
  // The texts keep the curly apostrophe of the sentence but not its full stop.
  expect(tree.children).toMatchObject([
    { role: '主语', text: 'Call' },
    { role: '谓语', text: 'me' },
    { role: '宾语', text: 'Ishmael, I’ve said', children: [{ text: 'said' }] },
  ])
  // The prompt version is pinned, so raising it in the endpoint means raising it here too.
  expect([promptVersion, stats.dropped]).toEqual([10, 0])
  const short = await (await ask('grammar', { sentence: 'Birds sing' })).json()
  // Kept and dropped add up to the nodes: 3 + 2 = 5.
  expect(short.stats).toEqual({ nodes: 5, kept: 3, dropped: 2 })
})

test.each([
  ['parse', sentence, { Authorization: '' }, 401, 'SESSION_REQUIRED'],
  ['parse', sentence, { 'X-App-Token': 'other' }, 401, 'APP_TOKEN_INVALID'],
  ['parse', MODEL_TROUBLE.fails, {}, 502, 'UPSTREAM_ERROR'],
  ['grammar', 'a'.repeat(401), {}, 400, 'INVALID_INPUT'],
  ['grammar', MODEL_TROUBLE.rambles, {}, 502, 'BAD_MODEL_OUTPUT'],
])('refusal %#', async (path, text, headers, status, code) => {
  // A stream is asked for, yet these failures come as a status with a JSON body. A model that
  // breaks off later, as in the test of `cuts`, is reported by an `error` event instead.
  const response = await ask(path, { lemma: 'call', sentence: text, stream: true }, headers)
  expect([response.status, (await response.json()).error.code]).toEqual([status, code])
})

test('without a model, nobody is asked to sign in', async () => {
  vi.stubEnv('AI_BASE_URL', '')
  // Nobody is signed in here, and still the answer is 503 rather than 401, because `aiRoutes`
  // looks for a model before it calls `requireAccount`. The server is created after the stub is in
  // place.
  const response = await ask('grammar', { sentence }, { Authorization: '' }, createServer({}))
  expect([response.status, (await response.json()).error.code]).toEqual([503, 'AI_DISABLED'])
})

test('a silent model is given up', async () => {
  // `signal` is never aborted, so only the 50 ms deadline can end the wait and lead to the 504.
  const input = { word: MODEL_TROUBLE.hangs, wanted: [] }
  const task = {
    name: 'parse',
    instructions: '',
    input,
    deadline: AbortSignal.timeout(50),
    signal: new AbortController().signal,
  }
  await expect(streamModel(await startScriptedModel(), task).next()).rejects.toMatchObject({
    status: 504,
  })
})

test('a story is counted from its text, and its options are shuffled', async () => {
  // "constructor" is also a property that plain objects inherit, so a careless count by word would
  // start from a function instead of zero. The string is spread into ten one-letter words, twelve
  // words in all.
  const words = ['Meet', 'constructor', ...'bcdefghijk']
  const limits = { minOccur: 1, maxOccur: 6, freqWindow: 5000, length: 350 }
  const story = await (await ask('story', { topic: '旅行途中', words, ...limits })).json()
  // Every paragraph has "met".
  expect(story).toMatchObject({
    hits: { meet: 13, constructor: 1 },
    missed: [],
    quizStatus: 'partial',
  })
  expect(story.positions.constructor).toEqual(['Today we met the word constructor.'])
  const quiz: { options: { en: string }[]; correctIndex: number }[] = story.quiz
  // Whatever the order of the options, `correctIndex` must still point at the right one; a wrong
  // index would add another text to the set.
  expect(new Set(quiz.map((item) => item.options[item.correctIndex]?.en))).toEqual(
    new Set(['the right meaning']),
  )
  // Without shuffling, the right option would stand at the same place in each question.
  expect(new Set(quiz.map((item) => item.correctIndex)).size).toBeGreaterThan(1)
})

test('a quiz in prose is refused', async () => {
  // The same trouble gives `BAD_MODEL_OUTPUT` for a parse or a grammar request, but this endpoint
  // has a code of its own.
  const answer = await ask('story/quiz', { words: [{ word: MODEL_TROUBLE.rambles, sentence }] })
  expect([answer.status, (await answer.json()).error.code]).toEqual([502, 'QUIZ_FAILED'])
})
