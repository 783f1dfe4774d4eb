/*
 * Opens notes in the dialog over the page and checks how they are read, selected in, left and
 * closed. Most tests share a book whose chapters each have one note, reached either by a finger on
 * the reference or by a scripted click on the link. The dialog has a view of its own inside the
 * reader's window, so the helpers for text on a page are pointed at that view to work on a note. A
 * note loads after the tap or click, so the tests poll until the dialog shows it before they touch
 * it.
 */
import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { buildEpub } from '../../../../tests/fixtures/epub'
import { openInFrame, type ReaderFrame, turnPage } from '../../../../tests/fixtures/readerFrame'
import { finger } from '../../paginator/__tests__/finger'
import type { SectionDocument } from '../../shared/renderer'
import type { View } from '../../view'
import { findText, placeOf, textAtRest } from '../selection/__tests__/textOnPage'

/**
 * The note names its chapter, so its text shows which chapter it was taken from.
 */
const chapter = (title: string) => ({
  title,
  body: `<p>A ferry[^1] is a boat.</p><p>${'It crosses the river. '.repeat(20)}</p>`,
  notes: [`In ${title}, a ferry is a <em>kettle</em>.`],
})
const book = new Blob([buildEpub({ chapters: ['One', 'Two', 'Three'].map(chapter) })])

/** The reader page with the view of the note in the place of the book's. */
const inNote = (reader: ReaderFrame) => ({
  ...reader,
  // Looked up anew on each call, so this reader can be made before a note is open. Only `view` is
  // replaced: `chapter` stays as the reader has it.
  view: () => reader.window.document.querySelector('#footnote-dialog tessary-view') as View,
})

/** Text of every document in the dialog, or nothing while that is closed. */
function shownNotes(reader: ReaderFrame): string[] | undefined {
  // Undefined stands for a closed dialog, while an open one gives a list. One entry per document
  // lets a test notice a second text loaded beside the note.
  if (reader.window.document.getElementById('footnote-dialog')!.style.display !== 'block') return
  const contents = inNote(reader).view().renderer.getContents()
  // biome-ignore lint/performance/useDomNodeTextContent: only text that can be seen counts
  return contents.map(({ doc }) => doc.body.innerText.trim())
}

function followLink({ doc }: { doc: Document }): void {
  // Needs no position on screen, so it also works where the text has not come to rest.
  doc.querySelector<HTMLElement>('a[href]')!.click()
}

/** The reading font may still move the reference from under the finger. */
async function tapReference(reader: ReaderFrame): Promise<void> {
  await textAtRest(reader)
  await finger.tap(placeOf(reader, '1'))
}

test('a note opens by itself, its words can be looked up, and a tap beside it closes it', async () => {
  const reader = await openInFrame(book)
  // The middle chapter has neighbours on both sides into which the note could wrongly lead.
  await reader.view().goTo(1)
  const dialog = reader.window.document.getElementById('footnote-dialog')!
  const sentence = reader.chapter().doc.createRange()
  // The last child is the text behind the reference, so the highlight lies under "boat", where the
  // later taps land.
  sentence.selectNodeContents(reader.chapter().doc.querySelector('p')!.lastChild!)
  reader.send('addHighlight', { cfi: reader.view().getCFI(1, sentence) })
  await tapReference(reader)
  await expect.poll(() => dialog.style.display).toBe('block')

  const note = inNote(reader)
  await textAtRest(note)
  await finger.down(placeOf(note, 'kettle'))
  // The selection is reported while the finger is still down; it is lifted only afterwards.
  const selection = await reader.next('onSelectionEnd')
  await finger.up()
  expect(selection).toMatchObject({
    text: 'kettle',
    contextText: 'In Two, a ferry is a kettle.',
    footnote: true,
  })
  // The place is that in the whole chapter.
  const { index, anchor } = reader.view().resolveCFI(selection.cfi)!
  // A document made anew from the book, not the one in the dialog: the CFI must hold for the full
  // chapter. The anchor is a function that finds the range in whichever document it is given.
  const doc = await reader.view().book!.sections[index]!.createDocument!()
  const place = (anchor as (doc: Document) => Range)(doc)
  // The start must lie in the emphasised text itself, not at the end of the text before it, which
  // would give the same string.
  expect([String(place), place.startContainer.textContent]).toEqual(['kettle', 'kettle'])

  // Escape leaves the note to the next one, since the app shows its bar above it.
  await userEvent.keyboard('{Escape}')
  await reader.next('onClick')
  expect(dialog.style.display).toBe('block')

  // Neither scrolling nor turning leads from the note into the chapters around it.
  await note.view().next()
  // One entry means that no neighbouring chapter was loaded into the dialog.
  expect(shownNotes(reader)).toEqual(['In Two, a ferry is a kettle.'])

  // The tap that ends the selection does nothing else.
  await finger.tap(placeOf(reader, 'boat'))
  await reader.next('onClick')
  expect(dialog.style.display).toBe('block')
  // A highlight under the tap does not answer it.
  await finger.tap(placeOf(reader, 'boat'))
  await reader.next('onFootnoteClose')
  expect(dialog.style.display).toBe('none')
})

