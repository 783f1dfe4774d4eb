/*
 * Checks the readers of single records against small inputs built by hand, many of them damaged on
 * purpose. The fixtures write the binary layouts, and an array of records takes the place of a
 * file. Damaged input is expected either to give what can still be read or to end in an error, but
 * not to run on without limit.
 */
import { describe, expect, test } from 'vitest'
import { block, concat, uint } from '../../../../../tests/fixtures/bytes'
import { buildMobi } from '../../../../../tests/fixtures/mobi'
import { indexRecords, textRecord } from '../../../../../tests/fixtures/mobiIndex'
import { cdicRecords, packText } from '../../../../../tests/fixtures/mobiPacking'
import { getNCX } from '../../ncx'
import { assemble } from '../../skeletons'
import { getEXTH } from '../exth'
import { getFont } from '../font'
import { type Headers, readHeaders } from '../headers'
import { huffcdic } from '../huffcdic'
import { getIndexData } from '../indexData'
import { decompressPalmDOC } from '../palmDoc'
import { PDB } from '../pdb'
import { trailingEntryRemover } from '../trailingEntries'

const bytes = (...values: number[]) => Uint8Array.from(values)
/**
 * Throws for a missing record, so that a reader which runs past the last one fails here instead of
 * getting undefined.
 */
const loaderOf = (records: Uint8Array[]) => async (index: number) => {
  if (!records[index]) throw new RangeError('Record index out of bounds')
  return records[index]
}

// In a pair, the low 14 bits hold distance times 8 plus length minus 3. Thus 0x80 0x09 means
// distance 1 and length 4, and one A becomes five. The pair 0x80 0x50 means distance 10 and length
// 3; with nothing written that far back, zeros are expected.
test.each([
  ['a pair that copies what it writes', [0x41, 0x80, 0x09], [0x41, 0x41, 0x41, 0x41, 0x41]],
  ['a letter with its space', [0xe1], [0x20, 0x61]],
  ['bytes as they are', [3, 0, 1, 2], [0, 1, 2]],
  ['a pair that reaches before the start', [0x80, 0x50], [0, 0, 0]],
  ['a cut pair', [0x41, 0x80], [0x41, 0, 0, 0]],
])('PalmDOC text: %s', (_, packed, text) => {
  expect([...decompressPalmDOC(bytes(...packed))]).toEqual(text)
})

// Sizes are read from the end of the record. With flags 3, 0x83 stands for an entry of 3 bytes
// including itself; then the low two bits of the 1 before it, plus one, remove 2 more. In the
// two-byte size, 0x81 0x02 is 128 + 2 = 130.
test.each([
  ['nothing', 0, [1, 2, 3], [1, 2, 3]],
  ['the rest of a character', 1, [65, 0xa9, 1], [65]],
  ['an entry, then the rest of a character', 3, [65, 0xa9, 1, 9, 9, 0x83], [65]],
  ['an entry with a size of two bytes', 2, [65, ...Array(128).fill(0), 0x81, 0x02], [65]],
  ['more than there is', 6, [65, 0x8f], []],
])('behind the text of a record: %s', (_, flags, record, text) => {
  expect([...trailingEntryRemover(flags)(bytes(...record))]).toEqual(text)
})

describe('headers', () => {
  const read = async (source: Parameters<typeof buildMobi>[0]): Promise<Headers> => {
    const pdb = new PDB()
    await pdb.open(new Blob([buildMobi({ ...source, chapters: [] })]))
    return readHeaders(await pdb.loadRecord(0))
  }

  test.each([
    [9, 4, 'en-US'],
    [9, 36, 'en'],
    [20, 8, 'nn'],
    [40, 0, undefined],
  ])('language %i with region %i is %s', async (language, region, tag) => {
    const { mobi } = await read({ chapters: [], language: { language, region } })
    expect(mobi.language).toBe(tag)
  })

  test('fields behind a short header are absent', async () => {
    const { mobi, exth } = await read({ chapters: [], title: 'Old', headerLength: 224 })
    expect(mobi).toMatchObject({ trailingFlags: 0, indx: 0xffffffff })
    expect(exth?.title).toBe('Old')
  })

  // The length counts the 8 bytes of type and length too, so the entry for A has 9. Passing
  // another length makes a damaged entry.
  const entry = (type: number, text: string, length = 8 + text.length) =>
    concat(uint(type), uint(length), text)
  test.each([
    ['lists and last values', [entry(100, 'A'), entry(100, 'B'), entry(503, 'x'), entry(503, 'y')]],
    [
      'an entry without length',
      [entry(100, 'A'), entry(100, 'B'), entry(503, 'y'), entry(1, '', 0)],
    ],
    [
      'an entry past the end',
      [entry(100, 'A'), entry(100, 'B'), entry(503, 'y'), entry(503, 'z', 99)],
    ],
  ])('a description with %s', (_, entries) => {
    // The count is far too high in each case, so reading has to stop at the end of the data or at
    // the bad entry. The title y shows that a later value replaces x, and that the entry with
    // length 99 is dropped.
    const description = concat('EXTH', uint(0), uint(0xffffffff), ...entries)
    expect(getEXTH(description, 65001)).toEqual({ creator: ['A', 'B'], title: 'y' })
  })
})

