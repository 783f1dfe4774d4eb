/*
 * Checks how words are wrapped in coloured spans and when a chapter may be shown. The app sends
 * words with tiers; the page wraps them once and raises the revision on the root, while gate and
 * theme decide through styles what is visible. For forms it does not know, the page asks the app
 * with tierUnknownTokens, and the later tests look at how a chapter waits for those answers, or
 * stops waiting.
 */
import { expect, test } from 'vitest'
import { buildEpub } from '../../../../tests/fixtures/epub'
import {
  openInFrame,
  type ReaderFrame,
  startFrame,
  stopTimeouts,
} from '../../../../tests/fixtures/readerFrame'
import type { TierWordEntry } from '../../protocol'

/**
 * Bit n of a mask lets tier n show, so this one covers tiers 1 to 7.
 */
const ALL = 0b11111110

const tiersOf = (words: Record<string, number>): TierWordEntry[] =>
  Object.entries(words).map(([word, tier]) => ({ word, tier }))

const epub = (...bodies: string[]) =>
  new Blob([buildEpub({ chapters: bodies.map((body, i) => ({ title: `Part ${i + 1}`, body })) })])

/** The wrapped words with their classes, and of each word that shows a colour the colour. */
function marks({ chapter }: ReaderFrame): string[] {
  const { doc } = chapter()
  const plain = getComputedStyle(doc.querySelector('p')!).color
  return Array.from(doc.querySelectorAll('[class^="tcl-"]'), (span) => {
    const { color } = getComputedStyle(span)
    // Cutting four characters removes "tcl-". A word in the colour of the first paragraph counts
    // as uncoloured, so the result is "Whale 3" or "Whale 3 rgba(217, 119, 6, 0.8)".
    return `${span.textContent} ${span.className.slice(4)}${color === plain ? '' : ` ${color}`}`
  })
}

const revision = ({ chapter }: ReaderFrame) =>
  chapter().doc.documentElement.getAttribute('data-nuvik-dom-rev')

test('whole words are wrapped once, and the root decides what shows', async () => {
  const reader = await openInFrame(
    epub(`<p>Whale WHALE whale’s whales don don’t abc1 résumé far-off rare rarest good</p>
      <p style="display:flex">Whale <b>whale</b></p><p class="ne-word">whale</p>
      <svg xmlns="http://www.w3.org/2000/svg"><text>whale</text></svg>`),
  )
  reader.send('setTierGate', { mask: ALL })
  // Tiers 8 and -1 are out of range and wrap nothing. "Whale " is the same word as "whale", whose
  // earlier entry with tier 3 wins. "abc" and "sum" must not match within "abc1" and "résumé".
  reader.send('markTierColors', [
    ...tiersOf({ whale: 3, don: 2, abc: 2, sum: 2, far: 8, off: -1 }),
    { word: 'Whale ', tier: 5 },
    { word: 'rare', tier: 7, segment: 0 },
    { word: 'rarest', tier: 7, segment: 5 },
    { word: 'good', tier: 1, faded: true },
  ])
  await expect.poll(() => revision(reader)).toBe('1')
  // Segment 5 ends up in the last class, beyond-2. The final whale is the bold one: text directly
  // in the flex box, in .ne-word and in the SVG stays unwrapped.
  const wrapped = ['Whale 3', 'WHALE 3', 'whale 3', 'don 2', 'rare beyond-0', 'rarest beyond-2']
  expect(marks(reader)).toEqual([...wrapped, 'good simple', 'whale 3'])

  reader.send('setTierGate', { mask: ALL, simple: true, theme: 'light' })
  await reader.caughtUp()
  const [whale, , , don, rare, , good] = marks(reader)
  expect([whale, don, rare, good]).toEqual([
    'Whale 3 rgba(217, 119, 6, 0.8)',
    'don 2 rgba(5, 150, 105, 0.8)',
    'rare beyond-0 rgba(107, 114, 128, 0.65)',
    'good simple rgba(122, 92, 58, 0.85)',
  ])
  reader.send('setTierTheme', 'sepia')
  await reader.caughtUp()
  expect(marks(reader)[0]).toBe('Whale 3 rgba(180, 83, 9, 0.75)')
  // With bit 3 alone, "good" of tier 1 loses its colour even though simple is on, and so do the
  // words beyond the tiers.
  reader.send('setTierGate', { mask: 0b1000, simple: true })
  await reader.caughtUp()
  expect(marks(reader).slice(3)).toEqual([...wrapped.slice(3), 'good simple', expect.any(String)])
  reader.send('clearTierColors')
  await reader.caughtUp()
  expect(marks(reader).slice(0, 6)).toEqual(wrapped)
  // Clearing hides the colours but leaves the spans, so the text is not rewritten a second time.
  expect(revision(reader)).toBe('1')
})

