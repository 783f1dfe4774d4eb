/*
 * Drives reading aloud through commands and compares the sentence that each one answers with. A
 * command goes out through `say`, which waits for the next `onTtsSentence` and turns it into a
 * short string such as "0/1: Four!". The reader keeps the current sentence between commands, so
 * the steps of a test build on each other and cannot be reordered. Besides the order of sentences,
 * the tests check how reading and the visible page follow each other, and that the marks go away
 * on a stop.
 */
import { expect, test } from 'vitest'
import { buildEpub } from '../../../../tests/fixtures/epub'
import { openInFrame, type ReaderFrame, turnPage } from '../../../../tests/fixtures/readerFrame'
import type { Commands } from '../../protocol'

/**
 * The first chapter has a note reference whose "3" must not be read out, the second has no text,
 * and the third has 60 rows of two sentences: row n holds sentences 2n and 2n + 1.
 */
const BODIES = [
  '<p>One.</p><p><a epub:type="noteref" href="#n">3</a></p><p>Four! Five.</p>',
  '<hr/>',
  `${Array.from({ length: 60 }, (_, i) => `<p>Row ${i} is here. Row ${i} has more to say.</p>`).join('')}`,
]
const book = new Blob([buildEpub({ chapters: BODIES.map((body) => ({ title: 'x', body })) })])

type Step = [command: keyof Commands, data?: unknown]

/** Sends a command and returns what is to be read: "section/sentence: text". */
async function say(reader: ReaderFrame, [command, data]: Step): Promise<string> {
  ;(reader.send as (name: string, data: unknown) => void)(command, data)
  // Waits for one answer per command. If there is nothing to read, the text is empty and the
  // sentence index is -1, as in "2/-1: ".
  const { text, sectionIndex, sentenceIndex } = await reader.next('onTtsSentence')
  return `${sectionIndex}/${sentenceIndex}: ${text.trim()}`
}

test('the whole book is read once, forwards and backwards', async () => {
  const reader = await openInFrame(book)
  // At the first sentence a step back repeats it. From "2/0" a step back leads to the last
  // sentence of chapter 0, not to its first. A section after the last one, or a number beyond the
  // book such as 9, gives an empty answer in the current chapter.
  const steps: [Step, string][] = [
    [['ttsGetSentence', { reqId: 4 }], '0/0: One.'],
    [['ttsPrevSentence'], '0/0: One.'],
    [['ttsNextSentence'], '0/1: Four!'],
    [['ttsNextSentence'], '0/2: Five.'],
    // The second chapter has nothing to read.
    [['ttsNextSentence'], '2/0: Row 0 is here.'],
    [['ttsPrevSentence'], '0/2: Five.'],
    [['ttsGoToSection', { sectionIndex: 2 }], '2/0: Row 0 is here.'],
    [['ttsNextSentence'], '2/1: Row 0 has more to say.'],
    [['ttsGoToSection', { sectionIndex: 2 }], '2/0: Row 0 is here.'],
    [['ttsNextSection'], '2/-1: '],
    [['ttsGoToSection', { sectionIndex: 9 }], '2/-1: '],
  ]
  for (const [step, expected] of steps) expect(await say(reader, step)).toBe(expected)
  // An answer carries the `reqId` of its command, or 0 if there was none: 4 for the first step, 0
  // for the other ten.
  expect(reader.all('onTtsSentence').map(({ reqId }) => reqId)).toEqual([4, ...Array(10).fill(0)])
})

