/*
 * Opens one chapter full of special cases twice, with the reader's own type and with the book's,
 * and compares computed styles with a table. Each row of the table names an element of the chapter
 * by its id, so the markup and the expectations have to change together. At the end it checks that
 * the reader's font has really been loaded, which a computed style cannot tell.
 */
import { expect, test } from 'vitest'
import { buildEpub } from '../../../../../tests/fixtures/epub'
import { pngImage } from '../../../../../tests/fixtures/image'
import { openInFrame } from '../../../../../tests/fixtures/readerFrame'
import type { ReaderStyle } from '../../../protocol'

/** A chapter of everything that the reading styles treat in a way of its own. */
const BODY = `<div id="wrapper">
<h1 id="title">A chapter</h1>
<h2 id="black" style="color: #000">Printed in black</h2>
<h2 id="aside" style="margin-left: 10em">Set far to the right</h2>
<p id="text">Plain text with <i id="italics">italics</i> and a <a id="link" href="chapter-2.xhtml">link</a>.</p>
<div id="div-text">A paragraph in a <b>div</b>.</div>
<p id="glyph">A small <img id="inline" src="../images/dot.png" alt=""/> picture in a sentence.</p>
<p id="plate"><img id="picture" src="../images/dot.png" alt=""/></p>
<blockquote id="quote"><p id="quoted">Said <em id="stressed">elsewhere</em>.</p></blockquote>
<blockquote><blockquote><blockquote><blockquote id="deep">Four deep</blockquote></blockquote></blockquote></blockquote>
<p id="centred" align="center">A centred line</p>
<table><tr><td id="cell">A cell</td><td id="box" style="background: #eee; color: #444">A box</td></tr></table>
<p>Text with <span id="ink" style="color: black">black ink</span> in it.</p>
<ul><li><p id="item">A point</p></li></ul>
<pre id="listing">let <span id="keyword">here</span></pre>
<aside id="note" epub:type="footnote">A note</aside>
</div>`

/**
 * The book's rules oppose the reader's on purpose: black letters and right-aligned paragraphs show
 * which side has won. The second chapter gives the link in the first one a target.
 */
const book = new Blob([
  buildEpub({
    css: 'body { color: #000 } p { text-align: right } h1 { letter-spacing: 3px }',
    chapters: [
      { title: 'One', body: BODY },
      { title: 'Two', body: '<p>Two</p>' },
    ],
    files: { 'images/dot.png': pngImage(12, 12) },
  }),
])

/** Element, property and value; sizes follow from a font of 20 px. */
type ExpectedStyle = [id: string, property: keyof CSSStyleDeclaration, value: string]

/**
 * Holds in both runs, whether or not the book's own styles are used. The text colour is the
 * reader's #d4d4d4, 212 in each channel, although the book sets black on its body.
 */
const ALWAYS: ExpectedStyle[] = [
  ['text', 'color', 'rgb(212, 212, 212)'],
  ['quoted', 'textIndent', '0px'],
  ['centred', 'textIndent', '0px'],
  ['item', 'textIndent', '0px'],
  ['picture', 'filter', 'brightness(0.8)'],
  ['keyword', 'fontFamily', 'Consolas, Monaco, "Courier New", monospace'],
  ['note', 'display', 'none'],
]

// Both rows begin with the shared list and add what is to be seen under their own setting. The
// heading printed in black, for example, takes the reader's colour in the first and stays black in
// the second, and the box goes from a translucent grey back to the book's #eee, which is 238 in
// each channel.
test.each<[string, Partial<ReaderStyle>, ExpectedStyle[]]>([
  [
    "the reader's own type",
    {},
    [
      ...ALWAYS,
      ['black', 'color', 'rgb(212, 212, 212)'],
      ['ink', 'color', 'rgb(212, 212, 212)'],
      ['quoted', 'color', 'rgb(212, 212, 212)'],
      ['cell', 'color', 'rgb(212, 212, 212)'],
      ['box', 'color', 'rgb(212, 212, 212)'],
      ['box', 'backgroundColor', 'rgba(128, 128, 128, 0.15)'],
      ['title', 'fontSize', '40px'],
      ['aside', 'width', '240px'],
      ['quote', 'marginLeft', '30px'],
      ['deep', 'marginRight', '0px'],
      ['text', 'fontSize', '20px'],
      ['text', 'fontFamily', 'Lora'],
      ['italics', 'fontFamily', 'Lora'],
      ['text', 'lineHeight', '36px'],
      ['text', 'textIndent', '40px'],
      ['text', 'marginTop', '10px'],
      ['div-text', 'textIndent', '40px'],
      ['wrapper', 'fontSize', '20px'],
      ['glyph', 'fontSize', '20px'],
      ['glyph', 'textIndent', '40px'],
      ['plate', 'textIndent', '0px'],
      ['plate', 'textAlign', 'center'],
      ['stressed', 'fontFamily', '"EB Garamond", Georgia, "Times New Roman", serif'],
    ],
  ],
  [
    "the book's own type",
    { useBookStyles: true },
    [
      ...ALWAYS,
      ['black', 'color', 'rgb(0, 0, 0)'],
      ['box', 'backgroundColor', 'rgb(238, 238, 238)'],
      ['text', 'textAlign', 'right'],
      ['quote', 'marginLeft', '24px'],
      ['text', 'fontFamily', 'Lora'],
      ['stressed', 'fontFamily', 'Lora'],
    ],
  ],
])('%s', async (_, style, expected) => {
  // The size is a factor: 1.25 times the usual 16px gives 20px. From that follow the indent of
  // 40px, two letters wide, and the line height of 36px, 1.8 times the size. The row's own style
  // is spread last, so it can override anything above it.
  const reader = await openInFrame(book, {
    style: {
      fontSize: 1.25,
      fontName: 'Lora',
      fontPath: '/fonts/Lora-Regular.woff2',
      fontPathItalic: '/fonts/Lora-Italic.woff2',
      fontColor: '#d4d4d4',
      backgroundColor: '#1a1a1a',
      ...style,
    },
  })
  const { doc } = reader.chapter()
  // Keeps id and property beside the value found, in the order of the expectations, so that a
  // failed comparison names the element. The styles are asked of the chapter's own window, as the
  // chapter is a document in a frame.
  const shown = expected.map(([id, property]) => [
    id,
    property,
    doc.defaultView!.getComputedStyle(doc.getElementById(id)!)[property],
  ])
  expect(shown).toEqual(expected)
  // The computed family merely repeats the name in the style sheet, even if the file never
  // arrives; the status of the font face shows that it did.
  expect(
    [...doc.fonts].some((font) => font.family.includes('Lora') && font.status === 'loaded'),
  ).toBe(true)
})
