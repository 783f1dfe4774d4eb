/*
 * Exercises `speakSentence` and the sentence cache in a real browser, with the network, the
 * browser voice and media playback replaced where a test needs it. A sentence goes to the cache or
 * the cloud first, and the system voice steps in when the cloud fails. Failures leave a cooldown
 * behind, so each test moves a mocked clock forward and empties the cache before it starts.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { wavTone } from '../../../../tests/fixtures/sound'
import { db, storeMedia } from '../../../db/database'
import { sleep } from '../../../utils/async'
import {
  clearSentenceAudioCache,
  getOrCreateSentenceAudio,
  getSentenceCacheStats,
} from '../speech/sentenceAudioCache'
import { getLastCloudTtsError, speakSentence, stopAllSpeech } from '../speech/speakSentence'

const OPTIONS = { rate: 1, cloudVoice: 'female' } as const
const AUDIO = wavTone()
/**
 * 380 characters, far too many to be spoken in an instant.
 */
const LONG_SENTENCE = 'And on they rowed. '.repeat(20)

const serverAnswers = (answer: () => Response | Promise<Response>) =>
  vi.spyOn(window, 'fetch').mockImplementation(async () => answer())

/**
 * A rejected `fetch` with a TypeError is how browsers report a failed connection, as opposed to an
 * answer with an error status.
 */
const noNetwork = () => Promise.reject(new TypeError('Failed to fetch'))

/** What the browser's voice reports of each sentence, by default after the time to speak it. */
const browserSays = (event: 'end' | 'error', afterMs = 150) =>
  vi.spyOn(speechSynthesis, 'speak').mockImplementation(async (utterance) => {
    await sleep(afterMs)
    utterance.dispatchEvent(new Event(event))
  })

/** Without a tap the browser would refuse to play. */
const clipsPlay = () =>
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function (
    this: HTMLMediaElement,
  ) {
    this.dispatchEvent(new Event('ended'))
  })

