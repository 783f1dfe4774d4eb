/*
 * Renders marked text to static HTML and compares strings. The first table checks the complete
 * markup, the later ones put brackets in place of the spans so that only the position counts.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import {
  boldWordInText,
  clampedText,
  highlightAllHits,
  highlightWordParts,
  underlineWordInText,
} from '../textMarks'

const hit = { background: 'gold' }

// "İ" grows to two code units in lower case, so offsets taken from a lowered copy would miss
// "Run". In "anana" the second "ana" overlaps the first and stays plain.
test.each([
  [
    boldWordInText('İ Run, run', 'run'),
    'İ <span style="font-weight:700;color:var(--primary)">Run</span>, run',
  ],
  [boldWordInText('a (b', '('), 'a <span style="font-weight:700;color:var(--primary)">(</span>b'],
  [
    underlineWordInText('run', 'run', 'red', { color: 'blue' }),
    '<span style="text-decoration:underline dotted red;text-underline-offset:3px;color:blue">run</span>',
  ],
  [highlightAllHits('anana n', ' ANA ', hit), '<span style="background:gold">ana</span>na n'],
  [highlightAllHits('a < b', ' ', hit), 'a &lt; b'],
  [clampedText({ content: '' }), ''],
  [clampedText({ content: 'a\nb' }), '<p style="white-space:pre-wrap">a\nb</p>'],
])('marked text %#', (marked, html) => {
  expect(renderToStaticMarkup(marked)).toBe(html)
})

// A whole word wins over an earlier hit inside another, as in "Alice" or "café"; "running" is
// marked in part because "run" never stands alone.
test.each([
  ['Alice and I', 'i', 'Alice and [I]'],
  ['The café, a fé', 'fé', 'The café, a [fé]'],
  ['He was running', 'run', 'He was [run]ning'],
])('the place of a word in %j', (text, word, expected) => {
  const markup = renderToStaticMarkup(underlineWordInText(text, word, 'red'))
  expect(markup.replace(/<span[^>]*>/g, '[').replaceAll('</span>', ']')).toBe(expected)
})

test('two hits inside a text make five pieces', () => {
  // The pieces are "a ", "run", " or ", "run" and " b".
  expect(highlightAllHits('a run or run b', 'run', hit)).toHaveLength(5)
})

// "runs" is marked to its end, but "rerun" is not touched. Han characters beside "run" don't hide
// it, while the "é" before "clair" does.
test.each([
  ['She runs; he ran, a rerun.', 'run', 'ran', 'She [runs]; he [ran], a rerun.'],
  ['Run it', ' run ', 'RUN', '[Run] it'],
  ['跑run步 to the café, éclairs', 'café', 'clair', '跑run步 to the [café], éclairs'],
  ['他run了', 'run', undefined, '他[run]了'],
  ['x*y (a)', 'x*y', undefined, '[x*y] (a)'],
  ['nothing', ' ', undefined, 'nothing'],
])('highlighting in %j', (text, word, inflection, expected) => {
  const markup = renderToStaticMarkup(highlightWordParts(text, word, inflection))
  expect(
    markup.replace(/<span style="[^"]*--hl-color[^"]*">/g, '[').replaceAll('</span>', ']'),
  ).toBe(expected)
})
