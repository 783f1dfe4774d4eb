/*
 * Builds books from JSON payloads with makeTxtBook and examines the sections, contents, links and
 * CFIs that come out. Sections are looked at either as parsed documents or loaded into a frame
 * through their URL, and both must have the same structure, since CFIs depend on it. Article
 * payloads add marked target words and a closing test to the pages, which must stay out of the
 * spoken text.
 */
import { afterEach, expect, test } from 'vitest'
import type { EngineBook } from '../shared/book'
import { spokenTextsOf } from '../tts/spokenTexts'
import { makeTxtBook } from '../txt'

const frames: HTMLIFrameElement[] = []
afterEach(() => {
  // splice(0) empties the list while handing over its frames, so the next test starts with none.
  for (const frame of frames.splice(0)) frame.remove()
})

const open = (payload: unknown) => makeTxtBook(new Blob([JSON.stringify(payload)]))

/** The section as a reader sees it: loaded into a frame of its own. */
async function show(book: EngineBook, index: number): Promise<Document> {
  const frame = document.body.appendChild(document.createElement('iframe'))
  frames.push(frame)
  // The listener has to be in place before src is set, or the load could pass unheard.
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }))
  frame.src = await book.sections[index]!.load!()
  await loaded
  return frame.contentDocument!
}

test('a plain text book', async () => {
  const book = await open({
    title: 'Two trees',
    chapters: [
      { title: 'Oak & <elm>', paragraphs: ['a < b & c', ''] },
      { paragraphs: ['树木'] },
      {},
    ],
  })
  expect(book.toc?.map(({ label, href }) => [label, href])).toEqual([
    ['Oak & <elm>', 'txt-0'],
    ['#2', 'txt-1'],
    ['#3', 'txt-2'],
  ])
  // Sizes follow the bytes of the paragraphs, not the characters: two Chinese characters of three
  // bytes each give 6. A chapter without text still counts 1.
  expect(book.sections.map(({ size }) => size)).toEqual([11, 6, 1])

  const doc = await show(book, 0)
  // Title and text are escaped, and the empty paragraph stays as an element, so the paragraphs
  // behind it keep their CFI numbers.
  expect(doc.body.innerHTML).toBe('<h1>Oak &amp; &lt;elm&gt;</h1><p>a &lt; b &amp; c</p><p></p>')
  expect(doc.title).toBe('Oak & <elm>')
  expect(doc.querySelector('style')).toBeNull()
  expect((await book.sections[0]!.createDocument!()).documentElement.outerHTML).toBe(
    doc.documentElement.outerHTML,
  )

  // Element steps in a CFI are even numbers: /6/2 is the first section, /4 its body, the next /4
  // the second element, here the paragraph after the heading, and :4 a place in its text. /6/40
  // below would be the twentieth section, so it resolves to nothing.
  const first = book.resolveCFI!('epubcfi(/6/2!/4/4/1:4)')!
  const range = (first.anchor as (doc: Document) => Range)(doc)
  expect([first.index, range.startContainer.nodeValue, range.startOffset]).toEqual([
    0,
    'a < b & c',
    4,
  ])
  expect(book.resolveCFI!('epubcfi(/6/40!/4)')).toBeUndefined()
  expect(await book.resolveHref('txt-2')).toMatchObject({ index: 2 })
  expect(await book.resolveHref('txt-2#x')).toBeNull()
})

test('a title made from the first line stands in the contents only', async () => {
  const chapter = {
    title: '“Seven!” said…',
    titleIsExcerpt: true,
    paragraphs: ['“Seven!” said he.'],
  }
  const book = await open({ chapters: [chapter] })
  expect(book.toc?.[0]?.label).toBe(chapter.title)
  const doc = await show(book, 0)
  // The heading has no box on the page but remains in the document, so the paragraph is still the
  // second element.
  expect(doc.querySelector('h1')!.getClientRects()).toHaveLength(0)
  // Places count the heading, and some of former versions lie in it.
  for (const [cfi, text] of [
    ['epubcfi(/6/2!/4/4/1:1)', '“Seven!” said he.'],
    ['epubcfi(/6/2!/4/2/1:3)', chapter.title],
  ] as const) {
    const range = (book.resolveCFI!(cfi)!.anchor as (doc: Document) => Range)(doc)
    expect(range.startContainer.textContent).toBe(text)
  }
  // The hidden heading is not spoken either; otherwise the first words would be heard twice.
  expect(spokenTextsOf(doc).map(({ node }) => node.data)).toEqual(chapter.paragraphs)
})

