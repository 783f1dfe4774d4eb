/*
 * Plays stored sounds in a real browser and watches the player through its state and error
 * subscriptions. The player is shared by all tests, so each one starts with emptied records and
 * fresh subscriptions and ends by stopping whatever still plays. The network always fails here and
 * the device's voice is a mock, which leaves the stored media as the only source of real sound.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { wavTone } from '../../../tests/fixtures/sound'
import { storeMedia } from '../../db/media'
import {
  getPronunciationState,
  playWordPronunciation,
  stopPronunciation,
  stopPronunciationFor,
  subscribePronunciationErrors,
  subscribePronunciationState,
} from '../pronunciationPlayer'

const states: string[] = []
const speak = vi.fn()
const failures: string[] = []
let unsubscribe: (() => void)[] = []

// Browsers play sound only after the user has touched the page.
beforeAll(() => userEvent.click(document.body))

beforeEach(async () => {
  await storeMedia('run.mp3', wavTone(440, 0.1), 'audio/wav')
  // Three bytes that no decoder can play: the file is found, but playing it fails.
  await storeMedia('broken.mp3', new Uint8Array([1, 2, 3]), 'audio/wav')
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('offline')))
  vi.spyOn(console, 'error').mockReturnValue()
  vi.stubGlobal('speechSynthesis', { speak, cancel: () => {} })
  speak.mockClear()
  // Emptied before subscribing, because the expected sequences open with an "idle" that comes
  // before any "loading".
  states.length = 0
  failures.length = 0
  unsubscribe = [
    subscribePronunciationState((state) => states.push(state)),
    subscribePronunciationErrors((failure) => failures.push(failure)),
  ]
})

afterEach(() => {
  // Without this, listeners of earlier tests would go on adding to the same lists.
  for (const end of unsubscribe) end()
  stopPronunciation()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('a word plays to its end', async () => {
  const first = playWordPronunciation('run')
  // Asking again for a word that is still loading returns the same promise, so the sound runs only
  // once.
  expect(playWordPronunciation('run')).toBe(first)
  await first
  expect(states).toEqual(['idle', 'loading', 'playing', 'idle'])
  expect(speak).not.toHaveBeenCalled()
})

test('a view stops only its own word, and a word stopped while loading stays silent', async () => {
  // Two empty objects look alike, so only their identity can tell the owners apart.
  const [reader, panel] = [{}, {}]
  const done = playWordPronunciation('run', reader)
  stopPronunciationFor(panel)
  expect(getPronunciationState().state).toBe('loading')
  stopPronunciationFor(reader)
  await done
  // Stopping an idle player adds no further state.
  stopPronunciation()
  expect(states).toEqual(['idle', 'loading', 'idle'])
})

test('a new word ends the one that is playing', async () => {
  // The second call has to wait for "playing"; while the word is still loading it would just get
  // the first promise back.
  const playing = new Promise<void>((resolve) => {
    const listener = (state: string) => state === 'playing' && resolve()
    unsubscribe.push(subscribePronunciationState(listener))
  })
  const first = playWordPronunciation('run')
  await playing
  const second = playWordPronunciation('run')
  await Promise.all([first, second])
  const played = ['loading', 'playing', 'idle']
  expect(states).toEqual(['idle', ...played, ...played])
  expect(speak).not.toHaveBeenCalled()
})

test('the voice of the device stands in; without one the failure is told', async () => {
  await playWordPronunciation('unstored')
  await playWordPronunciation('broken')
  expect(speak.mock.calls.map(([{ text, lang }]) => [text, lang])).toEqual([
    ['unstored', 'en-US'],
    ['broken', 'en-US'],
  ])
  expect(getPronunciationState()).toEqual({ state: 'idle', failure: null })

  // Without this constructor the device can't speak, so the failure of the sound itself comes out.
  vi.stubGlobal('SpeechSynthesisUtterance', undefined)
  await playWordPronunciation('unstored')
  expect(getPronunciationState()).toEqual({ state: 'error', failure: 'network' })
  await playWordPronunciation('broken')
  // A silent request fails too, but the subscribers hear nothing of it: three failed calls leave
  // two entries.
  await playWordPronunciation('unstored', null, { silent: true })
  expect(failures).toEqual(['network', 'no-speech-engine'])
})
