/*
 * Drives `createWordAnalysis` from a request to the state it shows, with `fetch` replaced by
 * `send` and local storage by a stub. `restart` loads the modules anew but leaves the stub alone,
 * so an answer that is still there afterwards was read from storage. `event` and `streamOf` build
 * the service's replies; the number of calls to `send` tells whether a lookup was served from the
 * cache, held back by the cooldown or really sent.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { stubLocalStorage } from '../../../../tests/fixtures/localStorage'
import type { WordAnalysis, WordLookup } from '../wordAnalysis'

// Its plugins can be registered only once, and every test loads the modules anew.
vi.mock('../../../platform/nativeBridge', () => ({ nativeBridge: { isNative: () => false } }))

const event = (name: string, data: object) =>
  `event: ${name}\r\ndata: ${JSON.stringify(data)}\r\n\r\n`
const ANSWER = {
  pos: 'N.',
  meaning: '河岸',
  wordSense: '指河边。',
  sentenceTranslation: '在河岸上。',
}
const ANSWER_SHOWN = { ...ANSWER, pos: 'n.', posLabel: '名词', confidence: null }
const SENSE_SO_FAR = event('delta', { leg: 'word', part: 'sense', text: '指河' })

let analysis: WordAnalysis
let stored: Map<string, string>
const send = vi.fn<(url: string, init: RequestInit) => Promise<Response>>()

/** Arrives byte by byte, so every character and every line end is cut in two. */
function streamOf(text: string): Response {
  const bytes = [...new TextEncoder().encode(text)]
  const body = new ReadableStream({
    pull: (controller) =>
      bytes.length > 0 ? controller.enqueue(Uint8Array.of(bytes.shift()!)) : controller.close(),
  })
  return new Response(body, { headers: { 'Content-Type': 'text/event-stream' } })
}

function lookupOf(lemma: string): WordLookup {
  const sentence = 'On the bank.'
  return {
    request: { lemma, sentence, inflection: null, snapshot: null, legs: ['word', 'translate'] },
    cacheKey: { word: lemma, sentence, legsKey: 'word|translate' },
    fallbackMeaning: '银行',
  }
}

async function restart(): Promise<void> {
  vi.resetModules()
  analysis = (await import('../wordAnalysis')).createWordAnalysis()
}