test.each(['slide', 'scroll'] as const)(
  'short chapters are read in order in mode %s',
  async (pageTurnStyle) => {
    // Chapters without text stand at the start and in the middle, so stepping has to cross them in
    // both directions, and `ttsHere` on the first finds nothing.
    const bodies = ['<hr/>', '<p>One. Two.</p>', '<hr/>', '<p>Three.</p>', '<p>Four.</p>']
    const chapters = bodies.map((body) => ({ title: '', body }))
    const reader = await openInFrame(new Blob([buildEpub({ chapters })]), {
      style: { pageTurnStyle },
    })
    const steps: [Step, string][] = [
      [['ttsHere'], '0/-1: '],
      [['ttsNextSection'], '1/0: One.'],
      [['ttsPrevSentence'], '1/0: One.'],
      [['ttsNextSentence'], '1/1: Two.'],
      [['ttsNextSentence'], '3/0: Three.'],
      [['ttsNextSentence'], '4/0: Four.'],
      [['ttsNextSentence'], '4/-1: '],
      [['ttsPrevSection'], '3/0: Three.'],
      [['ttsGoToSection', { sectionIndex: 1 }], '1/0: One.'],
    ]
    for (const [step, expected] of steps) expect(await say(reader, step)).toBe(expected)

    // The listener is faster than the chapters load.
    for (let i = 0; i < 3; i++) reader.send('ttsNextSentence')
    reader.send('ttsStop')
    const answers = () => reader.all('onTtsSentence').map(({ text }) => text.trim())
    // The table ended at "One.", so the three quick commands must give the next three sentences,
    // none lost or read twice. The answers to the table's own steps are cut off first.
    await expect.poll(() => answers().slice(steps.length)).toEqual(['Two.', 'Three.', 'Four.'])
    // Counts the drawn shapes in every loaded chapter, not just the current one, since reading has
    // passed through several. A chapter without an overlay counts as unmarked.
    const marks = () =>
      reader
        .view()
        .renderer.getContents()
        .map(({ overlayer }) => overlayer?.element.children.length)
    await expect.poll(() => marks().every((count) => !count)).toBe(true)
  },
)

test('a sentence that began on the page before is read where it goes on', async () => {
  // One paragraph of long sentences, so that page ends fall in the middle of a sentence.
  const sentences = Array.from(
    { length: 40 },
    (_, s) => `Row ${s} ${'goes on and on '.repeat(12)}.`,
  )
  const body = `<p>${sentences.join(' ')}</p>`
  const reader = await openInFrame(new Blob([buildEpub({ chapters: [{ title: '', body }] })]))
  const { renderer } = reader.view()
  // "Row 7 " stands only at the head of its sentence, so finding it means that the sentence begins
  // on this page. The space after the number keeps "Row 1 " from matching "Row 10 ".
  const isOnPage = (said: string) => {
    const [, row] = /(Row \d+ )/.exec(said)!
    return renderer.getExposureRange!()!.range.toString().includes(row!)
  }
  await turnPage(reader, 'nextPage')
  await expect.poll(() => reader.view().lastLocation!.chapterLocation.current).toBe(2)
  // The sentence at the top of page 2 began on page 1, so its head is not visible. Reading must
  // still start with it, and without turning back.
  expect(isOnPage(await say(reader, ['ttsHere']))).toBe(false)
  expect(renderer.page).toBe(2)
  // As long as page 2 is shown, each further sentence has to begin on the page in view. The one
  // that begins on page 3 turns the page and ends the loop.
  while (renderer.page === 2) expect(isOnPage(await say(reader, ['ttsNextSentence']))).toBe(true)
  expect(renderer.page).toBe(3)
})

test('a scrolled book that fits on the screen is read from its top, wherever it was opened', async () => {
  const chapters = ['One.', 'Two.', 'Three.'].map((text) => ({ title: '', body: `<p>${text}</p>` }))
  const reader = await openInFrame(new Blob([buildEpub({ chapters })]), {
    style: { pageTurnStyle: 'scroll' },
    initialCfi: 'epubcfi(/6/6!/4/2/1:0)',
  })
  // Opened at the third chapter, but all three fit on the screen. Reading has to begin with what
  // is visible at the top, not with the chapter from the CFI.
  await expect.poll(() => reader.view().renderer.getContents()).toHaveLength(3)
  expect(await say(reader, ['ttsHere'])).toBe('0/0: One.')
  expect(await say(reader, ['ttsNextSentence'])).toBe('1/0: Two.')
})