test.each<[string, (note: ReaderFrame) => Promise<void>]>([
  [
    'with a long press',
    async (note) => {
      await finger.down(placeOf(note, 'kettle'))
      await note.next('onSelectionEnd')
      await finger.up()
    },
  ],
  [
    'in the way of the system',
    async (note) => {
      const { doc } = note.chapter()
      doc.getSelection()!.selectAllChildren(doc.body)
      await note.next('onSelectionEnd')
    },
  ],
])('a tap below a short note only ends what was selected in it %s', async (_, select) => {
  const reader = await openInFrame(book)
  await tapReference(reader)
  await expect.poll(() => shownNotes(reader)).toBeDefined()
  const note = inNote(reader)
  await textAtRest(note)
  // The system's way of selecting goes through `chapter()`, which would otherwise not be the
  // document in the dialog.
  await select({ ...note, chapter: () => note.view().renderer.getContents()[0]! })
  const { left, bottom } = reader.window.document
    .getElementById('footnote-dialog')!
    .getBoundingClientRect()
  // A point 20 pixels in from the lower left corner is inside the dialog but below its short text.
  // The same point is tapped twice: the first tap only clears the selection, the second closes the
  // note.
  await finger.tap([left + 20, bottom - 20])
  await reader.next('onSelectionCleared')
  await reader.next('onClick')
  expect(shownNotes(reader)).toBeDefined()
  await finger.tap([left + 20, bottom - 20])
  await reader.next('onFootnoteClose')
})

test.each<[string, (reader: ReaderFrame) => void]>([
  ['a turned page', (reader) => reader.send('nextPage')],
  ['a page that turns by itself', (reader) => void reader.view().renderer.next()],
  ['the app', (reader) => reader.send('closeNote')],
])('%s closes the note over it', async (_, close) => {
  const reader = await openInFrame(book)
  await tapReference(reader)
  await expect.poll(() => shownNotes(reader)).toBeDefined()
  close(reader)
  await reader.next('onFootnoteClose')
  expect(shownNotes(reader)).toBeUndefined()
})

test('a note that has loaded after the page was turned stays closed', async () => {
  const reader = await openInFrame(book, { style: { pageTurnStyle: 'noAnimation' } })
  followLink(reader.chapter())
  // Sent right after the click, without waiting for the note to load.
  reader.send('nextPage')
  await reader.next('onFootnoteClose')
  // The closing is reported before this wait. Only once the note's document is there does a closed
  // dialog prove that loading did not open it again.
  await expect.poll(() => inNote(reader).view().renderer.getContents()).toHaveLength(1)
  await textAtRest(inNote(reader))
  expect(shownNotes(reader)).toBeUndefined()
})

