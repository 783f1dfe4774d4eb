/*
 * Checks the capsules around saved words, and that they get along with colours, highlights and
 * CFIs, all of which depend on the same text nodes. A test sends markWords, polls the wlm- spans
 * of the first paragraph, then often changes the list to see what is kept. The revision on the
 * root shows how often the text was rewritten.
 */
import { expect, test } from 'vitest'
import { buildEpub } from '../../../../tests/fixtures/epub'
import { openInFrame, type ReaderFrame } from '../../../../tests/fixtures/readerFrame'
import { edited, PACKAGE } from '../../epub/__tests__/openEpub'

const TEXT = 'The whale saw the ship, and the ship saw the whale. '

async function open(text = TEXT): Promise<ReaderFrame> {
  const body = Array.from({ length: 30 }, () => `<p>${text}</p>`).join('')
  return openInFrame(new Blob([buildEpub({ chapters: [{ title: 'One', body }] })]))
}

/**
 * Yields the text, the level and, where the word was saved, "rec", as in "whale 2 rec".
 */
const marks = ({ chapter }: ReaderFrame, paragraph = 0) =>
  Array.from(
    chapter().doc.querySelectorAll('p')[paragraph]!.querySelectorAll('[class^="wlm-"]'),
    ({ className, textContent }) => `${textContent} ${className.replaceAll('wlm-', '')}`,
  )

const revision = ({ chapter }: ReaderFrame) =>
  Number(chapter().doc.documentElement.getAttribute('data-nuvik-dom-rev'))

/** The CFI of the nth place of a word in the first paragraph. */
function cfiOf(reader: ReaderFrame, word: string, nth: number): string {
  const { doc, index } = reader.chapter()
  // The offset is counted in TEXT, so the paragraph must still be a single text node: take CFIs
  // before any colour or mark splits it.
  const text = doc.querySelector('p')!.firstChild as Text
  const start = [...TEXT.matchAll(new RegExp(word, 'g'))][nth]!.index
  const range = doc.createRange()
  range.setStart(text, start)
  range.setEnd(text, start + word.length)
  return reader.view().getCFI(index!, range)
}

test('a word has its capsule where it was saved, also among coloured words', async () => {
  const reader = await open()
  // Count 3 gives level 2. A CFI into another chapter and one that cannot be read must neither
  // mark anything nor stop the valid one beside them.
  const words = [
    { word: 'whale', count: 3, cfis: [cfiOf(reader, 'whale', 1), 'epubcfi(/6/8!/4/2/1:0)'] },
    { word: 'ship', cfis: [cfiOf(reader, 'ship', 0), 'nonsense'] },
  ]
  reader.send('markTierColors', { words: [{ word: 'whale', tier: 3 }], mask: 8 })
  reader.send('markWords', { words, theme: 'light' })
  const marked = ['whale 2', 'ship 1 rec', 'ship 1', 'whale 2 rec']
  await expect.poll(() => marks(reader)).toEqual(marked)
  expect(reader.chapter().doc.querySelector('p')!.textContent).toBe(TEXT)

  // The app clears the marks and reads the words anew for each chapter: nothing may blink or be rewritten.
  await expect.poll(() => revision(reader)).toBe(2)
  reader.send('clearWordMarks')
  reader.send('markWords', { words, theme: 'light' })
  await new Promise((resolve) => setTimeout(resolve, 200))
  expect([marks(reader), revision(reader)]).toEqual([marked, 2])

  // Saving one more word leaves the marks of the others where they are.
  const mark = reader.chapter().doc.querySelector('.wlm-2')!
  reader.send('clearWordMarks')
  reader.send('markWords', { words: [...words, { word: 'and', count: 15 }], theme: 'light' })
  // "and" stands between the two ships, thus at index 2, and count 15 gives it level 5.
  await expect.poll(() => marks(reader)).toEqual(marked.toSpliced(2, 0, 'and 5'))
  // The very same span is still in the page, so the marks were added to and not built anew.
  expect(mark.isConnected).toBe(true)

  reader.send('markWords', { words: [] })
  reader.send('clearWordMarks')
  await expect.poll(() => marks(reader)).toEqual([])
  await expect.poll(() => revision(reader)).toBe(4)
  // Removing the capsules must leave both coloured whales of the paragraph wrapped.
  expect(reader.chapter().doc.querySelectorAll('p:first-of-type .tcl-3')).toHaveLength(2)
})

