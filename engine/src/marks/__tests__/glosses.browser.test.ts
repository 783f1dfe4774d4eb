/*
 * Checks the exchange between page and app that puts glosses over words. The page sends
 * glossRequest for words that have a tier, the app answers with wordGlosses, and the tests read
 * the result from the data-g attributes. Because painting is spread over frames, expected changes
 * are polled for, while calm() comes before checks that something has not happened.
 */
import { expect, test } from 'vitest'
import { buildEpub } from '../../../../tests/fixtures/epub'
import { openInFrame, type ReaderFrame } from '../../../../tests/fixtures/readerFrame'
import { textAtRest } from '../../controller/selection/__tests__/textOnPage'
import type { TierWordEntry } from '../../protocol'

async function open(body: string): Promise<ReaderFrame> {
  return openInFrame(new Blob([buildEpub({ chapters: [{ title: 'One', body }] })]), {
    style: { pageTurnStyle: 'scroll' },
  })
}

const glosses = ({ chapter }: ReaderFrame) =>
  Array.from(chapter().doc.querySelectorAll<HTMLElement>('[data-g]'), ({ dataset }) => dataset.g)

/** Gives the page the pause and the frames after which it would have painted. */
async function calm(reader: ReaderFrame): Promise<void> {
  await reader.caughtUp()
  await new Promise((resolve) => setTimeout(resolve, 200))
  await textAtRest(reader)
}

test('glosses wait for the colours and follow what the reader wants to see', async () => {
  const reader = await open('<p>An arduous voyage; the brazen crew. Arduous!</p>')
  const asked = () => reader.all('glossRequest').map(({ words }) => words)
  const show = (densityMask: number) => reader.send('setWordwise', { on: true, densityMask })
  // Bits 3 and 5 are set, so tiers 3 and 5 get glosses and "crew" of tier 4 is not asked for.
  show(0b101000)
  await calm(reader)
  expect(asked()).toEqual([])
  const words: TierWordEntry[] = [
    { word: 'arduous', tier: 5 },
    { word: 'voyage', tier: 3 },
    { word: 'brazen', tier: 3 },
    { word: 'crew', tier: 4 },
  ]
  reader.send('markTierColors', { words, mask: 0b11111110 })
  await expect.poll(asked).toEqual([['arduous', 'voyage', 'brazen']])

  // No question had gen 7, so this gloss must not appear or count as an answer for "arduous".
  reader.send('wordGlosses', { gen: 7, words: [{ word: 'arduous', gloss: '旧' }] })
  // The three kinds of answer: a gloss to show, an empty one that settles the word without showing
  // anything, and a retry that leaves the word open to be asked for again.
  const answers = [
    { word: 'arduous', gloss: '艰巨的' },
    { word: 'voyage', gloss: '' },
    { word: 'brazen', retry: true },
  ]
  reader.send('wordGlosses', { gen: 0, words: answers })
  // "Arduous" occurs twice in the paragraph, but one gloss is expected: the second place gets
  // none.
  await expect.poll(() => glosses(reader)).toEqual(['艰巨的'])
  reader.send('wordGlosses', { gen: 0, words: [{ word: 'brazen', gloss: '厚颜的' }] })
  await expect.poll(() => glosses(reader)).toEqual(['艰巨的', '厚颜的'])

  show(0b1000)
  await expect.poll(() => glosses(reader)).toEqual(['厚颜的'])
  // Adding bit 4 asks for "crew" alone; the gloss of "arduous" returns from what the page already
  // knows.
  show(0b111000)
  await expect.poll(() => glosses(reader)).toEqual(['艰巨的', '厚颜的'])
  expect(asked().slice(1)).toEqual([['brazen'], ['crew']])

  const size = () => {
    const { style } = reader.chapter().doc.querySelector<HTMLElement>('[data-g]')!
    return Number.parseFloat(style.getPropertyValue('--gloss-fs'))
  }
  const before = size()
  reader.send('changeStyle', { fontSize: 2.25 })
  await expect.poll(size).toBeCloseTo(2 * before)
  // Bit 5 is missing from this mask, so the gloss of "arduous" goes although the density mask
  // still has its tier.
  reader.send('setTierGate', { mask: 0b11011110 })
  await expect.poll(() => glosses(reader)).toEqual(['厚颜的'])

  const root = reader.chapter().doc.documentElement
  reader.send('setWordwise', { on: false, densityMask: 0 })
  await expect.poll(() => root.dataset.wordwise).toBe('0')
  // The revision still stands at 1: neither glosses nor masks have counted as a change of the
  // text.
  expect(root.dataset.nuvikDomRev).toBe('1')
})

