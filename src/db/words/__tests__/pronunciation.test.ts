/*
 * Checks how a word's sound is downloaded, stored and played again, how failures are named, and
 * how the device id is made. A mock stands in for `fetch` and an in-memory IndexedDB for the real
 * one, so no test needs a network.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { stubLocalStorage } from '../../../../tests/fixtures/localStorage'
import { getDeviceId } from '../../../utils/network/deviceId'
import {
  db,
  downloadPronunciation,
  getMediaRecord,
  getPronunciationAudioUrl,
  getPronunciationUrl,
  pronunciationFileName,
  ttsFailureKind,
} from '../../database'

const fetchMock = vi.fn<typeof fetch>()

// With the media table emptied, a sound stored by one test cannot answer the next without a
// download.
beforeEach(async () => {
  await db.media.clear()
  vi.stubGlobal('fetch', fetchMock)
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
})

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

// The two spellings start together and share one request and one blob URL; the later call gets the
// same URL without fetching.
test('a word is asked for once by all callers, then played from the store', async () => {
  const headers = { 'X-Audio-Source': ' SYNTH ', 'Content-Type': 'audio/mpeg' }
  // One response object serves here because its body is read for a single request.
  fetchMock.mockResolvedValue(new Response('sound', { headers }))
  const [{ url, failure }, second] = await Promise.all([
    getPronunciationAudioUrl("O'Clock"),
    getPronunciationUrl("o'clock"),
  ])
  expect([url?.slice(0, 5), failure]).toEqual(['blob:', null])
  expect(second).toBe(url)
  expect(await getPronunciationUrl("O'Clock")).toBe(url)
  expect(fetchMock).toHaveBeenCalledTimes(1)

  const [requestUrl, options] = fetchMock.mock.calls[0]!
  expect(requestUrl).toMatch(/\/v1\/tts\/audio\?word=o'clock&accent=us$/)
  expect(Object.keys(options!.headers!).sort()).toEqual(['X-App-Token', 'X-Device-Id'])
  expect(await getMediaRecord(pronunciationFileName("O'Clock"))).toMatchObject({
    mimeType: 'audio/mpeg',
    source: 'synth',
  })
})

// Each row holds the answer, the code that the download rejects with and the kind that the player
// is told. Three answers have status 200 and still fail: an empty body, a text page and JSON.
test.each([
  [new Response('', { status: 404 }), 'WORD_NOT_FOUND', 'not-found'],
  [new Response('', { status: 429 }), 'RATE_LIMITED', 'quota'],
  [new Response('', { status: 503 }), 'TTS_DISABLED', 'unavailable'],
  [new Response('', { status: 500 }), 'UPSTREAM_ERROR', 'unknown'],
  [new Response(new Uint8Array()), 'UPSTREAM_ERROR', 'unknown'],
  [new Response('<h1>Sign in to this network</h1>'), 'UPSTREAM_ERROR', 'unknown'],
  [Response.json({ error: 'busy' }), 'UPSTREAM_ERROR', 'unknown'],
  [new TypeError('Failed to fetch'), 'NETWORK_ERROR', 'network'],
  [new DOMException('', 'TimeoutError'), 'TIMEOUT', 'timeout'],
  [new DOMException('', 'AbortError'), 'ABORTED', 'aborted'],
])('a failed download is told by its kind (%#)', async (answer, code, failure) => {
  // Both calls below fetch anew, and a body can be read once, so each gets a clone. Errors are
  // thrown, as a rejected fetch would.
  fetchMock.mockImplementation(async () => {
    if (answer instanceof Response) return answer.clone()
    throw answer
  })
  // Without a response there is no HTTP status, and the error bears 0.
  const status = answer instanceof Response ? answer.status : 0
  await expect(downloadPronunciation('run')).rejects.toMatchObject({ code, status })
  expect(await getPronunciationAudioUrl('run')).toEqual({ url: null, failure })
  expect(await db.media.count()).toBe(0)
})

// "constructor" is a key that plain objects inherit, so a careless lookup by code would find
// something.
test('a foreign error has no kind', () => {
  expect([new Error('x'), null, { code: 'constructor' }].map(ttsFailureKind)).toEqual(
    Array(3).fill('unknown'),
  )
})

test('the device keeps its id, and does without one when nothing can be stored', () => {
  const stored = stubLocalStorage()
  const id = getDeviceId()
  expect(id).toMatch(/^[\da-f-]{36}$/)
  expect(getDeviceId()).toBe(id)
  // With the stored id gone and no `crypto` to make a UUID, the id takes the "dev-" form.
  stored.clear()
  vi.stubGlobal('crypto', {})
  expect(getDeviceId()).toMatch(/^dev-[\da-z]+-[\da-z]{1,8}$/)

  vi.stubGlobal('localStorage', undefined)
  expect(getDeviceId()).toBe('unknown-device')
})