test('a word keeps its capsule in a chapter that follows a missing one', async () => {
  const source = { chapters: [{ title: 'One', body: `<p>${TEXT}</p>` }] }
  // The added itemref names an item that the package does not have. The chapter comes after it, so
  // its CFI and the marks must count places in the spine alike.
  const changes = edited(source, PACKAGE, '<itemref', '<itemref idref="missing"/><itemref')
  const reader = await openInFrame(new Blob([buildEpub(source, changes)]))
  reader.send('markWords', [{ word: 'ship', cfis: [cfiOf(reader, 'ship', 1)] }])
  await expect.poll(() => marks(reader)).toEqual(['ship 1', 'ship 1 rec'])
})

test('a phrase saved across a mark gives no capsule to the words behind it', async () => {
  const reader = await open()
  const phrase = { word: 'whale saw', cfis: [cfiOf(reader, 'whale saw', 0)] }
  const words = [{ word: 'whale' }, { word: 'ship' }]
  reader.send('markWords', words)
  // These marks cut the paragraph into several text nodes, and the phrase then starts inside one
  // of them and ends outside.
  await expect.poll(() => marks(reader)).toHaveLength(4)
  reader.send('markWords', [phrase, ...words])
  // The phrase takes the first whale with it. "rec" belongs to the phrase alone; the words behind
  // it were saved without a CFI.
  await expect.poll(() => marks(reader)).toEqual(['whale saw 1 rec', 'ship 1', 'ship 1', 'whale 1'])
})

test('hyphenated words and phrases are marked across their colours, drop capitals end none', async () => {
  const text = '<span>T</span>here lay the whale-ship, a ship of old, here.'
  const reader = await open(text)
  const colored = ['here', 'whale', 'ship', 'old'].map((word) => ({ word, tier: 3 }))
  reader.send('markTierColors', { words: colored, mask: 8 })
  const colors = () =>
    Array.from(
      reader.chapter().doc.querySelectorAll('p:first-of-type [class^="tcl-"]'),
      (span) => span.textContent,
    )
  // The "here" of "There" follows a T in its own span and is no word of its own; the last entry is
  // the "here" at the end.
  await expect.poll(colors).toEqual(['whale', 'ship', 'ship', 'old', 'here'])
  const words = ['whale-ship', 'ship of old', 'here'].map((word) => ({ word }))
  reader.send('markWords', words)
  // One capsule can hold several coloured words with plain text between them, as in "ship of old".
  await expect.poll(() => marks(reader)).toEqual(['whale-ship 1', 'ship of old 1', 'here 1'])
  reader.send('markWords', [{ word: 'ship' }])
  await expect.poll(() => marks(reader)).toEqual(['ship 1', 'ship 1'])
  // Replacing the phrases by "ship" keeps all five colour spans.
  expect(colors()).toHaveLength(5)
})

test('the words behind a phrase that was coloured in part are marked at their places', async () => {
  const reader = await open()
  const words = [{ word: 'whale saw' }, { word: 'and' }]
  reader.send('markWords', words)
  // The colour goes inside the existing capsule of "whale saw" and splits its text, which must not
  // shift the places computed for later words.
  reader.send('markTierColors', { words: [{ word: 'whale', tier: 3 }], mask: 8 })
  await expect.poll(() => revision(reader)).toBe(2)
  reader.send('markWords', [...words, { word: 'ship' }])
  await expect.poll(() => marks(reader)).toEqual(['whale saw 1', 'ship 1', 'and 1', 'ship 1'])
})

test('highlights and the place in the book outlast the saving of a word', async () => {
  const reader = await open()
  reader.view().renderer.setAttribute('flow', 'scrolled')
  // The highlight begins and ends with "ship", the word marked below, so the wrapping cuts the
  // text at both of its ends.
  const cfi = cfiOf(reader, 'ship, and the ship', 0)
  reader.send('addHighlight', { cfi, color: 'blue' })
  const highlight = () => {
    const layer = reader.chapter().overlayer!
    // Redrawing measures the range again; old rectangles would hide a highlight that had lost its
    // place.
    layer.redraw()
    const { rects } = layer.exportWindow(0, 1000)[0] ?? { rects: [] }
    // Left and top of the first rectangle and right of the last pin down both ends. Rounding
    // absorbs fractions of a pixel, and an edge is undefined until the highlight exists.
    return [rects[0]?.left, rects.at(-1)?.right, rects[0]?.top].map(
      (edge) => edge && Math.round(edge),
    )
  }
  await expect.poll(() => highlight()[0]).toBeGreaterThan(0)
  const before = highlight()
  reader.send('markWords', { words: [{ word: 'ship' }] })
  await expect.poll(() => marks(reader)).toEqual(['ship 1', 'ship 1'])
  expect(highlight()).toEqual(before)
})
