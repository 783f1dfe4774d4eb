/*
 * Checks the lifetime and content of the blob URLs that loading a section creates. The tests
 * follow URLs from page to picture or style sheet by fetching the text of one and searching it for
 * the next. Listeners on transformTarget watch or change what is served.
 */
import { expect, test } from 'vitest'
import { pngImage } from '../../../../tests/fixtures/image'
import type { DataDetail, LoadDetail } from '../loader'
import { edited, openEpub, titled } from './openEpub'

const read = async (url: string | undefined) => (await fetch(url!)).text()
/**
 * Fetching a revoked blob URL fails, which is how a released file is told from a live one.
 */
const isLive = (url: string | undefined) =>
  read(url).then(
    () => true,
    () => false,
  )
const urlIn = (text: string) => /blob:[^"]+/.exec(text)?.[0]

test('a file goes with the last chapter that shows it', async () => {
  const picture = '<img src="../a.png"/><img src="../a.png"/>'
  const book = await openEpub({
    chapters: [{ body: picture }, { body: picture }],
    files: { 'a.png': pngImage(1, 1) },
  })
  const [first, second] = book.sections
  // Two loads at once share one URL but count as two uses, so it takes two unloads to release the
  // page.
  const [url, again] = await Promise.all([first!.load!(), first!.load!()])
  const image = urlIn(await read(url))
  expect(again).toBe(url)
  expect(urlIn(await read(await second!.load!()))).toBe(image)
  first!.unload!()
  expect(await isLive(url)).toBe(true)
  first!.unload!()
  // The page is gone, yet its picture lives on because the second chapter still shows it.
  expect([await isLive(url), await isLive(image)]).toEqual([false, true])
  second!.unload!()
  expect(await isLive(image)).toBe(false)
})

test('files that show each other end in the plain file', async () => {
  const css = '@import "style.css"; p { margin: 16px }'
  const book = await openEpub({
    chapters: [
      { body: '<iframe src="chapter-2.xhtml"></iframe>' },
      { body: '<iframe src="chapter-1.xhtml"></iframe>' },
    ],
    css,
  })
  const pages = await Promise.all(book.sections.map((section) => section.load!()))
  // The sheet imports itself. The outer copy is rewritten, and its import leads to the untouched
  // file, which ends the circle.
  const sheet = await read(urlIn(await read(pages[0])))
  expect(sheet).toContain('margin: 1rem')
  expect(await read(urlIn(sheet))).toBe(css)
})

test('never serves a script, and lets the host change what is shown', async () => {
  const book = await openEpub({
    chapters: [{ body: '<object data="../a.js"></object><object data="../b.txt"></object>' }],
    files: { 'a.js': 'alert(1)', 'b.txt': 'text' },
  })
  book.transformTarget.addEventListener('load', (event) => {
    const detail = (event as CustomEvent<LoadDetail>).detail
    // Allowing the script has no effect: its reference becomes null below.
    if (detail.name.endsWith('a.js')) detail.allow = true
    if (detail.name.endsWith('b.txt')) detail.data = 'other text'
  })
  book.transformTarget.addEventListener('data', (event) => {
    const detail = (event as CustomEvent<DataDetail>).detail
    if (detail.name.endsWith('b.txt')) {
      // The load event comes first and sets other text; this one then appends the mark. Resolving
      // first works for plain data and for a promise.
      detail.data = Promise.resolve(detail.data).then((text) => `${text}!`)
    }
  })
  const page = await read((await book.sections[0]!.load!()) as string)
  expect(page).toContain('<object data="null">')
  expect(await read(urlIn(page))).toBe('other text!')
})

test('a chapter brings its style sheet along, but not the chapters it names as neighbours', async () => {
  const source = { ...titled('One', 'Two', 'Three'), css: 'p { color: red }' }
  const neighbour = '<link rel="next" href="chapter-2.xhtml"/><link rel="StyleSheet" '
  const name = 'OEBPS/text/chapter-1.xhtml'
  const book = await openEpub(source, edited(source, name, '<link rel="stylesheet" ', neighbour))
  const loaded: string[] = []
  book.transformTarget.addEventListener('load', (event) => {
    loaded.push((event as CustomEvent<LoadDetail>).detail.name)
  })
  await book.sections[0]!.load!()
  // The link to the next chapter is not followed, while the style sheet is, despite the mixed case
  // of its rel.
  expect(loaded).toEqual([name, 'OEBPS/style.css'])
})
