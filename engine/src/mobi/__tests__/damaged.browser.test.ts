/*
 * Damages the records of a generated book, or cuts its file short, and checks how reading ends.
 * Damage to what the text depends on must give a plain error, while damage to flows, contents or
 * the KF8 part of a combined book must still leave the text readable. A damage function changes
 * the array of records in place, and its return value does not count.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { uint } from '../../../../tests/fixtures/bytes'
import { buildMobi, type MobiKind, type MobiSource } from '../../../../tests/fixtures/mobi'
import { extractMobiText, isMOBI } from '../../mobi'

const LONG = 'word '.repeat(2000)
const BOOK: MobiSource = {
  chapters: [`<p place="one">One ${LONG}</p>`, '<p>Two</p>', '<p>Three</p>'],
  packing: 'palmdoc',
  contents: [{ title: 'One', place: 'one' }],
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue()
})

type Damage = (records: Uint8Array[]) => void
const write =
  (offset: number, value: number, width = 4): Damage =>
  ([header]) =>
    header!.set(uint(value, width), offset)
/**
 * Latin-1 gives one character for each byte, so binary records can be searched too. The result is
 * -1 if no record starts with the magic.
 */
const recordWith = (records: Uint8Array[], magic: string) =>
  records.findIndex((record) => new TextDecoder('latin1').decode(record).startsWith(magic))
const without =
  (magic: string): Damage =>
  (records) => {
    // The record is replaced, not removed, so that the numbers of the records behind it stay
    // right.
    records[recordWith(records, magic)] = new Uint8Array(300)
  }

test.each<[string, MobiKind, Damage, RegExp]>([
  ['no MOBI header', 'mobi6', write(16, 0), /^Missing MOBI header/],
  ['a packing that nobody knows', 'mobi6', write(0, 3, 2), /^Unknown compression type/],
  ['a text longer than the file', 'mobi6', write(8, 999, 2), /^Record index out of bounds/],
  [
    'a first record cut short',
    'mobi6',
    (all) => all.splice(0, 1, all[0]!.subarray(0, 60)),
    /damaged$/,
  ],
  ['no list of files', 'kf8', without('INDX'), /^Invalid INDX record/],
])('a book with %s is refused with a plain error', async (_, kind, damage, message) => {
  await expect(extractMobiText(buildMobi(BOOK, kind, damage))).rejects.toThrow(message)
})

test.each<[string, MobiKind, Damage]>([
  ['lists no flows', 'kf8', without('FDST')],
  [
    'names a length that cannot be right',
    'kf8',
    (all) => all[recordWith(all, 'FDST')]!.fill(0, 16, 20),
  ],
  ['has contents that cannot be read', 'kf8', write(244, 1)],
  ['has a damaged KF8 part', 'combined', (all) => all[recordWith(all, 'BOUNDARY') + 1]!.fill(0)],
  ['breaks off in its KF8 part', 'combined', (all) => all.splice(recordWith(all, 'INDX'))],
])('a book that %s is read all the same', async (_, kind, damage) => {
  const { text } = await extractMobiText(buildMobi(BOOK, kind, damage))
  // Text behind the third chapter is not compared. The space at the end of LONG has to survive.
  expect(text.split('\n\n').slice(0, 3)).toEqual([`One ${LONG}`, 'Two', 'Three'])
})

test('a download that broke off shows what has arrived', async () => {
  const file = buildMobi({ ...BOOK, packing: 'none' })
  const { text } = await extractMobiText(file.subarray(0, 8000))
  expect(text).toMatch(/^One (word )+/)
  // The signature of a PDB file takes bytes 60 to 67, so 65 bytes break off inside it. With 90
  // bytes the signature is there, but the list of records, which starts at byte 78 with 8 bytes
  // for each, ends within its second entry.
  expect(await isMOBI(new Blob([file.subarray(0, 65)]))).toBe(false)
  await expect(extractMobiText(file.subarray(0, 90))).rejects.toThrow('damaged')
})
