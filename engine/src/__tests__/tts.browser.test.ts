/*
 * Steps a TTS object through small chapters and checks the sentences it returns, the ranges it
 * highlights and the CFIs it gives for them. The first table fixes how markup is cut into spoken
 * sentences; the later tests move the cursor, collect several sentences ahead and start from a
 * range. The last ones deal with long chapters and with a page whose markup changes during
 * reading.
 */
import { expect, test } from 'vitest'
import { fromRange } from '../epubcfi'
import { TTS } from '../tts'

function page(body: string): Document {
  return new DOMParser().parseFromString(body, 'text/html')
}

/**
 * The highlight callback records each text it is given, so a test can tell a sentence that was
 * merely returned from one that was also shown.
 */
function reader(doc: Document) {
  const shown: string[] = []
  const highlight = (range: Range) => {
    shown.push(range.toString())
    return fromRange(range)
  }
  return { tts: new TTS(doc, undefined, highlight, fromRange), shown }
}

function sentencesOf(doc: Document): string[] {
  const { tts } = reader(doc)
  const sentences: string[] = []
  for (let text = tts.next(); text !== undefined; text = tts.next()) sentences.push(text)
  return sentences
}

const TWO = '<p>One. Two.</p><p>Three.</p>'

// A sentence keeps the space in front of it, so ' Then he left.' begins with one. Note references
// and paragraphs that are nothing but a link are not spoken, while a web link inside a sentence
// is. Blocks end a sentence; inline tags do not.
test.each([
  ['<p>It cost 3.5 dollars. Then he left.', ['It cost 3.5 dollars.', ' Then he left.']],
  ['<p>Mr. <b>Hale</b> came. He sat.', ['Mr. Hale came.', ' He sat.']],
  ['<p>“Stop!” she cried. Then she left', ['“Stop!”', ' she cried.', ' Then she left']],
  ['<p>你好。再见！', ['你好。', '再见！']],
  [
    '<p>See <a href="#n">1</a> this<a href="n.html">2</a> <a href="kindle:pos">3</a><a href="https://x.y">page</a>.',
    ['See  this page.'],
  ],
  ['<p><a href="c1.html">Chapter 1.</a></p><p> \n </p>', []],
  ['<div>before<p>inside.</p>after</div>', ['before', 'inside.', 'after']],
  ['bare <i>text. </i>More', ['bare text.', ' More']],
  [
    '<p>Tiger, <i>ti</i>ger<br><b>burning</b><br>\nbright.<br>Who?<br>He<a href="#n">1<br></a>did',
    ['Tiger, tiger burning\nbright. Who?', 'He did'],
  ],
  ['<table><tr><th>Name<th>Age<tr><td>Ann<td><td>nine</table>', ['Name Age', 'Ann nine']],
  [
    '<p>One.<script>no.</script><span class="translated-text">no.</span></p><div class="nuvik-page"><p>no.</p></div>',
    ['One.'],
  ],
])('%s', (body, sentences) => {
  expect(sentencesOf(page(body))).toEqual(sentences)
})

test('the cursor stays at the edges of a chapter', () => {
  const { tts, shown } = reader(page(TWO))
  expect([tts.prev(), tts.start(), tts.prev(true)]).toEqual([undefined, 'One.', undefined])
  expect(shown).toEqual([])
  // prepare() tells the next sentence without moving, which is why next(true) straight after it
  // gives ' Two.' again.
  expect([tts.start(), tts.prepare(), tts.next(true), tts.end()]).toEqual([
    'One.',
    ' Two.',
    ' Two.',
    'Three.',
  ])
  expect(shown).toEqual(['One.', ' Two.', 'Three.'])
  // Running past the end leaves the cursor on 'Three.', so prev() gives ' Two.' and resume()
  // repeats it.
  expect([tts.next(true), tts.prepare(), tts.prev(), tts.resume()]).toEqual([
    undefined,
    undefined,
    ' Two.',
    ' Two.',
  ])
  expect([tts.reset(), tts.currentDetail()?.text]).toEqual([true, 'One.'])

  const empty = reader(page('<hr>')).tts
  expect([
    empty.start(),
    empty.end(),
    empty.reset(),
    empty.currentDetail(),
    empty.collectDetails(2, { includeCurrent: true }),
  ]).toEqual([undefined, undefined, false, undefined, []])
})

