import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { EpubChapter } from '../../../../tests/fixtures/epub'
import type { NarratedItem } from '../mediaOverlay'
import { openEpub } from './openEpub'

/** Seconds of silence as a sound file. */
function silence(seconds: number): Uint8Array {
  const rate = 8000
  const length = seconds * rate
  const view = new DataView(new ArrayBuffer(44 + length))
  const write = (at: number, text: string) =>
    [...text].forEach((letter, i) => {
      view.setUint8(at + i, letter.charCodeAt(0))
    })
  write(0, 'RIFF')
  view.setUint32(4, 36 + length, true)
  write(8, 'WAVEfmt ')
  view.setUint32(16, 16, true)
  view.setUint32(20, 0x00010001, true)
  view.setUint32(24, rate, true)
  view.setUint32(28, rate, true)
  view.setUint32(32, 0x00080001, true)
  write(36, 'data')
  view.setUint32(40, length, true)
  return new Uint8Array(view.buffer).fill(128, 44)
}

const narrated = (...clips: [string, number, number][]): EpubChapter => ({
  body: clips.map(([id]) => `<p id="${id}">${id}</p>`).join(''),
  narration: { audio: 'sound.wav', clips },
})

test('speaks one text after another, on into the next narrated chapter', async () => {
  const book = await openEpub({
    chapters: [
      { body: 'Silent' },
      narrated(['a', 0, 0.2], ['b', 0.2, 0.4]),
      { body: 'Silent' },
      narrated(['c', 0.5, 0.7]),
    ],
    files: { 'sound.wav': silence(300) },
  })
  const player = book.getMediaOverlay()
  onTestFinished(() => player.pause())
  player.setVolume(0)
  const spoken: string[] = []
  const errors: unknown[] = []
  const lit = new Set<string>()
  player.addEventListener('error', (event) => errors.push((event as CustomEvent).detail))
  player.addEventListener('highlight', (event) => {
    const { text } = (event as CustomEvent<NarratedItem>).detail
    // A sound that has stalled is announced again.
    if (!lit.has(text)) spoken.push(text.slice(text.lastIndexOf('-') + 1))
    lit.add(text)
  })
  player.addEventListener('unhighlight', () => lit.clear())
  // Browsers play no sound before the first click.
  await userEvent.click(document.body)
  // The sound plays, but its time is moved by hand: a busy machine would miss a short text.
  const time = vi.spyOn(HTMLMediaElement.prototype, 'currentTime', 'get').mockReturnValue(0)
  await player.start(0)
  for (const [step, seconds] of [0.3, 0.6, 0.8].entries()) {
    await expect.poll(() => spoken).toHaveLength(step + 1)
    time.mockReturnValue(seconds)
  }
  await expect.poll(() => lit.size).toBe(0)
  expect(spoken).toEqual(['2.xhtml#a', '2.xhtml#b', '4.xhtml#c'])
  time.mockReturnValue(0.6)
  // Before the first text of a chapter comes the last narrated one; a silent chapter leads back.
  await player.prev()
  await expect.poll(() => spoken.slice(3)).toEqual(['4.xhtml#c'])
  expect(errors).toEqual([])
})
