/*
 * Feeds short byte sequences to `decodeBookText`: marked files, whole UTF-8, then bytes whose
 * encoding has to be guessed. The last test holds older rule versions to their former reading.
 */
import { expect, test } from 'vitest'
import { decodeBookText } from '../txtChapters'

// In a browser, since Node's Windows-1252 decoder leaves 0x80 to 0x9F unmapped.
const BIG5 = [0xa1, 0x75, 0xae, 0xfc, 0xc3, 0xe4, 0xaa, 0xba, 0xa4, 0x70, 0xc2, 0xed, 0xa1, 0x76]

// Warnings have to match in full and in order. In the damaged UTF-8 case three whole letters
// outweigh two replacement characters, so it is not taken for another encoding.
test.each([
  ['utf-8', [0xef, 0xbb, 0xbf, 0x61, 13, 10, 0x62, 13, 0xc3, 0xa9], 'a\nb\né', []],
  ['utf-16le', [0xff, 0xfe, 0x61, 0, 0x2d, 0x4e], 'a中', []],
  ['utf-16be', [0xfe, 0xff, 0, 0x61, 0x4e, 0x2d], 'a中', []],
  ['windows-1252', [0x93, 0x61, 0x94], '“a”', ['decode-utf8-failed']],
  [
    'windows-1252',
    [0x81],
    '',
    [
      'decode-utf8-failed',
      'control-chars-removed:1',
      'cp1252-unmapped-bytes',
      'empty-after-decode',
    ],
  ],
  [
    'gb18030',
    [0xa1, 0xb0, 0x59, 0x65, 0x73, 0xa1, 0xb1, 0xb5, 0xda, 0xd2, 0xbb, 0xd5, 0xc2],
    '“Yes”第一章',
    ['decode-utf8-failed'],
  ],
  ['gb18030', [0xa1, 0xb0, 0x61, 0xa8, 0x43, 0x62, 0xa1, 0xb1], '“a–b”', ['decode-utf8-failed']],
  ['big5', BIG5, '「海邊的小鎮」', ['decode-utf8-failed']],
  ['big5', [0xa1, 0xa7, 0x49, 0xa1, 0xa6, 0x6d, 0xa1, 0xa8], '“I’m”', ['decode-utf8-failed']],
  [
    'utf-8',
    [0xe4, 0xb8, 0xad, 0xff, 0xe6, 0x96, 0x87, 0xe4, 0xb8, 0xad, 0xe6],
    '中\ufffd文中\ufffd',
    ['decode-utf8-failed'],
  ],
  ['windows-1252', [0xd2, 0x20, 0xe9, 0x74, 0xe9, 0xbb], 'Ò été»', ['decode-utf8-failed']],
])('%s: %j', (encoding, bytes, text, warnings) => {
  expect(decodeBookText(Uint8Array.from(bytes))).toMatchObject({ encoding, text, warnings })
})

test('a book from before newer rules keeps its letters, which its places count', () => {
  const quoted = Uint8Array.from([0xa1, 0xb0, 0x61, 0xa1, 0xb1])
  // The old reading has five characters where the current rules give three, “a”, so a changed
  // result would shift every stored place behind it.
  expect(decodeBookText(quoted, 'txt-rules-1').text).toBe('¡°a¡±')
  expect(decodeBookText(Uint8Array.from(BIG5), 'txt-rules-2').encoding).toBe('windows-1252')
})
