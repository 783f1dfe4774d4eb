import { expect, test } from 'vitest'
import { decodeBookText } from '../txtChapters'

// In a browser, since Node's Windows-1252 decoder leaves 0x80 to 0x9F unmapped.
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
])('%s: %j', (encoding, bytes, text, warnings) => {
  expect(decodeBookText(Uint8Array.from(bytes))).toMatchObject({ encoding, text, warnings })
})
