/*
 * Runs the real `ListenLoop` against a scripted page and a mocked `speakSentence`, with progress
 * kept in an in-memory IndexedDB. The page answers the loop's requests through `onSentence` and
 * `onSentenceList`, and the mock decides how each sentence ends. Most tests start the loop, wait
 * for the single `stopTts` call that marks its end, and then check what was spoken, reported or
 * saved.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import { db, type EpubProgress } from '../../../db/database'
import { ListenLoop } from '../listenLoop'
import { CloudTtsError } from '../speech/cloudSpeech'
import { getLastCloudTtsError, speakSentence } from '../speech/speakSentence'
import type { SpeechOutcome } from '../speech/systemSpeech'

vi.mock('../speech/audioPlayer')
vi.mock('../speech/speakSentence')

const BOOK_ID = 1
const SKIPPED = '这句没能合成出来，已跳过'

/** A loop over a page whose only section holds `texts` and which never opens another. */
function listenTo(texts: string[]) {
  // The page's own place, which the relative requests start from. It may run past either end,
  // where the text is empty.
  let cursor = 0
  const answer = (sentenceIndex: number) => {
    cursor = sentenceIndex
    const text = texts[cursor] ?? ''
    // Answering in a microtask lets the loop's request return before the answer arrives.
    queueMicrotask(() =>
      loop.onSentence({ reqId: 0, text, cfi: text, sectionIndex: 0, sentenceIndex }),
    )
  }
  const page = {
    getTtsSentence: () => answer(cursor),
    ttsHere: () => answer(0),
    nextTtsSentence: () => answer(cursor + 1),
    prevTtsSentence: () => answer(cursor - 1),
    // There is no second section, so this answers from beyond the last sentence, with an empty
    // text.
    nextTtsSection: () => answer(texts.length),
    prevTtsSection: () => answer(0),
    ttsFromCfi: (cfi: string) => answer(texts.indexOf(cfi)),
    // Always answers with section 0, whichever section was asked for. A restore into another
    // section therefore never sees it open.
    goToTtsSection: () => answer(0),
    // Unlike the single sentences, the list carries the request's own `reqId` back.
    getTtsSentenceList: (reqId: number) => {
      const sentences = texts.map((text) => ({ text, cfi: text }))
      queueMicrotask(() => loop.onSentenceList({ reqId, sectionIndex: 0, sentences }))
    },
    prepareTtsNext: () => {},
    stopTts: vi.fn(),
  }
  const onError = vi.fn()
  const loop: ListenLoop = new ListenLoop(page, BOOK_ID, onError)
  // Also fails if the loop stops the page more than once.
  const stopped = () => waitFor(() => expect(page.stopTts).toHaveBeenCalledOnce())
  return { loop, onError, stopped }
}

/**
 * The texts in the order they were given to the voice, including those that failed or were
 * repeated.
 */
const spoken = () => vi.mocked(speakSentence).mock.calls.map(([text]) => text)
/**
 * Even an empty `ttsPosition` creates the progress record, which is what the tests mean by a book
 * with a place.
 */
const savePosition = (ttsPosition: string) =>
  db.epubProgress.put({ bookId: BOOK_ID, ttsPosition } as EpubProgress)

beforeEach(() => {
  // Also drops an error that an earlier test set for `getLastCloudTtsError`, which would change
  // the messages.
  vi.resetAllMocks()
  // By default a sentence ends normally, and only the text "bad" fails.
  vi.mocked(speakSentence).mockImplementation(async (text) => (text === 'bad' ? 'failed' : 'ended'))
})
afterEach(() => void vi.useRealTimers())

test('only the third failure in a row stops the listening, at the first sentence not heard', async () => {
  await savePosition('')
  const { loop, onError, stopped } = listenTo([
    'bad',
    'bad',
    'good',
    'bad',
    'bad',
    'bad',
    'unheard',
  ])
  loop.startHere()
  await stopped()
  // The first two failures are skipped, "good" starts the count again, and two more are skipped:
  // four notices. The sixth sentence is the third failure in a row and brings the final message
  // instead.
  expect(onError.mock.calls.flat()).toEqual([
    ...Array(4).fill(SKIPPED),
    '设备语音引擎不可用，听书已停止',
  ])
  expect(spoken()).not.toContain('unheard')
  await waitFor(async () => {
    // Index 3 is the first of the last three failures, so a later resume tries again everything
    // that was not heard.
    expect((await db.epubProgress.get(BOOK_ID))!.ttsPosition).toContain('"n":3')
  })
})

/**
 * Stops the loop from within the spoken sentence, then gives the outcome that a stopped voice
 * reports.
 */
const stop = (loop: ListenLoop) => {
  loop.stop()
  return 'stopped' as const
}

