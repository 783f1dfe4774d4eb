/*
 * Builds dictionaries in memory and reads them back, mostly through MdictDictionary, with no
 * stored file or worker involved. Most tests share one list of entries and vary how it is packed,
 * cut or damaged. The rest use small lists of their own for style codes, lazy reading and the
 * script of the headwords.
 */
import { expect, test } from 'vitest'
import { buildMdd, buildMdx, type MdictOptions } from '../../../../tests/fixtures/mdict'
import { MdictFile } from '../format/MdictFile'
import type { MdictKind } from '../format/mdictHeader'
import { classifyHeadwordScript } from '../headwordScript'
import { MdictDictionary } from '../MdictDictionary'

/**
 * Slicing past the end gives fewer bytes instead of throwing, so the reader itself has to notice a
 * file that is too short.
 */
const open = (bytes: Uint8Array, kind: MdictKind = 'mdx') =>
  new MdictFile((offset, length) => bytes.slice(offset, offset + length), kind)

const ENTRIES: [string, string][] = [
  ['apple', '<b>果</b>'],
  ['apply', 'long '.repeat(120)],
  ['Monday', 'day'],
  ['health ', 'well'],
  ['apples', '@@@LINK=apple\r\n'],
  ['loop', '@@@LINK=loop'],
  ['blank', ''],
  ['NASA', 'space'],
  ['水', 'water'],
]

test.each<MdictOptions>([
  { version: '1.2', encoding: 'UTF-16', compression: 'lzo' },
  { version: '1.2', encoding: 'GBK', compression: 'none' },
  { version: '2.0', encoding: 'UTF-8', compression: 'zlib', encrypted: '2' },
  { version: '2.0', encoding: 'UTF-16', compression: 'zlib' },
  { version: '2.0', encoding: 'Big5', compression: 'lzo' },
])('version $version, $encoding, $compression', (options) => {
  const dictionary = new MdictDictionary('a.mdx', open(buildMdx(ENTRIES, options)), null)
  const words = [
    ' APPLE ',
    'apply',
    'monday',
    'health',
    'apples',
    'NASA',
    '水',
    'loop',
    'blank',
    'pear',
  ]
  // "loop" links to itself until the step limit ends the search, "blank" has an empty record, and
  // "pear" has no key; all three come back as null.
  expect(words.map((word) => dictionary.lookup(word)?.html)).toEqual([
    ...['<b>果</b>', 'long '.repeat(120), 'day', 'well', '<b>果</b>', 'space', 'water'],
    ...[undefined, undefined, undefined],
  ])
  // "apples" begins this way too, but only the key block of the first match is searched, so the
  // result depends on the fixture placing it in another block.
  expect(dictionary.prefix('App')).toEqual(['apple', 'apply'])
  expect(dictionary.info).toMatchObject({ title: 'Q & A', wordCount: 9, headwordScript: 'latin' })
})

test.each([
  ['`1`door`2` doras', '<b>door</b><i> doras'],
  ['plain `2`x`1`', 'plain <i>x<b></b>'],
  ['`9`no style', 'no style'],
  ['a `quoted` word', 'a `quoted` word'],
])('the style codes of %s become markup', (record, html) => {
  // Three lines make a style: number, opening markup, closing markup. Style 2 closes with nothing,
  // which is why its `<i>` stays open in the results.
  const styles = '1\r\n&lt;b&gt;\r\n&lt;/b&gt;\r\n2\r\n&lt;i&gt;\r\n\r\n'
  const mdx = open(buildMdx([['door', record]], { styles }))
  expect(new MdictDictionary('a.mdx', mdx, null).lookup('door')?.html).toBe(html)
})

test('resources are found however an entry spells them, and similar names stay apart', () => {
  const paths = ['\\img\\A.png', '\\图一.png', '\\图二.png']
  const mdd = open(buildMdd(paths.map((path) => [path, path])), 'mdd')
  const dictionary = new MdictDictionary('a.mdx', open(buildMdx(ENTRIES)), mdd)
  // "./IMG/a.png" equals no key and is found by its loose form; the two Chinese names share such a
  // form and need the exact match. Each file contains its own path, which shows the one that was
  // picked.
  const found = ['./IMG/a.png', '图一.png', '/图二.png', 'none.css'].map((name) => {
    const { bytes } = dictionary.resource(name)
    return bytes && new TextDecoder().decode(bytes)
  })
  expect(found).toEqual([...paths, null])
})

test('a locked file and every cut-off one are refused', () => {
  expect(() => open(buildMdx(ENTRIES, { encrypted: 'Yes' }))).toThrow(
    'user identification is needed',
  )
  const file = buildMdx(ENTRIES)
  for (let length = 0; length < file.length; length++)
    expect(() => open(file.slice(0, length))).toThrow()
})

test.each(['1.2', '2.0'] as const)(
  'no damaged byte of version %s makes the reader run wild',
  (version) => {
    const file = buildMdx(ENTRIES, { version, compression: 'lzo' })
    for (let at = 0; at < file.length; at++) {
      try {
        // `with` copies the file, so one byte is damaged at a time. A lookup that still succeeds
        // is fine.
        open(file.with(at, 0xff)).lookup('apply')
      } catch (error) {
        // A RangeError or TypeError would be a length that was believed.
        expect((error as Error).name).toBe('Error')
      }
    }
  },
)

test('opening reads none of the records', () => {
  const file = buildMdx([['big', 'x'.repeat(100_000)]], { compression: 'none' })
  let bytesRead = 0
  new MdictFile((offset, length) => {
    bytesRead += length
    return file.slice(offset, offset + length)
  }, 'mdx')
  expect(bytesRead).toBeLessThan(1000)
})

test.each([
  [6, 4, 'mixed'],
  [8, 1, 'cjk'],
  [1, 1, 'unknown'],
])('%i Chinese and %i English headwords of ten: %s', (chinese, english, script) => {
  // Each character becomes a headword, and digits fill the list up to ten: 8 and 1 leave one
  // digit, 1 and 1 leave eight.
  const words = [
    ...'水'.repeat(chinese),
    ...'a'.repeat(english),
    ...'1'.repeat(10 - chinese - english),
  ]
  expect(classifyHeadwordScript(words)).toBe(script)
})