test('many words are asked for in several messages, and each only once', async () => {
  const letter = (i: number) => String.fromCharCode(97 + i)
  // String.fromCharCode drops the fraction of i / 26, so 27 gives "wbb". The words run from "waa"
  // to "wjp" in alphabetical order, which lets the sorted requests be compared with them directly.
  const words = Array.from({ length: 250 }, (_, i) => `w${letter(i / 26)}${letter(i % 26)}`)
  const reader = await open(`<p>${words.join(' ')}</p><p>${words.join(' ')}</p>`)
  reader.send('markTierColors', { words: words.map((word) => ({ word, tier: 5 })), mask: 32 })
  reader.send('setWordwise', { on: true, densityMask: 32 })
  const asked = () => reader.all('glossRequest').flatMap((request) => request.words)
  await expect.poll(asked).toHaveLength(words.length)
  // A change of theme makes the page look at its words again, which must not repeat a question
  // that is still open.
  reader.send('setTierTheme', 'light')
  await calm(reader)
  expect(asked().toSorted()).toEqual(words)
  const longest = Math.max(...reader.all('glossRequest').map((request) => request.words.length))
  expect(longest).toBeLessThanOrEqual(200)
})

test('words that could not be looked up are asked for again, even by a paint that is cut short', async () => {
  const reader = await open('<p>An arduous voyage; the brazen crew.</p>')
  const { window } = reader
  const asked = () => reader.all('glossRequest').map((request) => request.words)
  const words = ['arduous', 'voyage', 'brazen', 'crew']
  const retries = words.slice(0, 2).map((word) => ({ word, retry: true }))
  reader.send('markTierColors', { words: words.map((word) => ({ word, tier: 5 })), mask: 32 })
  reader.send('setWordwise', { on: true, densityMask: 32 })
  await expect.poll(asked).toEqual([words])
  await calm(reader)

  reader.send('wordGlosses', { gen: 0, words: retries })
  await calm(reader)
  // The retry answer does not itself start a new question; the next paint, here caused by the
  // theme, asks again.
  expect(asked()).toHaveLength(1)
  reader.send('setTierTheme', 'light')
  await expect.poll(() => asked().slice(1)).toEqual([words.slice(0, 2)])
  await calm(reader)

  // Each look at the clock takes so long that a frame has time for one word, and no frame follows.
  const { requestAnimationFrame } = window
  // The false clock starts from the real time, so it never runs backwards for the page.
  let time = window.performance.now()
  window.performance.now = () => (time += 4)
  window.requestAnimationFrame = () => 0
  reader.send('wordGlosses', { gen: 0, words: [...retries, { word: 'crew', gloss: '船员' }] })
  await calm(reader)
  window.requestAnimationFrame = requestAnimationFrame
  reader.send('wordGlosses', { gen: 0, words: [{ word: 'brazen', gloss: '厚颜的' }] })
  await expect.poll(() => glosses(reader)).toEqual(['厚颜的', '船员'])
  // The two words may come in one message or in two, hence flat(); either way each is asked for
  // once more.
  expect(asked().slice(2).flat()).toEqual(words.slice(0, 2))
})

test('of two glosses that a wider page brings onto one line the second makes room', async () => {
  const reader = await open(
    '<p>arduous <i style="display: inline-block; width: 300px">voyage</i></p>',
  )
  // At 360px the box of 300px does not fit beside "arduous" and wraps to the next line, so both
  // long glosses have room. At 800px the two words share a line.
  reader.frame.style.width = '360px'
  const words = ['arduous', 'voyage']
  reader.send('markTierColors', { words: words.map((word) => ({ word, tier: 5 })), mask: 32 })
  reader.send('setWordwise', { on: true, densityMask: 32 })
  const answers = words.map((word) => ({ word, gloss: '需要付出很多努力才能做到的' }))
  reader.send('wordGlosses', { gen: 0, words: answers })
  await expect.poll(() => glosses(reader)).toHaveLength(2)
  reader.frame.style.width = '800px'
  await expect.poll(() => glosses(reader)).toHaveLength(1)
})