test('no line moves, whatever a book says of spans', async () => {
  const words = 'Avast, Tom! “Way up” (over there) lay “Yvonne”, T. V. Wylie’s unsinkable old tub.'
  const css = `span { display: block; font-size: 2em; padding: 1em } code { font-size: 0.8em }
    p::first-letter { font-size: 2em; float: left }`
  const paragraph = (i: number) => `<p>${i} ${words.repeat(5)} <code>${words}</code></p>`
  const body = Array.from({ length: 20 }, (_, i) => paragraph(i)).join('')
  const book = new Blob([buildEpub({ css, chapters: [{ title: 'One', body }] })])
  const reader = await openInFrame(book, { style: { pageTurnStyle: 'scroll', hyphenate: true } })
  const { doc } = reader.chapter()
  // A font that arrives later would move the lines by itself and spoil the comparison.
  await doc.fonts.ready
  const places = () =>
    Array.from(doc.querySelectorAll('p, code'), (element) => {
      const { x, y, width, height } = element.getBoundingClientRect()
      return [x, y, width, height]
    })
  const before = places()
  const all = new Set(words.toLowerCase().match(/[a-z]+/g))
  reader.send('markTierColors', { words: [...all].map((word) => ({ word, tier: 2 })), mask: ALL })
  await expect.poll(() => revision(reader)).toBe('1')
  // Without this check the test would also pass if hardly any word had been wrapped.
  expect(doc.querySelectorAll('.tcl-2').length).toBeGreaterThan(1000)
  // The browser rounds the width of each piece of text.
  const shifts = places().map((place, i) =>
    place.map((value, j) => Math.abs(value - before[i]![j]!)),
  )
  expect(Math.max(...shifts.flat())).toBeLessThan(1)
})

test('listening begins on the restored page also after its words have been coloured', async () => {
  const text = Array.from({ length: 200 }, (_, i) => `The whale number ${i} swam away.`).join(' ')
  const initialCfi = `epubcfi(/6/2!/4/2/1:${text.indexOf('number 120')})`
  const reader = await openInFrame(epub(`<p>${text}</p>`), { initialCfi })
  // Read before colouring splits the text: the number of the first sentence whose number is still
  // on the page.
  const [topOfPage] = /\d+ swam away/.exec(reader.view().lastLocation!.range!.toString())!
  reader.send('markTierColors', { words: tiersOf({ whale: 3 }), mask: ALL })
  await expect.poll(() => revision(reader)).toBe('1')
  reader.send('ttsHere')
  const [spoken] = /\d+/.exec((await reader.next('onTtsSentence')).text)!
  // The page may begin behind the number of its first sentence.
  expect([0, 1]).toContain(Number.parseInt(topOfPage, 10) - Number(spoken))
})

/** Answers the page's questions with the tiers of inflected forms, after a while. */
function answerVariants(reader: ReaderFrame, variants: TierWordEntry[], delay = 60): void {
  let answered = 0
  const timer = setInterval(() => {
    if (!reader.frame.isConnected) clearInterval(timer)
    // Each question is answered once and under its own gen; answered remembers how many of the
    // collected messages have been dealt with.
    for (const { gen, tokens } of reader.all('tierUnknownTokens').slice(answered)) {
      answered += 1
      const words = variants.filter(({ word }) => tokens.includes(word))
      setTimeout(() => reader.send('tierVariants', { gen, words }), delay)
    }
  }, 5)
}

