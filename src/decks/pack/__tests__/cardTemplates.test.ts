/*
 * Checks card rendering, media references and the two binary readers with small inputs written out
 * in place. The rendering tests share one helper and one set of field values, so a table row needs
 * no more than a template and the expected front.
 */
import { expect, test, vi } from 'vitest'
import { renderApkgCard } from '../cardTemplates'
import { rewriteMediaRefs } from '../packMedia'
import { parseMediaEntries } from '../protobuf'
import { zstdDecompress } from '../zstd'

/**
 * Both tails are traps: `$&` would be expanded if the value were used as a replacement string, and
 * `{{Word}}` would be filled in if the output were scanned again.
 */
const CLOZE = 'a {{c1::cat}} $& {{Word}}'

/**
 * `Blank` holds a single space, which the conditional sections have to treat as empty. `ord` is
 * the card's number within its note, and there is one template, at index 0.
 */
function render(q_format: string, a_format: string, ord = 0) {
  const notetype = {
    fields: ['Word', 'Blank', 'Text'],
    css: '',
    templates: [{ q_format, a_format }],
  }
  return renderApkgCard(notetype, ['cat', ' ', CLOZE], ord)
}

// In the first row, `constructor` must not resolve to a property that objects inherit. In the
// second, `Word` is filled and `Blank` is not, so "a", "c" and "d" remain while "b" and "e" drop
// out.
test.each([
  ['{{ Word }}{{{Word}}}{{Tags}}{{constructor}}', 'catcat'],
  ['{{#Word}}a{{#Blank}}b{{/Blank}}{{^Blank}}c{{/Blank}}{{/Word}}d{{~Word}}e{{/Word}}', 'acd'],
  ['{{#Blank}}never closed {{/Word}}', 'never closed'],
  ['{{cloze:Text}}', CLOZE],
  ['a{{type:Word}}{{type:cloze:Text}}{{tts en_US voices=A,B:Word}}', 'a'],
  ['a{{hint:Blank}}{{hint:Word}}', 'a<details class="hint"><summary>Word</summary>cat</details>'],
])('the template %s', (template, expected) => {
  expect(render(template, '{{FrontSide}}|')).toMatchObject({ front: expected })
})

test('double braces in a field survive on the back', () => {
  expect(render('{{Text}}', '{{FrontSide}}<hr>{{Text}}').back).toBe(`${CLOZE}<hr>${CLOZE}`)
})

test('what is to be typed in is told on the back, and one template serves every gap', () => {
  expect(render('{{Word}}{{type:Word}}', '{{FrontSide}}={{type:Word}}').back).toBe('cat=cat')
  const second = render('{{cloze:Text}}', '{{cloze:Text}}<hr>{{Word}}', 1)
  expect(second).toMatchObject({ front: CLOZE, back: `${CLOZE}<hr>cat` })
})

// Number 3 lies past the single template. The back starts with `<br>` because the second field is
// blank.
test('a card without a template shows its first field, then the others', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(render('a', 'b', 3)).toMatchObject({ front: 'cat', back: `<br>${CLOZE}` })
})

// References that are not in the map, such as 9 and 0x, stay as they are. An unquoted one gains
// quotes, and a name with quotes or angle brackets is percent-encoded so that it cannot end the
// attribute.
test.each([
  ['<img SRC=0>', '<img SRC="a b.png">'],
  ["<img src='0'><img src='9'><img src=0x>", "<img src='a b.png'><img src='9'><img src=0x>"],
  ['<img src="1">', '<img src="%22%3E%3Cb%3E5%25%27">'],
])('media references in %s', (html, expected) => {
  expect(rewriteMediaRefs(html, { 0: 'a b.png', 1: '"><b>5%\'' })).toBe(expected)
})

// An entry read before the bad length is kept. The two frames differ in their window value alone:
// 0 unpacks, 20 << 3 gives null.
test('lengths that the data cannot hold end the reading', () => {
  const entry = [0x0a, 3, 0x0a, 1, 0x61]
  expect(parseMediaEntries(Uint8Array.of(...entry, 0x0a, 0xff, 0xff, 0xff, 0xff, 0x0f))).toEqual([
    'a',
  ])
  const frameWithWindow = (window: number) =>
    Uint8Array.of(0x28, 0xb5, 0x2f, 0xfd, 0, window, 9, 0, 0, 7)
  expect(zstdDecompress(frameWithWindow(0))).toEqual(Uint8Array.of(7))
  expect(zstdDecompress(frameWithWindow(20 << 3))).toBeNull()
})
