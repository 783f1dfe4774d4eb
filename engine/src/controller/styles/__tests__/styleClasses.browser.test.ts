/*
 * Tests the styles that depend on what a page or paragraph is: a cover, a centred line, a drop
 * capital, vertical or Chinese text, a black drawing. Small EPUB and MOBI books are built in
 * memory, opened in a frame and judged by computed styles or by the text shown. Where a style is
 * changed by message the result is polled for; elsewhere it is read as soon as the awaited call
 * returns.
 */
import { expect, test } from 'vitest'
import { buildEpub, type EpubSource } from '../../../../../tests/fixtures/epub'
import { pngImage } from '../../../../../tests/fixtures/image'
import { buildMobi } from '../../../../../tests/fixtures/mobi'
import { openInFrame, type ReaderFrame } from '../../../../../tests/fixtures/readerFrame'
import type { readingFeatures } from '../../chapters'

const PICTURE = '<p><svg xmlns="http://www.w3.org/2000/svg" width="90" height="90"></svg></p>'
/**
 * Comes to 52 characters without its spaces and 63 with them.
 */
const LONG_TEXT = '<p>This page says more than a cover does, white space not counted.</p>'

/**
 * The source is spread last, so a test can replace the version or the chapters too. The second
 * chapter holds the same picture as most covers here, for comparison.
 */
const epub = (first: string, source: Partial<EpubSource> = {}) => {
  const chapters = [{ body: first }, { title: 'One', body: PICTURE }]
  return new Blob([buildEpub({ version: 2, chapters, ...source })])
}
const mobi = (first: string) => new Blob([buildMobi({ chapters: [first, PICTURE] })])
const GUIDE = '<reference type="cover" title="Cover" href="text/chapter-1.xhtml"/>'

/**
 * Declares a cover picture without saying which page shows it; that takes the guide entry above.
 */
const COVER_FILE = { cover: 'cover.png', files: { 'cover.png': pngImage(2, 2) } }

const isDimmed = (reader: ReaderFrame) =>
  getComputedStyle(reader.chapter().doc.querySelector('svg')!).filter !== 'none'

// In an EPUB the guide decides: a named page stays bright in spite of its text, and an unnamed one
// is dimmed though it holds nothing but a picture. In a MOBI without such an entry the amount of
// text on the first page decides.
test.each([
  ['the page that an EPUB names', epub(PICTURE + LONG_TEXT, { guide: GUIDE }), false],
  ['the page around a cover picture', epub(PICTURE, { guide: GUIDE, ...COVER_FILE }), false],
  ['no page when only the picture is known', epub(PICTURE, COVER_FILE), true],
  ['a first page with little but a picture', mobi(PICTURE), false],
  ['a first page with text', mobi(PICTURE + LONG_TEXT), true],
])('on dark pages only covers stay bright: %s', async (_, book, dimmed) => {
  const reader = await openInFrame(book, { style: { backgroundColor: '#1a1a1a' } })
  expect(isDimmed(reader)).toBe(dimmed)
  // The picture in the next chapter has to be dimmed in every case, or a bright first page might
  // just mean that dimming does not work.
  await reader.view().goTo(1)
  expect(isDimmed(reader)).toBe(true)
})

test('centred lines are not indented, and vertical text has quotation marks of its own', async () => {
  const body = '<p>“Don’t,” she said.</p><p style="text-align:center">‘Stop’</p>'
  const book = new Blob([buildEpub({ vertical: true, chapters: [{ title: 'One', body }] })])
  const style = { writingMode: 'auto', useBookStyles: false }
  const [first, centred] = (await openInFrame(book, { style })).chapter().doc.querySelectorAll('p')
  expect([first, centred].map((p) => getComputedStyle(p!).textIndent)).toEqual(['36px', '0px'])
  // The ’ in “Don’t” is the same character as the one that closes ‘Stop’, but as an apostrophe it
  // has to stay.
  expect([first, centred].map((p) => p!.textContent)).toEqual(['『Don’t,』 she said.', '「Stop」'])
})

test('a paragraph with a drop capital begins at the edge of the text', async () => {
  const body = '<p><span>“A</span>lice</p><p class="big">Alice</p><p>The <span>A</span></p>'
  // Makes drop capitals in two ways, with a floated element and with ::first-letter. The third
  // paragraph floats a letter too, but after other text, so it keeps its indent.
  const css = 'span, .big::first-letter { float: left; font-size: 50px }'
  const { doc } = (await openInFrame(epub(body, { css }))).chapter()
  const indents = Array.from(doc.querySelectorAll('p'), (p) => getComputedStyle(p).textIndent)
  expect(indents).toEqual(['0px', '0px', '36px'])
})

test('Chinese text changes its script where the page is asked to', async () => {
  const book = epub('<p>龙和马</p>')
  const reader = await openInFrame(book, { readingRules: { convertChineseMode: 's2t' } })
  const text = () => reader.chapter().doc.querySelector('p')!.textContent
  expect(text()).toBe('龍和馬')
  const page = reader.window as typeof reader.window & { readingFeatures: typeof readingFeatures }
  // The call is awaited, so the text can be read at once. Going back to none has to restore the
  // letters of the book.
  await page.readingFeatures({ convertChineseMode: 'none' })
  expect(text()).toBe('龙和马')
})

test('a paragraph keeps the centring that it inherits, unless the book aligns it otherwise', async () => {
  const body = '<hgroup><h2>I</h2><p>The Title</p></hgroup><section><p>Text</p></section>'
  // :where() adds no specificity, so the last rule weighs as little as a plain p. It still applies
  // to the paragraph itself and thus beats the centring inherited from the section.
  const css = 'hgroup, section { text-align: center } :where(section) p { text-align: left }'
  const { doc } = (
    await openInFrame(epub(body, { css }), { style: { textAlign: 'right' } })
  ).chapter()
  const styles = Array.from(doc.querySelectorAll('p'), (p) => getComputedStyle(p))
  // The first paragraph stays centred against the reader's choice of right. The second has left
  // from the book, so it is not centred, and there the reader's choice prevails.
  expect(styles.map(({ textAlign, textIndent }) => `${textAlign} ${textIndent}`)).toEqual([
    'center 0px',
    'right 36px',
  ])
})

test('a page that turns dark gives a ground to black drawings, and to no other picture', async () => {
  const drawing = (fill: string) =>
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><path d="M0 0h9v3z" fill="${fill}"/></svg>`
  // An almost black bitmap and a white drawing are the counterexamples: neither darkness alone nor
  // being an SVG may earn a picture a ground.
  const files = {
    'night.png': pngImage(9, 9, [10, 10, 30]),
    'chalk.svg': drawing('white'),
    'ink.svg': drawing('black'),
  }
  const pictures = Object.keys(files).map((name) => `<img src="../${name}"/>`)
  // The book opens without a dark background, so the ground has to come from the later change. The
  // inline drawing stands last, after the three files in the order of their keys, which is the
  // order of the four answers below.
  const reader = await openInFrame(epub(pictures.join('') + drawing('black'), { files }))
  const hasGround = () =>
    Array.from(
      reader.chapter().doc.querySelectorAll('img, svg'),
      (picture) => getComputedStyle(picture).backgroundColor === 'rgb(255, 255, 255)',
    )
  reader.send('changeStyle', { backgroundColor: '#1a1a1a' })
  await expect.poll(hasGround).toEqual([false, false, true, true])
})