test('a URL serves a chapter until it is unloaded', async () => {
  const book = await open({ chapters: [{ paragraphs: ['one'] }, { paragraphs: ['two'] }] })
  const [one, two] = book.sections as [EngineBook['sections'][0], EngineBook['sections'][0]]
  const url = await one.load!()
  expect(await one.load!()).toBe(url)
  one.unload!()
  // unload() revokes the URL, so fetching it fails.
  await expect(fetch(url)).rejects.toThrow()
  // The first section can be loaded again after its unload. destroy() then revokes the URLs that
  // are still in use.
  const kept = [await one.load!(), await two.load!()]
  book.destroy!()
  for (const each of kept) await expect(fetch(each)).rejects.toThrow()
})

test('an article marks its target words and ends with a test', async () => {
  const paragraphs = ['resiliences & resilience', 'R&D']
  const book = await open({
    layout: 'article',
    chapters: [{ title: 'x'.repeat(41), paragraphs }, { paragraphs }],
    articleEnd: {
      targetCount: '3.7',
      targetWords: ['resilience', '', 5, '<b>'],
      targetMarks: [{ hits: ['resilience', 'resiliences', ''] }, { hits: ['R&D'] }, {}],
    },
  })
  const first = await show(book, 0)
  const last = await show(book, 1)
  const marked = (doc: Document) => [...doc.querySelectorAll('.nuvik-tw')].map((e) => e.textContent)
  // 'resiliences' is marked whole although 'resilience' stands first among the hits, so the longer
  // form wins. 'R&D' is found although its ampersand is escaped in the markup.
  expect(marked(first)).toEqual(['resiliences', 'resilience', 'R&D'])
  // The test belongs to the last chapter alone.
  expect(first.querySelector('.nuvik-article-end')).toBeNull()

  const end = last.querySelector('[data-nuvik-no-lookup]')!
  expect([...end.querySelectorAll('.ne-word')].map((e) => e.textContent)).toEqual([
    'resilience',
    '<b>',
  ])
  expect(end.querySelector('[data-nuvik-action="judge"]')?.textContent).toBe('测一测这 3 个词')
  expect(
    spokenTextsOf(last)
      .map(({ node }) => node.data)
      .join(''),
  ).toBe(paragraphs.join(''))

  // Stands for a reader's own style sheet. Even with !important it must not win over the article
  // layout: the title stays at 1.3 times the body size and paragraphs are not indented.
  const style = first.createElement('style')
  style.textContent = 'h1 { font-size: 2em !important } p { text-indent: 2em !important }'
  first.head.append(style)
  const sizes = ['body', 'h1'].map((tag) =>
    Number.parseFloat(getComputedStyle(first.querySelector(tag)!).fontSize),
  ) as [number, number]
  expect(sizes[1] / sizes[0]).toBeCloseTo(1.3)
  expect(getComputedStyle(first.querySelector('p')!).textIndent).toBe('0px')
})

test.each([0, undefined])('a target count of %s shows marks but no test', async (targetCount) => {
  const articleEnd = { targetCount, targetMarks: [{ hits: ['a'] }] }
  const book = await open({ chapters: [{ paragraphs: ['a'] }], articleEnd })
  const doc = await book.sections[0]!.createDocument!()
  // The two elements are the marked word and the style that belongs to it.
  expect(doc.querySelectorAll('.nuvik-tw, style')).toHaveLength(2)
  expect(doc.querySelector('.nuvik-article-end')).toBeNull()
})

test('an empty payload is an empty book, a broken one an error', async () => {
  const book = await open({})
  expect([book.metadata?.title, book.sections, book.toc]).toEqual(['Untitled', [], []])
  // A payload that is not valid JSON rejects, so it cannot pass for an empty book.
  await expect(makeTxtBook(new Blob(['{']))).rejects.toThrow()
})
