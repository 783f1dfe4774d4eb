/*
 * Opens generated books in a real browser and checks what a reader would see: metadata, contents,
 * cover, rendered chapters, and the places that links and positions lead to. A test describes a
 * book as a source, often changes single archive entries through edited or an object of
 * replacements, and opens the result with openEpub. Rendered checks go through show, which loads a
 * section into a frame. The rest call the book directly. Many cases hold damaged or careless
 * input, where the book must still open or fail with a clear message.
 */
import lora from '@fontsource/lora/files/lora-latin-400-normal.woff2?url'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { type EpubSource, epubEntries } from '../../../../tests/fixtures/epub'
import { pngImage } from '../../../../tests/fixtures/image'
import { fromRange, joinIndir } from '../../epubcfi'
import type { EPUB } from '../book'
import { edited, openEpub, PACKAGE, titled } from './openEpub'

// Several tests silence console.warn or replace a method of a media or book object; without this
// the spies would outlive their test.
afterEach(() => vi.restoreAllMocks())

/** Shows a section the way the reader does, with its pictures and fonts. */
async function show(book: EPUB, index: number): Promise<Document> {
  const frame = document.createElement('iframe')
  frame.src = (await book.sections[index]!.load!()) as string
  // The listener is attached before the frame enters the document, since loading starts on
  // insertion and the event could otherwise be missed.
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }))
  document.body.append(frame)
  onTestFinished(() => frame.remove())
  await loaded
  // The load event does not wait for every font, so styles and font states are settled only after
  // this.
  await frame.contentDocument!.fonts.ready
  return frame.contentDocument!
}

test.each([2, 3] as const)('opens a book of version %i with everything in it', async (version) => {
  const font = new Uint8Array(await (await fetch(lora)).arrayBuffer())
  const book = await openEpub({
    version,
    title: 'Tom & Jerry',
    author: 'A. Writer',
    identifier: 'urn:uuid:3D9C1B52-6F0E-4C7A-9B1D-2A8E5F704C11',
    chapters: [
      {
        title: 'One',
        body: '<p id="a">Text[^1]</p><img src="../images/a%20b.png" srcset="../images/a%20b.png 1x"/>',
        notes: ['Note'],
      },
    ],
    css: `@font-face { font-family: First; src: url( 'fonts/idpf.woff2' ) }
      @font-face { font-family: Second; src: url(fonts/vendor.woff2) }
      p { font-family: First; font-size: large; color: rgb(1, 2, 3) } sup { font-family: Second }`,
    files: {
      'images/a b.png': pngImage(30, 20),
      'images/cover.png': pngImage(3, 4),
      'fonts/idpf.woff2': font,
      'fonts/vendor.woff2': font,
    },
    scrambled: { 'fonts/idpf.woff2': 'idpf', 'fonts/vendor.woff2': 'vendor' },
    cover: 'images/cover.png',
    contents: [{ title: 'One & only', href: 'text/chapter-1.xhtml#a' }],
  })
  expect(book.metadata).toMatchObject({
    title: 'Tom & Jerry',
    author: [{ name: 'A. Writer' }],
    language: ['en'],
  })
  // The contents give text/chapter-1.xhtml#a relative to their own file; the book reports the full
  // path inside the archive.
  expect(book.toc).toMatchObject([{ label: 'One & only', href: 'OEBPS/text/chapter-1.xhtml#a' }])
  const cover = await createImageBitmap((await book.getCover())!)
  expect([cover.width, cover.height]).toEqual([3, 4])

  const doc = await show(book, 0)
  // A width of 30 shows that a%20b.png was matched to the entry named with a real space and that
  // the picture decoded.
  expect(doc.querySelector('img')?.naturalWidth).toBe(30)
  expect(getComputedStyle(doc.querySelector('p')!)).toMatchObject({
    color: 'rgb(1, 2, 3)',
    fontSize: '18px',
  })
  // Both fonts are stored scrambled, each by another scheme. A font whose bytes were not restored
  // would fail to decode and end with the status error.
  expect([...doc.fonts].map((face) => `${face.family} ${face.status}`)).toEqual([
    'First loaded',
    'Second loaded',
  ])
})