test('the words of a note answer taps and carry marks and highlights, also when it is opened again', async () => {
  const reader = await openInFrame(book)
  const note = inNote(reader)
  // Sent before any note is open, so the mark has to be put into the note when it loads.
  reader.send('markWords', [{ word: 'kettle' }])
  const tapWord = async () => {
    await textAtRest(note)
    await finger.tap(placeOf(note, 'kettle'))
  }
  await tapReference(reader)
  await expect.poll(() => shownNotes(reader)).toBeDefined()
  const [{ doc }] = note.view().renderer.getContents() as [SectionDocument]
  await expect.poll(() => doc.querySelector('[class^="wlm-"]')?.textContent).toBe('kettle')
  await tapWord()
  const { text, cfi, source } = await reader.next('onSelectionEnd')
  expect([text, source]).toEqual(['kettle', 'tap'])

  reader.send('setCardVisible', false)
  reader.send('addHighlight', { cfi })
  // The highlight must be in place before the tap, because a tap on a word without one reports a
  // selection instead, as above.
  await reader.caughtUp()
  await tapWord()
  expect(await reader.next('onAnnotationClick')).toMatchObject({ cfi, word: 'kettle' })

  await finger.tap(placeOf(reader, 'boat'))
  await reader.next('onFootnoteClose')
  await tapReference(reader)
  await expect.poll(() => shownNotes(reader)).toBeDefined()
  await tapWord()
  // The highlight was sent only once, so a second answer shows that the reopened note got it back.
  await expect.poll(() => reader.all('onAnnotationClick')).toHaveLength(2)
})

test('the app ends a selection in a note too', async () => {
  const reader = await openInFrame(book)
  await tapReference(reader)
  await expect.poll(() => shownNotes(reader)).toBeDefined()
  const { doc } = inNote(reader).view().renderer.getContents()[0]!
  doc.getSelection()!.selectAllChildren(doc.body)
  await reader.next('onSelectionEnd')
  reader.send('clearSelection')
  await reader.next('onSelectionCleared')
})

test('a note that is not where its link says is looked for in the book, not in the dialog', async () => {
  // The chapter exists but has no element with this id, so the link leads to the chapter and not
  // to a note.
  const body = '<p>A ferry<sup><a href="chapter-2.xhtml#gone">1</a></sup> is a boat.</p>'
  const chapters = [{ body }, { body: '<p>Notes</p>' }]
  const reader = await openInFrame(new Blob([buildEpub({ chapters })]))
  await tapReference(reader)
  await expect.poll(() => reader.view().lastLocation?.section?.current).toBe(1)
  expect(reader.window.document.getElementById('footnote-dialog')!.style.display).toBe('none')

  const cfi = reader.view().getCFI(1, findText(reader, 'Notes'))
  reader.send('showLookupHighlight', { cfi })
  // This is the overlay of the book's chapter: a highlight drawn in the dialog would not be
  // counted here.
  await expect.poll(() => reader.chapter().overlayer!.element.childElementCount).toBe(2)
})

test.each([
  ['on the second page of a spread', true],
  ['outside the reading order', false],
])('a note of a fixed-layout book stands alone: %s', async (_, linear) => {
  const chapters = [
    { body: '<p>A ferry<sup><a href="chapter-4.xhtml#note">1</a></sup></p>' },
    { body: '<p>Two</p>' },
    { body: '<p>Three</p>' },
    { body: '<p>Notes</p><p id="note">A boat.</p>', linear },
  ]
  // Giving a page size is what makes this book a fixed-layout one.
  const page = { width: 400, height: 600 }
  const reader = await openInFrame(new Blob([buildEpub({ chapters, page })]))
  followLink(reader.chapter())
  // The paragraph "Notes" stands before the target in the same chapter and must not be shown with
  // it.
  await expect.poll(() => shownNotes(reader)).toEqual(['A boat.'])
  await inNote(reader).view().prev()
  expect(shownNotes(reader)).toEqual(['A boat.'])
  expect(reader.chapter().index).toBe(0)
})