test('after a stop, listening begins in the chapter that the reader has scrolled to', async () => {
  const chapters = ['One', 'Two'].map((title) => ({ title, body: BODIES[2]! }))
  // `/4/118` is the 59th paragraph, "Row 58", close to the end of the chapter, so that little
  // scrolling leads into the next one.
  const reader = await openInFrame(new Blob([buildEpub({ chapters })]), {
    style: { pageTurnStyle: 'scroll' },
    initialCfi: 'epubcfi(/6/2!/4/118/1:0)',
  })
  expect(await say(reader, ['ttsHere'])).toMatch(/^0\//)
  reader.send('ttsStop')
  await expect.poll(() => reader.view().renderer.getContents()).toHaveLength(2)
  // Scrolls on until the second chapter is the current one. The sentence read before the stop was
  // in chapter 0 and must not be taken up again.
  while (reader.chapter().index === 0) await reader.view().next(300)
  expect(await say(reader, ['ttsGetSentence', { reqId: 1 }])).toBe('1/0: Row 0 is here.')
})

test('a saved sentence in the chapter beside the scrolled one comes into view', async () => {
  const chapters = ['One', 'Two'].map((title) => ({ title, body: BODIES[2]! }))
  const reader = await openInFrame(new Blob([buildEpub({ chapters })]), {
    style: { pageTurnStyle: 'scroll' },
  })
  await expect.poll(() => reader.view().renderer.getContents()).toHaveLength(2)
  // Reading begins at the top of the second chapter first, because the sentence list is made for
  // the chapter being read.
  await say(reader, ['ttsGoToSection', { sectionIndex: 1 }])
  reader.send('ttsSentenceList', { reqId: 1 })
  // With two sentences in a row, number 80 is the first of row 40.
  const { cfi } = (await reader.next('onTtsSentenceList')).sentences[80]!
  expect(await say(reader, ['ttsFromCfi', { cfi }])).toBe('1/80: Row 40 is here.')
  await expect.poll(() => reader.chapter().index).toBe(1)
  // The text of a later row in the visible range shows that the view really moved to the sentence
  // and did not just change chapters.
  await expect.poll(() => reader.view().lastLocation?.range?.toString()).toContain('Row 41 is')
})

test('listing the sentences moves nothing, and each can be gone to', async () => {
  const reader = await openInFrame(book, { initialCfi: 'epubcfi(/6/6!/4/2/1:0)' })
  expect(await say(reader, ['ttsGetSentence', { reqId: 1 }])).toBe('2/0: Row 0 is here.')
  // Kept to prove that listing does not scroll, and later that going to a far sentence does.
  const top = reader.view().renderer.start
  reader.send('ttsSentenceList', { reqId: 2 })
  const { sentences, ...list } = await reader.next('onTtsSentenceList')
  expect(list).toEqual({ reqId: 2, sectionIndex: 2 })
  expect(sentences).toHaveLength(120)
  expect(reader.view().renderer.start).toBe(top)
  // Preparing tells the next sentence without going there: the `ttsNextSentence` that follows
  // still answers with number 1, not 2.
  reader.send('ttsPrepareNext', { reqId: 3 })
  const { text } = await reader.next('onTtsPrepare')
  expect(text.trim()).toBe('Row 0 has more to say.')
  expect(await say(reader, ['ttsNextSentence'])).toBe('2/1: Row 0 has more to say.')

  const far = sentences[100]!
  expect(await say(reader, ['ttsFromCfi', { cfi: far.cfi! }])).toBe('2/100: Row 50 is here.')
  await expect.poll(() => reader.view().renderer.start).toBeGreaterThan(top!)
  // This one begins exactly where the one before it ends.
  const { cfi } = sentences[101]!
  expect(await say(reader, ['ttsFromCfi', { cfi }])).toBe('2/101: Row 50 has more to say.')
  // A place in a chapter that is not on screen counts as none.
  const elsewhere = { cfi: 'epubcfi(/6/2!/4/2/1:0)' }
  for (const step of [['ttsHere'], ['ttsFromCfi', elsewhere]] satisfies Step[]) {
    const visible = reader.view().lastLocation!.range!.toString()
    const [, sentence] = (await say(reader, step)).split(': ')
    // The sentence may have begun on the page before, so just its last 12 characters are looked
    // for, close to the start of the visible text.
    expect(visible.slice(0, 60)).toContain(sentence!.slice(-12))
  }
})

test('words that are coloured while the book is read do not lose the place', async () => {
  const reader = await openInFrame(book, { initialCfi: 'epubcfi(/6/6!/4/2/1:0)' })
  await say(reader, ['ttsHere'])
  await say(reader, ['ttsNextSentence'])
  // Colouring comes between two steps, with sentence 1 as the current one. The next step must give
  // number 2, so the place has to outlast the change to the text.
  reader.send('markTierColors', { words: [{ word: 'row', tier: 2 }], mask: 4 })
  expect(await say(reader, ['ttsNextSentence'])).toBe('2/2: Row 1 is here.')
  const marks = () => reader.chapter().overlayer!.element.querySelectorAll('rect, path').length
  expect(marks()).toBeGreaterThan(0)
  reader.send('ttsStop')
  await expect.poll(marks).toBe(0)
})