beforeEach(() => {
  stored = stubLocalStorage()
  send.mockReset()
  vi.stubGlobal('fetch', send)
  return restart()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('an answer streams in, outlives a restart, and its translation serves the next word', async () => {
  // A line that begins with a colon is a comment in an event stream and must not disturb the
  // events after it.
  send.mockImplementation(async () =>
    streamOf(`: ping\r\n\r\n${SENSE_SO_FAR}${event('done', ANSWER)}`),
  )
  const seen: unknown[] = []
  analysis.state.subscribe(() => seen.push(analysis.state.get().partial?.wordSense))
  await analysis.request(lookupOf('bank'))
  expect(seen).toContain('指河')

  await restart()
  await analysis.request(lookupOf('Bank'))
  expect(analysis.state.get().result).toEqual(ANSWER_SHOWN)
  await analysis.request(lookupOf('the'))
  const askedLegs = send.mock.calls.map(([, { body }]) => JSON.parse(String(body)).legs)
  // Three lookups make two requests: `Bank` finds the entry of `bank`, since the key holds the
  // word in lower case, and `the` asks for the word leg alone, since the sentence is already
  // translated.
  expect(askedLegs).toEqual([['word', 'translate'], ['word']])
})

test('an answer stays until a new one has come, which also renews the translation', async () => {
  send.mockImplementation(async () => streamOf(event('done', ANSWER)))
  await analysis.request(lookupOf('bank'))
  await analysis.request(lookupOf('the'))
  send.mockRejectedValueOnce(new TypeError('offline'))
  await analysis.request(lookupOf('bank'), 'renewal')
  expect(analysis.state.get()).toMatchObject({
    result: ANSWER_SHOWN,
    textError: '网络连接失败，无法获取 AI 解析',
  })
  // The failed renewal must not have touched the stored answer; after the restart it is shown
  // again without an error.
  await restart()
  await analysis.request(lookupOf('bank'))
  expect(analysis.state.get()).toMatchObject({ result: ANSWER_SHOWN, textError: null })

  const sentenceTranslation = '在岸上。'
  send.mockResolvedValueOnce(streamOf(event('done', { ...ANSWER, sentenceTranslation })))
  await analysis.request(lookupOf('bank'), 'renewal')
  await analysis.request(lookupOf('the'))
  expect(analysis.state.get().result).toMatchObject({ sentenceTranslation })
  // Sent were `bank`, `the`, the failed renewal and the good one. The last lookup of `the` came
  // from the cache, yet shows the new translation.
  expect(send).toHaveBeenCalledTimes(4)
})

test('a translation on the device is shown while the service is out of reach', async () => {
  send.mockResolvedValueOnce(streamOf(event('done', ANSWER)))
  await analysis.request(lookupOf('bank'))
  send.mockRejectedValueOnce(new TypeError('offline'))
  await analysis.request(lookupOf('on'))
  expect(analysis.state.get()).toMatchObject({
    result: { meaning: '银行', wordSense: '', sentenceTranslation: ANSWER.sentenceTranslation },
    textError: '网络连接失败，无法获取 AI 解析',
  })
})

// A stream without `done` is a format error, though the text so far stays on show. An `error`
// event outweighs a `done` before it. A meaning that ends in a full stop counts as a sentence and
// is refused.
test.each([
  ['a cut stream', SENSE_SO_FAR, '指河', 'AI 返回内容格式异常'],
  [
    'an error after the answer',
    event('done', ANSWER) + event('error', { message: '出错' }),
    '',
    '出错',
  ],
  ['a sentence for a meaning', event('done', { meaning: '它是河岸。' }), '', 'AI 文本获取失败'],
])(
  '%s leaves the dictionary meaning, and nothing in the cache',
  async (_, text, wordSense, textError) => {
    send.mockResolvedValue(streamOf(text))
    await analysis.request(lookupOf('bank'))
    expect(analysis.state.get()).toMatchObject({
      result: { meaning: '银行', wordSense },
      textError,
      loading: false,
    })
    // A card would keep a text that ends in the middle.
    const { wholeAnswer } = await import('../wordAnalysis')
    expect(wholeAnswer(analysis.state.get())).toMatchObject({ meaning: '银行', wordSense: '' })
    // Both cache keys contain `cache`, so neither the analysis nor the translation was written.
    expect([...stored.keys()].filter((key) => key.includes('cache'))).toEqual([])
  },
)

test('three answers that break off start a cooldown of five minutes; silence, a busy gateway and a cancel do not', async () => {
  vi.useFakeTimers()
  const requestAndWait = async () => {
    const request = analysis.request(lookupOf('bank'))
    await vi.advanceTimersByTimeAsync(25_000)
    await request
    return analysis.state.get().textError
  }
  send.mockImplementation(async () => new Response('busy', { status: 503 }))
  expect(await requestAndWait()).toBe('操作太频繁，请稍后重试')
  // One lookup, two calls: a 503 without a code gets a second try.
  expect(send).toHaveBeenCalledTimes(2)

  send.mockImplementation(async (_, { signal }) => {
    // A signal that is already aborted fires no event, so the promise below would never settle.
    signal!.throwIfAborted()
    return new Promise((_, reject) => signal!.addEventListener('abort', reject))
  })
  const cancelled = analysis.request(lookupOf('bank'))
  analysis.reset()
  await cancelled
  expect(analysis.state.get()).toMatchObject({ result: null, textError: null })

  send.mockClear()
  for (let i = 0; i < 4; i++) expect(await requestAndWait()).toBe('AI 解析超时，请重试')
  // No response had begun, so none of these timeouts counts and all four lookups go out.
  expect(send).toHaveBeenCalledTimes(4)

  send.mockReset()
  send.mockImplementation(async (_, { signal }) => {
    const body = new ReadableStream({
      start: (answer) => signal!.addEventListener('abort', () => answer.error(signal!.reason)),
    })
    return new Response(body, { headers: { 'Content-Type': 'text/event-stream' } })
  })
  for (let i = 0; i < 5; i++) expect(await requestAndWait()).toBe('AI 解析超时，请重试')
  // Here the headers came but the body did not. Such timeouts count, so the fourth and fifth
  // lookups are held back and repeat the last message.
  expect(send).toHaveBeenCalledTimes(3)
  await vi.advanceTimersByTimeAsync(300_000)
  await requestAndWait()
  expect(send).toHaveBeenCalledTimes(4)
})

test('a lost network starts no cooldown, and during one the user can still ask', async () => {
  const brokenAnswer = new ReadableStream({ pull: (body) => body.error(new TypeError('cut off')) })
  const headers = { 'Content-Type': 'text/event-stream' }
  send.mockResolvedValueOnce(new Response(brokenAnswer, { headers }))
  send.mockRejectedValue(new TypeError('offline'))
  for (let i = 0; i < 4; i++) await analysis.request(lookupOf('bank'))
  expect(send).toHaveBeenCalledTimes(4)

  send.mockImplementation(async () => new Response('', { status: 502 }))
  for (let i = 0; i < 4; i++) await analysis.request(lookupOf('bank'))
  // Three of the four lookups add to the earlier 4 calls; the fourth meets the cooldown.
  expect(send).toHaveBeenCalledTimes(7)
  send.mockImplementation(async () => streamOf(event('done', ANSWER)))
  await analysis.request(lookupOf('bank'), 'renewal')
  expect(analysis.state.get()).toMatchObject({ result: ANSWER_SHOWN, textError: null })
  await analysis.request(lookupOf('the'))
  // The renewal went out during the cooldown, as call 8, and its success ended it, so the plain
  // lookup of `the` is call 9.
  expect(send).toHaveBeenCalledTimes(9)
})