test.each<[string, boolean, (loop: ListenLoop) => SpeechOutcome, boolean]>([
  ['the last sentence leaves nothing to go on with', true, () => 'ended', false],
  ['a last sentence that was skipped keeps the place', true, () => 'failed', true],
  ['a stop before it keeps the place', true, stop, true],
  ['a book without a place keeps none', false, stop, false],
])('%s', async (_, hasPlace, speakSecond, isKept) => {
  await db.epubProgress.clear()
  if (hasPlace) await savePosition('')
  const { loop, stopped } = listenTo(['one', 'two'])
  vi.mocked(speakSentence).mockImplementation(async (text) =>
    text === 'two' ? speakSecond(loop) : 'ended',
  )
  loop.startHere()
  await stopped()
  // Lets a database request run first. In the rows that expect no place, the check below could
  // otherwise pass before an unwanted write has landed.
  await db.epubProgress.count()
  await waitFor(async () => {
    const { ttsPosition } = (await db.epubProgress.get(BOOK_ID)) ?? {}
    // The stored place and the loop's own `hasProgress` must agree.
    expect([Boolean(ttsPosition), loop.hasProgress.get()]).toEqual([isKept, isKept])
  })
})

test('a refusal for want of a sign-in stops at once', async () => {
  vi.mocked(getLastCloudTtsError).mockReturnValue(new CloudTtsError('AUTH', ''))
  const { loop, onError, stopped } = listenTo(['bad', 'unheard'])
  loop.startHere()
  await stopped()
  // Exactly one report and no notice of a skipped sentence: this error does not wait for three
  // failures. The code is passed along with the message.
  expect(onError.mock.calls).toEqual([['请登录后使用听书', 'AUTH']])
})

test('with the network gone for good, the device is not blamed', async () => {
  vi.mocked(getLastCloudTtsError).mockReturnValue(new CloudTtsError('NETWORK', '网络连接失败'))
  const { loop, onError, stopped } = listenTo(['bad', 'bad', 'bad'])
  loop.startHere()
  await stopped()
  // Three failures still end the listening, but the last message names the network where the first
  // test names the device's speech engine.
  expect(onError).toHaveBeenLastCalledWith('网络连接失败，听书已停止')
})

test('a sentence that ends during a lookup does not advance; it is spoken again afterwards', async () => {
  // The Promise executor runs at once, so `finish` holds the real `resolve` before the loop
  // starts. The test can then end the first sentence at a moment of its choice.
  let finish = (_: SpeechOutcome) => {}
  vi.mocked(speakSentence).mockReturnValueOnce(new Promise((resolve) => (finish = resolve)))
  const { loop, stopped } = listenTo(['one', 'two'])
  loop.startHere()
  await waitFor(() => expect(spoken()).toEqual(['one']))
  loop.pauseForLookup()
  // Falls between the pause and the resume. If this ending counted, "two" would follow directly
  // and "one" would be heard once.
  finish('ended')
  loop.resumeAfterLookup()
  await stopped()
  expect(spoken()).toEqual(['one', 'one', 'two'])
})

test('what a call pauses goes on after the call or with one tap', async () => {
  // A promise that never settles keeps the sentence under way for the whole test.
  vi.mocked(speakSentence).mockReturnValue(new Promise(() => {}))
  const { loop } = listenTo(['one', 'two'])
  loop.start()
  await waitFor(() => expect(spoken()).toEqual(['one']))
  // The callback that the loop handed to the voice; calling it plays the part of a system
  // interruption.
  const { onPausedChange } = vi.mocked(speakSentence).mock.calls[0]![1]
  const states = [true, false, true].map((isPaused) => {
    onPausedChange!(isPaused)
    return loop.playback.getSnapshot().state
  })
  expect(states).toEqual(['paused', 'playing', 'paused'])
  loop.resume()
  // Checked without waiting, so `resume` has to call `speakSentence` within the same call.
  expect(spoken()).toEqual(['one', 'one'])
})

// In the first row the anchor "two" wins over the saved number 0. In the second neither number 9
// nor anchor "x" is found, and in the third section 7 never opens, so both read from the first
// sentence.
test.each([
  ['goes on at the saved sentence', '{"s":0,"n":0,"a":"two"}', ['two', 'three']],
  ['reads the whole section when that is gone', '{"s":0,"n":9,"a":"x"}', ['one', 'two', 'three']],
  ['gives up on a section that does not open', '7:0', ['one', 'two', 'three']],
])('a restore %s', async (_, position, expected) => {
  await savePosition(position)
  // Only timeouts are faked. The microtasks in which the page answers keep running by themselves.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { loop, stopped } = listenTo(['one', 'two', 'three'])
  await loop.restoreFromProgress()
  // Carries the loop past its wait for a section that does not open.
  await vi.advanceTimersByTimeAsync(5000)
  await stopped()
  expect(spoken()).toEqual(expected)
})