test('several sentences at once', () => {
  const { tts } = reader(page(TWO))
  const texts = (...request: Parameters<TTS['collectDetails']>) =>
    tts.collectDetails(...request).map(({ text }) => text)
  // These calls share one cursor, so their order matters. Before anything is current, collecting
  // starts at 'One.'. The call with includeCurrent leaves 'One.' current, and the next one
  // therefore begins at ' Two.'.
  expect(texts(2)).toEqual(['One.', ' Two.'])
  expect(texts(2, { includeCurrent: true })).toEqual(['One.', ' Two.'])
  expect(texts(9)).toEqual([' Two.', 'Three.'])
  expect([texts(0), texts(Number.NaN)]).toEqual([[], []])
})

// The two methods differ at the edges. At offset 4, the end of 'One.', from() still gives 'One.'
// and fromPoint() already ' Two.'. Behind the last sentence from() finds nothing, while
// fromPoint() falls back to 'Three.'.
test.each([
  ['inside a sentence', 'p', 2, 'One.', 'One.'],
  ['at the end of a sentence', 'p', 4, 'One.', ' Two.'],
  ['between two paragraphs', 'body', 1, 'Three.', 'Three.'],
  ['behind the last sentence', 'body', 2, undefined, 'Three.'],
  ['unknown', 'body', 0, 'One.', 'One.'],
])('a range that begins %s', (_, tag, offset, from, fromPoint) => {
  const doc = page(TWO)
  const element = doc.querySelector(tag)!
  const range = doc.createRange()
  // In a text node the offset counts characters, in the body it counts child nodes: 1 lies between
  // the two paragraphs.
  range.setStart(tag === 'p' ? element.firstChild! : element, offset)
  expect([reader(doc).tts.from(range), reader(doc).tts.fromPoint(range)]).toEqual([from, fromPoint])
})

test('the end of a long chapter is reached without a CFI for every sentence on the way', () => {
  const doc = page('<p>One. Two.</p>'.repeat(500))
  let asked = 0
  const getCFI = (range: Range) => {
    asked += 1
    return fromRange(range)
  }
  // The highlighter makes CFIs as well but is not counted, so 'asked' stands for getCFI alone: one
  // call for a thousand sentences.
  expect(new TTS(doc, undefined, fromRange, getCFI).end()).toBe(' Two.')
  expect(asked).toBe(1)
})

test('a sentence is found again by its CFI, also after words were marked', () => {
  const doc = page('<p>One fox. Two foxes.</p><p>Three foxes. Four.</p>')
  const { tts, shown } = reader(doc)
  tts.next()
  tts.next()
  tts.next()
  const detail = tts.currentDetail()!
  // The path reads body, second paragraph, its text, then characters 0 to 12, the length of 'Three
  // foxes.'.
  expect(detail).toEqual({ text: 'Three foxes.', cfi: 'epubcfi(/4/4,/1:0,/1:12)' })

  // Writing innerHTML replaces the text nodes, so ranges taken earlier no longer hold the
  // sentences. The reader must still go on from the same place.
  for (const paragraph of doc.querySelectorAll('p')) {
    paragraph.innerHTML = paragraph.innerHTML.replaceAll(
      'foxes',
      '<span class="wlm-1">foxes</span>',
    )
  }
  doc.documentElement.setAttribute('data-nuvik-dom-rev', '1')
  expect(tts.next(true)).toBe(' Four.')
  // The CFI made before the marking finds the same sentence and comes back unchanged, so the
  // marking spans do not count in the path.
  expect(tts.highlightCfi(detail.cfi!)).toEqual(detail)
  expect(shown).toEqual([' Four.', 'Three foxes.'])
  // A CFI that leads nowhere gives undefined and leaves the cursor where it was.
  expect(tts.highlightCfi('epubcfi(/4/40)')).toBeUndefined()
  expect(tts.currentDetail()).toEqual(detail)
})