test('a tag may count its values by bits or by bytes', async () => {
  const tags = [
    { tag: 1, values: 1, mask: 3 },
    { tag: 2, values: 2, mask: 12 },
  ]
  // A mask of two bits can count up to two groups directly; when both bits are set, a length in
  // bytes follows. Three values of tag 1, or three pairs of tag 2, need that second form.
  const entries = [
    { name: 'a', values: { 1: [1, 200, 30000], 2: [] } },
    { name: 'b', values: { 1: [5], 2: [6, 7] } },
    { name: 'c', values: { 1: [5, 6], 2: [1, 2, 3, 4, 5, 6] } },
  ]
  const texts = [textRecord(['x']), textRecord(['first text', 'second'])]
  const records = indexRecords(
    tags,
    entries,
    texts.map(({ record }) => record),
  )
  const { table, cncx } = await getIndexData(0, loaderOf(records))
  expect(table.map(({ name, tagMap }) => [name, Object.fromEntries(tagMap)])).toEqual(
    entries.map(({ name, values }) => [name, values]),
  )
  // The high part is the number of the text record, the low part the offset in it. The first text
  // takes 10 bytes and one for its length, so the second begins at 11.
  expect(cncx.get(0x10000 + 11)).toBe('second')
})

describe('damaged tables end', () => {
  const packed = packText(concat('some words and some more'), 'huffcdic', 0)
  const phrases = (text: Uint8Array) =>
    Array.from({ length: 300 }, () => ({ isText: false, bytes: text }))

  test.each([
    ['a phrase that contains itself', phrases(packed.records[0]!), 'damaged'],
    ['a missing phrase', [], 'damaged'],
    [
      'text that swells',
      phrases(bytes()).map(() => ({ isText: true, bytes: new Uint8Array(0x7fff) })),
      'too large',
    ],
  ])('%s', async (_, dictionary, message) => {
    // Only the code table of the packed text is kept; the phrases it leads to are replaced by the
    // damaged dictionary.
    const records = [packed.tables[0]!, ...cdicRecords(dictionary)]
    const unpack = await huffcdic({ huffcdic: 0, numHuffcdic: records.length }, loaderOf(records))
    expect(() => unpack(new Uint8Array(4096).fill(0xff))).toThrow(message)
  })

  test('contents whose entries contain each other', async () => {
    const tags = [4, 21, 22].map((tag, i) => ({ tag, values: 1, mask: 1 << i }))
    const entry = (level: number, parent: number) => ({
      name: '',
      values: { 4: [level], 21: [parent], 22: [0] },
    })
    // Entries 0 and 1 name each other as parent. Entry 0 is at the top and takes 1 as its child;
    // below 1, entry 0 is already placed and only 2 remains.
    const records = indexRecords(tags, [entry(0, 1), entry(1, 0), entry(1, 1)])
    const tree = await getNCX(0, loaderOf(records))
    expect(tree.map(({ children }) => children?.map(({ index }) => index))).toEqual([[1]])
  })

  test('an index that claims more than it holds', async () => {
    const tags = Array.from({ length: 200 }, () => ({ tag: 1, values: 255, mask: 0x7f }))
    const records = indexRecords(tags, [{ name: '', values: {} }])
    const entries = block(60_000, [
      [0, 'INDX'],
      [20, 192],
      [24, 29_000],
      [201, 0x7e, 1],
    ])
    // Each pair of bytes from here on holds 200, so all 29,000 claimed entries point to the same
    // place. With 200 tags each, that would make 5,800,000 lists of values.
    for (let i = 196; i < entries.length; i += 2) entries.set([0, 200], i)
    records[1] = entries
    await expect(getIndexData(0, loaderOf(records))).rejects.toThrow('damaged')
  })
})

test.each([
  ['a key of 16 bytes', 16, 1024],
  ['a longer key', 20, 1040],
  ['no key', 0, 0],
])('a font scrambled with %s', async (_, keyLength, scrambled) => {
  const key = new Uint8Array(keyLength).fill(0xff)
  const header = block(24, [
    [0, 'FONT'],
    [8, 2],
    [12, 24 + keyLength],
    [16, keyLength],
    [20, 24],
  ])
  // The data is all zeros and the key all 0xff, so scrambled bytes come out as 0xff and the first
  // zero marks where the scrambling ends.
  const font = await getFont(concat(header, key, new Uint8Array(2000)))
  expect(font.indexOf(0)).toBe(scrambled)
  expect(font).toHaveLength(2000)
})

test('fragments go where they belong, counting those before them', () => {
  const text = concat('[]', 'x', 'yy', 'z', 'w')
  const fragment = (insertOffset: number, offset: number, length: number) => ({
    index: 0,
    insertOffset,
    offset,
    length,
  })
  // Each insert offset counts the fragments already placed: x at 1 gives [x], yy at 2 gives [xyy],
  // z at 0 gives z[xyy], and w at 4 lands between the two y.
  const fragments = [
    fragment(101, 0, 1),
    fragment(102, 1, 2),
    fragment(100, 3, 1),
    fragment(104, 4, 1),
  ]
  const file = { offset: 100, length: 2, totalLength: text.length, fragments }
  expect(new TextDecoder().decode(assemble(file, text))).toBe('z[xywy]')
})
