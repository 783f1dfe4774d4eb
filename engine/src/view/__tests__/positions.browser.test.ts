/*
 * Checks that a position taken from one copy of a section finds the same text in another. For
 * several book formats built from the same awkward text, random ranges are chosen in a document
 * made by `createDocument`, turned into a CFI, and resolved in the document that is shown, which
 * collects marks as the picks go on. The found range must then give the same CFI again.
 */
import { expect, test } from 'vitest'
import type { EpubSource } from '../../../../tests/fixtures/epub'
import type { MobiKind } from '../../../../tests/fixtures/mobi'
import { openEpub } from '../../epub/__tests__/openEpub'
import { fake, fromRange, joinIndir } from '../../epubcfi'
import { markSomeText, numbersFrom, randomRange } from '../../epubcfi/__tests__/randomRanges'
import { openMobi, shownDocument } from '../../mobi/__tests__/openMobi'
import type { EngineBook } from '../../shared/book'
import { makeTxtBook, TXT_PAYLOAD_MIME } from '../../txt'

const TEXT = 'The “naïve” fox 🦊 jumps over the lazy dog.'
/**
 * The bare text at the start, the script, the blank lines opening `pre`, the entity and the empty
 * paragraph are spots where two ways of loading a chapter could count nodes or letters
 * differently.
 */
const BODY = `${TEXT}<h1>Title</h1>
  <script src="a.js"></script><style>p { color: red }</style>
  <pre>\n\n${TEXT}</pre><p>${TEXT} <b>bold<i>er</i></b> and<br/>on &amp; on</p>
  <table><tr><td>${TEXT}</td><td>2</td></tr></table><p></p><p onclick="run()">${TEXT}</p>`

function epub(source: Partial<EpubSource>, end = ''): Promise<EngineBook> {
  // `end` closes both chapters, so a bare `&` and unclosed tags there keep either from parsing as
  // XML.
  const body = BODY + end
  return openEpub({ chapters: [{ body }, { body, notes: [TEXT] }], css: 'p {}', ...source })
}

function mobi(kind: MobiKind): Promise<EngineBook> {
  return openMobi(
    {
      chapters: [
        `<p place="list"><a to="one">One</a> <a to="two">Two</a></p>${BODY}`,
        `<p>${TEXT} <b place="one">One</b></p>${BODY}<p place="two">${TEXT}</p>`,
      ],
      guide: [{ type: 'toc', title: 'Contents', place: 'list' }],
      packing: 'palmdoc',
    },
    kind,
  )
}

function txt(payload: object): Promise<EngineBook> {
  const chapters = [{ title: 'One', paragraphs: [TEXT, TEXT] }, { paragraphs: [TEXT, 'R&D'] }]
  const text = JSON.stringify({ chapters, ...payload })
  return makeTxtBook(new Blob([text], { type: TXT_PAYLOAD_MIME }))
}

test.each<[string, () => Promise<EngineBook>]>([
  ['an EPUB 2', () => epub({ version: 2 })],
  ['an EPUB 3', () => epub({ version: 3 })],
  ['an EPUB that is not well-formed', () => epub({}, '<p>Fish & chips<br>')],
  ['a MOBI book', () => mobi('mobi6')],
  ['a KF8 book', () => mobi('kf8')],
  ['a combined file', () => mobi('combined')],
  ['a text book', () => txt({})],
  [
    'an article',
    () =>
      txt({ layout: 'article', articleEnd: { targetCount: 1, targetMarks: [{ hits: ['fox'] }] } }),
  ],
])('a position in %s names the same letters in every copy, marked or not', async (_, open) => {
  const random = numbersFrom(11)
  const book = await open()
  for (const [index, section] of book.sections.entries()) {
    const copy = await section.createDocument!()
    const shown = await shownDocument(section)
    for (let pick = 0; pick < 100; pick++) {
      // Picks 4, 9, 14 and so on up to 99 call this on the same document, so the first four picks
      // meet it unmarked.
      if (pick % 5 === 4) markSomeText(shown, random)
      const chosen = randomRange(copy, random)
      const cfi = joinIndir(section.cfi ?? fake.fromIndex(index), fromRange(chosen))
      const target = book.resolveCFI!(cfi)!
      const found = (target.anchor as (doc: Document) => Range)(shown)
      expect([target.index, found.toString()]).toEqual([index, chosen.toString()])
      // Equal text is not enough, as the same sentence occurs several times in a chapter; an equal
      // CFI pins down which one was found.
      expect(joinIndir(section.cfi ?? fake.fromIndex(index), fromRange(found))).toBe(cfi)
    }
  }
})