// Each test begins after the cooldown that the one before may have started.
let now = Date.now()
beforeEach(async () => {
  // Eleven minutes exceed the ten for which the system voice stands in. `now` keeps growing over
  // the whole run, so no test falls back into an earlier cooldown.
  now += 11 * 60_000
  // Only the reading of the date is replaced; timers run normally unless a test fakes them.
  vi.spyOn(Date, 'now').mockImplementation(() => now)
  await clearSentenceAudioCache()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('a sentence is fetched once for each voice, and clearing spares other media', async () => {
  const requests = serverAnswers(() => new Response(AUDIO))
  await storeMedia('whale.mp3', AUDIO, 'audio/mpeg')
  await Promise.all([
    getOrCreateSentenceAudio('Call me  Ishmael.', 'female'),
    getOrCreateSentenceAudio(' Call me Ishmael.', 'female'),
  ])
  await getOrCreateSentenceAudio('Call me Ishmael.', 'female')
  await getOrCreateSentenceAudio('Call me Ishmael.', 'male')
  // One request serves the three calls for the female voice, two at once and one later, since
  // spacing does not count. The male voice needs its own.
  expect(requests).toHaveBeenCalledTimes(2)
  expect((await getSentenceCacheStats()).usedBytes).toBe(2 * AUDIO.length)
  expect(await clearSentenceAudioCache()).toBe(2)
  // What remains is the unrelated whale.mp3, which clearing must leave alone.
  expect(await db.media.count()).toBe(1)
})

test('a sentence stopped while it is fetched never plays, but lands in the cache', async () => {
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play')
  serverAnswers(() => {
    // Stops the speech while its request is still open, before any audio has arrived.
    stopAllSpeech()
    return new Response(AUDIO)
  })
  expect(await speakSentence('One.', OPTIONS)).toBe('stopped')
  expect(play).not.toHaveBeenCalled()
  // The stop does not throw the download away, so the sentence need not be fetched again.
  expect((await getSentenceCacheStats()).usedBytes).toBe(AUDIO.length)
})

// Other cloud failures fall back to the system voice. A 401 must instead surface as a failure with
// the server's message, so that the reader learns to sign in.
test('a refusal for want of a sign-in is not covered up by the system voice', async () => {
  serverAnswers(() => Response.json({ message: '请先登录' }, { status: 401 }))
  const system = browserSays('end')
  expect(await speakSentence('One.', OPTIONS)).toBe('failed')
  expect(getLastCloudTtsError()?.message).toBe('请先登录')
  expect(system).not.toHaveBeenCalled()
})

// Before the tests in which the browser speaks: a voice that has spoken may fail now and then.
test.each<[string, (request: number) => Response | Promise<Response>, string, number]>([
  [
    'a gap in the network is waited out',
    (request) => (request < 3 ? noNetwork() : new Response(AUDIO)),
    'ended',
    3,
  ],
  ['a network that is gone is given up', noNetwork, 'failed', 8],
  [
    'an error of the server is not waited out',
    () => new Response('', { status: 503 }),
    'failed',
    1,
  ],
  [
    'a stop ends the wait',
    () => {
      // One second on the fake clock falls within the wait after the first failure, so no second
      // request follows.
      setTimeout(stopAllSpeech, 1000)
      return noNetwork()
    },
    'stopped',
    1,
  ],
])('without another voice %s', async (_, answer, outcome, requestCount) => {
  // `performance` is faked along with the timeouts, so that measured time advances with them.
  // `requestAnimationFrame` stays real for the loop below.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  browserSays('error')
  clipsPlay()
  // The count already includes the current request, so the first is number 1. In the first row 1
  // and 2 fail and 3 is answered.
  const requests = serverAnswers(() => answer(requests.mock.calls.length))
  const outcomes: string[] = []
  // Not awaited, because the fake clock has to be driven while the sentence is under way.
  speakSentence('One.', OPTIONS).then((spoken) => outcomes.push(spoken))
  while (outcomes.length === 0) {
    // Time stands still while the database works.
    await new Promise(requestAnimationFrame)
    // Jumps to the next timer instead of a fixed time, so the loop does not depend on how long the
    // single waits are.
    await vi.advanceTimersToNextTimerAsync()
  }
  expect(outcomes).toEqual([outcome])
  expect(requests).toHaveBeenCalledTimes(requestCount)
})

test('after a failure the system voice stands in for the cloud for ten minutes', async () => {
  const requests = serverAnswers(() => new Response('', { status: 503 }))
  browserSays('end')
  expect(await speakSentence('One.', OPTIONS)).toBe('ended')
  expect(await speakSentence('Two.', OPTIONS)).toBe('ended')
  // "Two." goes straight to the system voice without asking the cloud again.
  expect(requests).toHaveBeenCalledTimes(1)
  // Exactly ten minutes are enough for the cloud to be tried once more.
  now += 10 * 60_000
  await speakSentence('Three.', OPTIONS)
  expect(requests).toHaveBeenCalledTimes(2)
})

test('what the cloud has delivered after a failure is played at once', async () => {
  const requests = serverAnswers(() => new Response('', { status: 503 }))
  const system = browserSays('end')
  const clips = clipsPlay()
  await speakSentence('One.', OPTIONS)
  requests.mockImplementation(async () => new Response(AUDIO))
  // Puts "Two." into the cache while the cooldown still runs, as the clock has not moved.
  await getOrCreateSentenceAudio('Two.', 'female')
  expect(await speakSentence('Two.', OPTIONS)).toBe('ended')
  expect(clips).toHaveBeenCalledOnce()
  // The one use of the system voice was for "One."; the cached clip is preferred even during the
  // cooldown.
  expect(system).toHaveBeenCalledOnce()
})

test.each([
  ['a browser that waits for a tap', 'NotAllowedError'],
  ['a call just before the first sound', 'AbortError'],
])('%s pauses the sentence', async (_, name) => {
  serverAnswers(() => new Response(AUDIO))
  // A click of an earlier test would let the sound pass.
  const refusal = new DOMException('not played', name)
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockRejectedValue(refusal)
  const system = browserSays('end')
  // Settles with whichever comes first, the pause or the outcome. A sentence that ends instead of
  // pausing shows up in the check below rather than leaving the test hanging.
  const spoken = new Promise((resolve) => {
    const onPausedChange = (isPaused: boolean) => isPaused && resolve('paused')
    speakSentence('One.', { ...OPTIONS, onPausedChange }).then(resolve)
  })
  expect(await spoken).toBe('paused')
  // A pause is not a failure, so no other voice may take over.
  expect(system).not.toHaveBeenCalled()
  // The paused sentence is still under way and would otherwise reach into the next test.
  stopAllSpeech()
})

test.each([
  ['fails', 'error'],
  ['ends at once', 'end'],
] as const)('a browser voice that always %s does not pass for speaking', async (_, event) => {
  serverAnswers(() => new Response('', { status: 503 }))
  // Takes the default 150 ms, so the voice is first heard to work.
  browserSays('end')
  await speakSentence('Heard.', OPTIONS)
  // From now on it reports back with no delay, too soon for a long sentence.
  browserSays(event, 0)
  const outcomes = []
  for (let i = 0; i < 4; i++) outcomes.push(await speakSentence(LONG_SENTENCE, OPTIONS))
  // Two such reports in a row are let pass; from the third on they count as failures.
  expect(outcomes).toEqual(['ended', 'ended', 'failed', 'failed'])
})