test('links and positions lead to their place, past a chapter that the manifest lacks', async () => {
  const source = titled('One', 'Two', 'Three')
  source.chapters[2]!.body = '<a name="x.1"></a><p id="y">abc</p>'
  vi.spyOn(console, 'warn').mockReturnValue()
  // The manifest item of the first chapter loses its id, so the reading order names an item that
  // does not exist. Two and Three become sections 0 and 1.
  const book = await openEpub(source, edited(source, PACKAGE, 'item id="chapter-1"', 'item id="?"'))
  const path = 'OEBPS/text/chapter-3.xhtml'
  const doc = await book.sections[1]!.createDocument!()
  // Follows a link in both steps, first to a section and then through its anchor function to a
  // node of the document. An unknown file gives undefined for both.
  const place = (href: string) => {
    const target = book.resolveHref(href)
    return [target?.index, (target?.anchor as (doc: Document) => unknown)?.(doc)]
  }
  // Without a fragment the anchor yields 0, the start of the chapter, and not an element.
  expect(place(path)).toEqual([1, 0])
  // This target has a name and no id, and its dot would be read as a class if the fragment went
  // unescaped into a selector.
  expect(place(`${path}#x.1`)).toEqual([1, doc.querySelector('a')])
  expect(place(`${path}#y`)).toEqual([1, doc.querySelector('p')])
  expect(place('OEBPS/text/none.xhtml')).toEqual([undefined, undefined])

  // Offsets 1 to 3 of the text abc cover bc, which must come back after the trip through a
  // position.
  const range = doc.createRange()
  range.setStart(doc.querySelector('p')!.firstChild!, 1)
  range.setEnd(doc.querySelector('p')!.firstChild!, 3)
  const { cfi = '' } = book.sections[1]!
  // Child elements have even steps in a CFI, so the third entry of the reading order is 6. The
  // entry without a manifest item still counts, which is why the step does not follow from the
  // section index 1.
  expect(cfi).toBe('epubcfi(/6/6)')
  // A position may name the chapter's manifest item instead of its place in the reading order.
  for (const section of [cfi, 'epubcfi(/6/6[chapter-3])']) {
    const target = book.resolveCFI(joinIndir(section, fromRange(range)))
    expect(target.index).toBe(1)
    expect(String((target.anchor as (doc: Document) => unknown)(doc))).toBe('bc')
  }
})

test.each(['<br/>', '<br>'])(
  'a copy of a chapter with escaped line ends and %s has the text that is shown',
  async (lineBreak) => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    // An XML parser turns a literal carriage return and line feed into one line feed but keeps an
    // escaped carriage return. Here an escaped one stands before a line feed, before a literal
    // pair and alone, and each must end as a single line feed. The unclosed br makes the chapter
    // invalid XML and so tests the lenient reading too.
    const body = `<p>one&#13;\ntwo&#xD;\r\nthree&#13;four${lineBreak}</p>`
    const book = await openEpub({ chapters: [{ body }] })
    // The unrendered copy and the shown page must hold equal text, or character offsets taken in
    // one would miss in the other.
    for (const doc of [await book.sections[0]!.createDocument!(), await show(book, 0)]) {
      expect(doc.querySelector('p')!.textContent).toBe('one\ntwo\nthree\nfour')
    }
  },
)

test('shows what is left of a damaged book', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const torn = pngImage(2, 2)
  const source: EpubSource = {
    chapters: [
      {
        title: 'Pictures',
        body: '<img src="../images/torn.png"/><img src="../images/gone.png"/><p>Text</p>',
      },
      { title: 'Broken', body: '<p>Fish & chips<br></p>' },
      { title: 'Gone', body: '' },
    ],
    css: 'p { color: rgb(1, 2, 3); background: url(images/unlisted.png) }',
    files: { 'images/torn.png': torn, 'images/gone.png': torn },
  }
  // Null takes an entry out of the archive while the manifest goes on listing it; unlisted.png is
  // the reverse, present but not in the manifest.
  const book = await openEpub(source, {
    'META-INF/encryption.xml': '<encryption',
    'META-INF/com.apple.ibooks.display-options.xml': '<?',
    'OEBPS/images/gone.png': null,
    'OEBPS/images/unlisted.png': torn,
    'OEBPS/text/chapter-3.xhtml': null,
  })
  // Bound before the spy is installed, so that the replacement below reaches the real method and
  // does not call itself.
  const loadBlob = book.loadBlob.bind(book)
  vi.spyOn(book, 'loadBlob').mockImplementation((name, type) => {
    if (name.endsWith('torn.png')) throw new Error('torn')
    return loadBlob(name, type)
  })
  const pictures = await show(book, 0)
  // A picture that cannot be loaded keeps the reference as the chapter wrote it, and the rest of
  // the page is still shown.
  expect(pictures.querySelector('img')?.getAttribute('src')).toBe('../images/torn.png')
  const style = getComputedStyle(pictures.querySelector('p')!)
  expect(style.color).toBe('rgb(1, 2, 3)')
  // The style sheet got a blob URL for a file that the manifest does not list.
  expect(style.backgroundImage).toMatch('blob:')

  // The bare ampersand and the unclosed br break XML parsing, so both ways of reading the chapter
  // have to fall back to a lenient one.
  expect((await book.sections[1]!.createDocument!()).body.textContent).toContain('Fish & chips')
  expect((await show(book, 1)).body.textContent).toContain('Fish & chips')
  // A chapter whose file is gone stays in the reading order as an empty page, so later sections
  // would keep their index.
  expect((await show(book, 2)).body.childNodes.length).toBe(0)
})