test.each([
  ['whose note is missing', '<sup><a href="chapter-2.xhtml#gone">2</a></sup>'],
  ['that only its chapter raises', '<a href="chapter-2.xhtml#end">2</a>'],
])('a link in a note %s is followed in the book', async (_, link) => {
  const chapters = [
    { body: '<p>A ferry[^1]</p>', notes: [`See ${link}`] },
    { body: '<p>A whole chapter.</p><p id="end">Its end.</p>' },
  ]
  // Raises links only inside the `aside` of the note, so the second link looks like a reference
  // through its surroundings and not through markup of its own.
  const css = 'aside a { vertical-align: super }'
  const reader = await openInFrame(new Blob([buildEpub({ chapters, css })]))
  followLink(reader.chapter())
  await expect.poll(() => shownNotes(reader)).toEqual(['See 2'])
  followLink(inNote(reader).view().renderer.getContents()[0]!)
  await expect.poll(() => reader.chapter().index).toBe(1)
  expect(shownNotes(reader)).toBeUndefined()
})

test('a note that the book hides in its chapter can be read in the dialog', async () => {
  const body = '<p>A ferry[^1]</p><div id="note-1" style="display: none">A boat.</div>'
  const reader = await openInFrame(new Blob([buildEpub({ chapters: [{ body }] })]))
  followLink(reader.chapter())
  // `innerText` leaves out text that is not displayed, so this passes only if the note has been
  // made visible.
  await expect.poll(() => shownNotes(reader)).toEqual(['A boat.'])
})

test('keys open and close the notes on the page, and Tab never leads to one on another', async () => {
  const lines = 'He trimmed the lantern. '.repeat(12)
  // Twelve long paragraphs before each reference keep the three on different pages.
  const paragraph = (mark: string) => `${`<p>${lines}</p>`.repeat(12)}<p>${lines}${mark}</p>`
  const body = ['[^1]', '[^2]', '[^3]'].map(paragraph).join('')
  const notes = ['First', 'Second', 'Third']
  const reader = await openInFrame(new Blob([buildEpub({ chapters: [{ body, notes }] })]))
  // A button in front of the frame gives Tab a known starting point outside the reader.
  const before = document.createElement('button')
  reader.frame.before(before)
  onTestFinished(() => before.remove())

  const { doc } = reader.chapter()
  await reader.view().renderer.scrollToAnchor!(doc.querySelectorAll('a')[1])
  await textAtRest(reader)
  // Compared again after all the key presses: moving the focus must not have turned the page.
  const place = reader.view().lastLocation!.cfi
  before.focus()
  await userEvent.keyboard('{Tab}')
  // Reference 1 comes earlier in the document, but its page is not on screen, so Tab has to pass
  // over it.
  expect(doc.activeElement?.textContent).toBe('2')
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => shownNotes(reader)).toEqual(['Second'])
  const note = inNote(reader).view().renderer.getContents()[0]!.doc
  expect(note.hasFocus()).toBe(true)
  // The text below is out of reach until the note has closed.
  await userEvent.keyboard('{Tab}')
  expect(document.activeElement).not.toBe(reader.frame)
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}')
  expect(note.hasFocus()).toBe(true)
  await userEvent.keyboard('{Escape}')
  expect(shownNotes(reader)).toBeUndefined()
  // Closing gives the focus back to the reference that opened the note, so the next Tab goes on
  // from there and leaves the frame without stopping at reference 3.
  expect(doc.activeElement?.textContent).toBe('2')
  await userEvent.keyboard('{Tab}')
  expect(document.activeElement).not.toBe(reader.frame)
  expect(reader.view().lastLocation!.cfi).toBe(place)

  await turnPage(reader, 'nextPage')
  await textAtRest(reader)
  before.focus()
  await userEvent.keyboard('{Tab}')
  expect(document.activeElement).toBe(reader.frame)
  // The page reached now shows no reference, so Tab enters the frame but no link takes the focus.
  expect(doc.activeElement).toBe(doc.body)
})