/** The colours of a chapter at the first moment at which it is on screen. */
async function firstSight(reader: ReaderFrame, index: number): Promise<string[]> {
  // Waiting for goTo could miss the first moment, so the loop looks at the chapter index on each
  // frame and reads the colours as soon as it changes.
  void reader.view().goTo(index)
  while (reader.chapter().index !== index) await new Promise(requestAnimationFrame)
  return marks(reader).map((mark) => mark.split(' ')[0]!)
}

test('chapters appear with all their colours', async () => {
  const text = (name: string) => `<p>${name} whales killed a whale.</p>`
  const reader = startFrame(epub(...['one', 'two', 'three', 'four', 'five', 'six'].map(text)))
  await reader.next('readerReady')
  stopTimeouts(reader)
  // Intent and words go out before the first chapter has loaded, so the chapters can be held back
  // until their colours are there.
  reader.send('tierIntent', true)
  reader.send('markTierColors', { words: tiersOf({ whale: 3, kill: 2 }), mask: ALL })
  answerVariants(reader, tiersOf({ whales: 3, killed: 2, six: 4 }))
  await reader.next('onLoadEnd')
  expect(await firstSight(reader, 3)).toEqual(['whales', 'killed', 'whale'])
  expect(await firstSight(reader, 5)).toEqual(['six', 'whales', 'killed', 'whale'])
  const asked = reader.all('tierUnknownTokens').flatMap(({ tokens }) => tokens)
  // The chapters share "whales" and "killed"; equal sizes mean that no form was asked for twice.
  expect(asked).toHaveLength(new Set(asked).size)
})

test('a question that nobody answers holds up one chapter, not those after it', async () => {
  const chapter = '<p>Whales killed a whale.</p>'
  const reader = startFrame(epub(chapter, '<p>Killed!</p>', chapter, chapter, '<p>Killed!</p>'))
  await reader.next('readerReady')
  reader.send('tierIntent', true)
  reader.send('markTierColors', { words: tiersOf({ whale: 3 }), mask: ALL })
  await reader.next('onLoadEnd')
  // "Whales" and "killed" stay unknown without an answer, so the chapter appears with the one
  // colour the table gives.
  expect(await firstSight(reader, 2)).toEqual(['whale'])
  expect(await firstSight(reader, 4)).toEqual([])
  const { __tierDebug: counts } = reader.window as { __tierDebug?: object }
  // Two chapters with unknown words have been visited by jumps, yet one wait and one timeout are
  // counted.
  expect(counts).toMatchObject({ gateWaits: 1, gateTimeouts: 1 })
})

test('a chapter that the reader has jumped past is not waited for', async () => {
  const reader = await openInFrame(epub('<p>Whale</p>'))
  reader.send('tierIntent', true)
  reader.send('markTierColors', { words: tiersOf({ whale: 3 }), mask: ALL })
  await reader.caughtUp()
  const frame = reader.window.document.createElement('iframe')
  reader.window.document.body.append(frame)
  // Taken before the frame is removed, since contentDocument is null afterwards.
  const doc = frame.contentDocument!
  doc.body.textContent = 'Whale'
  frame.remove()
  const { __nuvikDocGate: wait } = reader.window as { __nuvikDocGate?: (doc: Document) => unknown }
  const tooLate = new Promise((resolve) => setTimeout(resolve, 2000, 'still waiting'))
  // The gate has to resolve, with undefined, before the two seconds are over; otherwise the race
  // yields the string.
  expect(await Promise.race([wait!(doc), tooLate])).toBeUndefined()
})

test('a chapter that is on screen stays in sight while its colours are on their way', async () => {
  const reader = await openInFrame(epub('<p>Whale</p>'))
  reader.send('tierIntent', true)
  await reader.caughtUp()
  const { doc } = reader.chapter()
  const { __nuvikDocGate: wait } = reader.window as { __nuvikDocGate?: (doc: Document) => unknown }
  // No words have been sent, so the gate may stay pending; the frame must be visible right after
  // the call.
  void wait!(doc)
  expect(getComputedStyle(doc.defaultView!.frameElement!).contentVisibility).toBe('visible')
})