test('opens a book whose lists hold bare ampersands and the character names of HTML', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const source: EpubSource = { ...titled('One'), version: 2, title: 'TITLE' }
  // XML itself does not know eacute, and neither Q&A nor R&D; holds a valid entity. Known names
  // are turned into characters, the others stay as text, and the CDATA section is left as it is.
  const careless = 'Caf&eacute; &amp; Q&A &#38; R&D; <![CDATA[B&B]]>'
  // An XML declaration may stand only at the very start, so a package that begins with one is no
  // longer well formed after this line break.
  const book = await openEpub(source, {
    [PACKAGE]: `\n${edited(source, PACKAGE, 'TITLE', careless)[PACKAGE]}`,
    ...edited(source, 'OEBPS/toc.ncx', '<text>One', `<text>${careless}`),
  })
  const read = 'Café & Q&A & R&D; B&B'
  expect(book.metadata.title).toBe(read)
  expect(book.toc).toMatchObject([{ label: read, href: book.sections[0]!.id }])
})

/** Whether something in a book has run; the tests themselves stand in a frame. */
const hasRun = () => 'ranInBook' in window.top!
/**
 * The mark is set on the top window and not cleared in these tests, so a script that runs in one
 * of them also shows in later checks.
 */
const RUN = 'top.ranInBook = 1'

