/*
 * Pins how card text is turned into HTML and read back, with plain strings and no database. A
 * summary built from a word and its senses goes straight back through the parser, so writer and
 * reader are held to the same markup. The parser is also fed three other layouts and one unknown
 * back, and the separate definitions field has its own reader. No state is shared, so the tests
 * can run in any order.
 */
import { expect, test } from 'vitest'
import { parseCardBack, parseStoredDefinitions } from '../cardBack'
import { exampleSectionFor } from '../cardSections'
import { buildSummaryHtml, buildWordHeaderHtml, posClass } from '../cardSummary'

test('the summary is written as stored cards hold it, and read back', () => {
  // The sense without text is dropped before numbering, so 路 gets index 1 and not 2. The literal
  // "&lt;" in the first sense has to be escaped again to "&amp;lt;"; otherwise reading it back
  // would give "<" and change the user's text.
  const summary = buildSummaryHtml({
    word: 'a<b',
    phonetic: 'rʌn',
    soundFilename: 'a&b.mp3',
    definitions: [
      { pos: 'v.', text: '跑 "&lt;"', senseNote: 'fast' },
      { pos: 'n.', text: '' },
      { pos: '', text: '路' },
    ],
  })
  expect(summary).toBe(`<div class="nuvik-summary">
  <div class="nuvik-summary-word">a&lt;b</div>
  <div class="nuvik-summary-meta">
    <span class="vesk-play-btn" data-sound="a&amp;b.mp3"></span>
    <span class="nuvik-summary-phonetic">/rʌn/</span>
  </div>
  <div class="nuvik-summary-def" data-def-index="0">
    <span class="nuvik-summary-pos pos-v">v.</span>
    <span class="nuvik-summary-def-text">跑 &quot;&amp;lt;&quot;</span>
    <span class="nuvik-summary-sense">fast</span>
  </div>
  <div class="nuvik-summary-def" data-def-index="1">
    <span class="nuvik-summary-def-text">路</span>
  </div>
</div>`)
  expect(parseCardBack(summary)).toEqual({
    definitions: [
      { pos: 'v.', text: '跑 "&lt;"', senseNote: 'fast' },
      { pos: '', text: '路' },
    ],
  })
  // Without sound and phonetic the meta block stays, only empty.
  expect(buildWordHeaderHtml('run')).toBe(`<div class="nuvik-summary">
  <div class="nuvik-summary-word">run</div>
  <div class="nuvik-summary-meta">
  </div>
</div>`)
})

test('tags that the summary names in Chinese are read back as tags', () => {
  const definitions = [
    { pos: 'core.', text: '跑' },
    { pos: 'other', text: '连续' },
  ]
  // The tag is stored as its Chinese label, so the parser has to map the label back to "core." or
  // the round trip would change the sense.
  const summary = buildSummaryHtml({ word: 'run', definitions })
  expect(summary).toContain('核心义')
  expect(parseCardBack(summary).definitions).toEqual(definitions)
})

// In the grid, tag names match in either case, the repeated pair v./跑 counts once, and a third
// example is ignored. Among the paragraphs the quoted sentence becomes the example, though an
// unquoted one comes first. Sources lose their dashes and title marks, and an unknown layout gives
// an empty result instead of an error.
test.each([
  [
    'grid',
    `<div class="definitions-grid"><span class="nuvik-badge">v.</span><span class="def-text">跑</span>
     <SPAN class="nuvik-badge">n</SPAN><span class="def-text"> 路 </span>
     <span class="nuvik-badge">v.</span><span class="def-text">跑</span></div>
     <div class="ex-content">I <mark class="x">run</mark> &amp; hide.</div>
     <div class="ex-content">We ran.</div><div class="ex-content">third</div>
     <div class="source-line">——《Emma》</div><div class="notes-line"> my note </div>`,
    {
      definitions: [
        { pos: 'v.', text: '跑' },
        { pos: 'n', text: '路' },
      ],
      example: 'I run & hide.',
      extraExample: 'We ran.',
      source: 'Emma',
      notes: 'my note',
    },
  ],
  [
    'content',
    `<div class="definition-content"> <span class="nuvik-badge">adj.</span>快</div>
     <div class="definition-content">慢</div>`,
    {
      definitions: [
        { pos: 'adj.', text: '快' },
        { pos: '', text: '慢' },
      ],
    },
  ],
  [
    'paragraph',
    `<p class="definition"><i>adj.</i> 快</p><p class="definition"></p>
     <p class="sentence">plain</p><p class="sentence">"It is &lt;fast&gt;."</p>
     <p class="source">——《Emma》</p><p class="notes">note</p>`,
    {
      definitions: [{ pos: 'adj.', text: '快' }],
      example: 'It is <fast>.',
      source: 'Emma',
      notes: 'note',
    },
  ],
  ['foreign', '<div>some card</div>', {}],
])('a back in the %s layout', (_, back, expected) => {
  expect(parseCardBack(back)).toEqual(expected)
})

// JSON entries without a text are skipped, null included. Text that is not JSON is kept whole,
// spaces too, when it is one line; several lines become one sense each, with a leading tag split
// off whether or not a space follows it.
test.each([
  ['', []],
  [
    '[{"pos":"n.","text":"路","example":"x"},{"pos":"n."},null]',
    [{ pos: 'n.', text: '路', example: 'x' }],
  ],
  [' one line ', [{ pos: '', text: ' one line ' }]],
  [
    'n. 路\n\nv.跑\nelse',
    [
      { pos: 'n.', text: '路' },
      { pos: 'v.', text: '跑' },
      { pos: '', text: 'else' },
    ],
  ],
])('stored definitions %j', (stored, expected) => {
  expect(parseStoredDefinitions(stored)).toEqual(expected)
})

test.each([
  ['Noun', 'pos-n'],
  ['num.', 'pos-n'],
  ['v i.', 'pos-v'],
  ['形容词', 'pos-adj'],
  ['Adv.', 'pos-adv'],
  ['prep.', 'pos-other'],
])('part of speech %s', (pos, expected) => {
  expect(posClass(pos)).toBe(expected)
})

// The book's title leads to the context section only while the flag is false; 词典 in its place, or
// the flag set, leads to usage.
test('a single example stands with the book it came from', () => {
  expect(exampleSectionFor(false, 'Emma')).toBe('context')
  expect(exampleSectionFor(false, '词典')).toBe('usage')
  expect(exampleSectionFor(true, 'Emma')).toBe('usage')
})