test.each(['text/xml', 'TEXT/HTML; charset=utf-8', 'text/x-oeb1-document', ''])(
  'a chapter of the type "%s" is a page like any other',
  async (type) => {
    const source: EpubSource = {
      chapters: [{ body: `<p>Text</p><img src="../a.png"/><script>${RUN}</script>` }],
      files: { 'a.png': pngImage(2, 2) },
    }
    // The group keeps everything up to the media type, so the replacement changes the declared
    // type and nothing else.
    const declared = /(chapter-1.xhtml" media-type=)"[^"]*"/
    const book = await openEpub(source, edited(source, PACKAGE, declared, `$1"${type}"`))
    const doc = await show(book, 0)
    expect(doc.querySelector('p')?.textContent).toBe('Text')
    expect(doc.querySelector('img')?.naturalWidth).toBe(2)
    // The paragraph must be found in the copy too, not only on the rendered page.
    expect((await book.sections[0]!.createDocument!()).querySelector('p')).not.toBeNull()
    expect(hasRun()).toBe(false)
  },
)

test.each([
  ['text/css', 'text/x-oeb1-css'],
  ['image/svg+xml', 'image/svg'],
])('what should be %s is shown although the book calls it %s', async (type, name) => {
  const source: EpubSource = {
    chapters: [{ body: '<p>Text</p><img src="../a.svg"/>' }],
    css: 'p { color: rgb(1, 2, 3) }',
    files: { 'a.svg': '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="7"/>' },
  }
  // Browsers refuse a style sheet or an SVG picture served under the wrong type, so the colour and
  // the width of 7 show that the type was put right.
  const doc = await show(await openEpub(source, edited(source, PACKAGE, type, name)), 0)
  expect(getComputedStyle(doc.querySelector('p')!).color).toBe('rgb(1, 2, 3)')
  expect(doc.querySelector('img')?.naturalWidth).toBe(7)
})

test('nothing runs that a chapter shows in frames: itself, files of any type, unlisted ones', async () => {
  const page = `<html xmlns="http://www.w3.org/1999/xhtml"><script>${RUN}</script></html>`
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" onload="${RUN}"/>`
  // Four kinds of frame: an XML page with a script, a drawing from the manifest, one missing from
  // it, and the chapter that holds the frames.
  const frames = ['page.xml', 'listed.svg', 'unlisted.svg', 'text/chapter-1.xhtml']
  const source: EpubSource = {
    chapters: [
      {
        body: `${frames.map((name) => `<iframe src="../${name}"></iframe>`).join('')}
          <script>${RUN}</script>`,
      },
    ],
    files: { 'page.xml': page, 'listed.svg': drawing },
  }
  const listed = edited(source, PACKAGE, 'application/octet-stream', 'application/xml')
  const book = await openEpub(source, { ...listed, 'OEBPS/unlisted.svg': drawing })
  const doc = await show(book, 0)
  const urls = [...doc.querySelectorAll('iframe')].map(({ src }) => src)
  // Each frame must have received a blob URL; otherwise the next check could pass because nothing
  // was loaded at all.
  expect(urls).toEqual(frames.map(() => expect.stringMatching('^blob:')))
  expect(hasRun()).toBe(false)
})

test('finds files whose names hold what URLs must escape', async () => {
  const source = titled('One', 'Two')
  // The package and the navigation document get the escaped names, the archive the plain ones:
  // Q%26A%20%231 stands for Q&A #1 and 50%25 for 50%. Unescaping a name twice would go wrong, as
  // 50% is no valid escape.
  const rename = (text: string) =>
    text.replaceAll('chapter-1', 'Q%26A%20%231').replaceAll('chapter-2', '50%25')
  const entries = epubEntries(source)
  const names = [PACKAGE, 'OEBPS/nav.xhtml']
  const book = await openEpub(source, {
    ...Object.fromEntries(names.map((name) => [name, rename(entries[name] as string)])),
    'OEBPS/text/Q&A #1.xhtml': entries['OEBPS/text/chapter-1.xhtml']!,
    'OEBPS/text/50%.xhtml': entries['OEBPS/text/chapter-2.xhtml']!,
  })
  for (const [index, { label, href }] of book.toc!.entries()) {
    expect(book.resolveHref(href!)?.index).toBe(index)
    // A size above zero shows that the archive entry was found under its unescaped name.
    expect(book.sections[index]!.size).toBeGreaterThan(0)
    expect((await show(book, index)).body.textContent).toBe(label)
  }
})

const EMPTY = titled('One')
/**
 * The algorithm x is no known scheme, and it covers a chapter, so the book cannot be read and must
 * be refused.
 */
const unknownScheme = `<encryption xmlns="urn:oasis:names:tc:opendocument:xmlns:container"><EncryptedData
  xmlns="http://www.w3.org/2001/04/xmlenc#"><EncryptionMethod Algorithm="x"/><CipherData><CipherReference
  URI="OEBPS/text/chapter-1.xhtml"/></CipherData></EncryptedData></encryption>`

test.each([
  ['Failed to load container file', { 'META-INF/container.xml': null }],
  [
    'No package document defined in container',
    edited(EMPTY, 'META-INF/container.xml', / xmlns="[^"]*"/, ''),
  ],
  ['Failed to load package document', { [PACKAGE]: null }],
  [`XML parsing error: ${PACKAGE}\n`, { [PACKAGE]: '<package>' }],
  ['The package document has no manifest', edited(EMPTY, PACKAGE, /<manifest.*manifest>/s, '')],
  ['This book is copy-protected', { 'META-INF/encryption.xml': unknownScheme }],
])('refuses to open: %s', async (message, changes) => {
  // Every case changes one archive entry of the same small book, so the message can be put down to
  // that change.
  vi.spyOn(console, 'warn').mockReturnValue()
  await expect(openEpub(EMPTY, changes)).rejects.toThrow(message)
})

test('reads how fixed pages are shown from the files that some shops add', async () => {
  const source: EpubSource = { ...titled('Cover', 'One', 'Two'), direction: 'rtl' }
  source.chapters[0]!.linear = false
  source.chapters[2]!.spread = 'center'
  const book = await openEpub(source, {
    'META-INF/com.apple.ibooks.display-options.xml': `<display_options><platform name="*">
      <option name="fixed-layout">true</option><option name="open-to-spread">false</option>
      </platform></display_options>`,
  })
  expect(book.rendition.layout).toBe('pre-paginated')
  // The cover lies outside the linear order and gets no side. One is then the first page, which
  // stands on the left in a book read from right to left, and Two keeps the side it states.
  expect(book.sections.map(({ pageSpread }) => pageSpread)).toEqual([undefined, 'left', 'center'])
})

test.each<[string, Partial<EpubSource>, string | undefined]>([
  ['the only picture', { files: { 'p.gif': 'picture' } }, 'picture'],
  ['the picture named as one', { files: { 'a.gif': 'a', 'x/cover.gif': 'cover' } }, 'cover'],
  [
    'the first picture of a cover page',
    {
      files: { 'a.gif': 'a', 'b.gif': 'b' },
      chapters: [{ body: '<img src="../b.gif"/>' }],
      guide: '<reference type="cover" href="text/chapter-1.xhtml"/>',
    },
    'b',
  ],
  ['a picture beside the book', {}, 'loose'],
])('takes for the cover %s', async (_, source, expected) => {
  // The loose iTunesArtwork is in every book here, so the first three cases also show that
  // pictures from the manifest go before it. The files hold words in place of image data, which
  // lets the test compare text.
  const book = await openEpub({ ...EMPTY, ...source }, { iTunesArtwork: 'loose' })
  expect(await (await book.getCover())?.text()).toBe(expected)
})
