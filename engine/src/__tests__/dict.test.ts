/*
 * Runs the two dictionary readers on small files built in memory. dictZip packs a text into
 * separately compressed chunks behind a gzip header, and starIndex writes binary index entries.
 * The tests load data and index, look words up, and then feed in damaged files that must be
 * rejected.
 */
import { deflateSync, inflateSync } from 'fflate'
import { expect, test } from 'vitest'
import { DictdDict, StarDict } from '../dict'

const CHUNK = 10
const encoder = new TextEncoder()
const littleEndian = (value: number) => [value & 255, value >> 8]
const bigEndian = (value: number) =>
  [value >>> 24, value >> 16, value >> 8, value].map((n) => n & 255)

function dictZip(text: string, { flags = 4 + 2 + 8 + 16, id = 'RA', name = 'words\0' } = {}): Blob {
  const data = encoder.encode(text)
  const chunks: Uint8Array<ArrayBuffer>[] = []
  for (let start = 0; start < data.length; start += CHUNK) {
    // Each chunk is compressed on its own, so it can be inflated without the ones before it. The
    // 30 characters of TEXT make three chunks.
    chunks.push(new Uint8Array(deflateSync(data.slice(start, start + CHUNK))))
  }
  // Two bytes per number: version, chunk length, chunk count, then the compressed size of each
  // chunk, from which a reader can add up where a chunk starts.
  const field = [1, CHUNK, chunks.length, ...chunks.map(({ length }) => length)].flatMap(
    littleEndian,
  )
  const extra = [...encoder.encode(id), ...littleEndian(field.length), ...field]
  const header = [31, 139, 8, flags, 0, 0, 0, 0, 0, 0, ...littleEndian(extra.length), ...extra]
  // Name, comment and the two bytes of the header checksum come between the extra field and the
  // data, so they shift the first chunk. With flags of 4 they are left out.
  const texts = flags & 8 ? [`${name}comment\0`, new Uint8Array(2)] : []
  return new Blob([new Uint8Array(header), ...texts, ...chunks, 'trailer'])
}

const TEXT = '0123456789abcdefghijABCDEFGHIJ'

function counting() {
  const count = { chunks: 0 }
  const inflate = (chunk: Uint8Array) => {
    count.chunks += 1
    return inflateSync(chunk)
  }
  return { count, inflate }
}

test('a dictd dictionary inflates only the chunks of an entry', async () => {
  const dict = new DictdDict()
  const { count, inflate } = counting()
  await dict.loadDict(dictZip(TEXT), inflate)
  // Offset and size are base64 digits: F and K mean 5 and 10, d and B mean 29 and 1, AA and e mean
  // 0 and 30.
  await dict.loadIdx(new Blob(['Apple\tF\tK\napple\td\tB\tmore\nbee\tA\tA\nzoo\tAA\te\n']))
  const read = async (query: string) => {
    const found = await dict.lookup(query)
    return Promise.all(
      found.map(async ({ word, data: [type, bytes] }) => [
        word,
        type,
        new TextDecoder().decode(await bytes),
      ]),
    )
  }
  expect(await read('APPLE')).toEqual([
    ['Apple', 'm', '56789abcde'],
    ['apple', 'm', 'J'],
  ])
  // Bytes 5 to 14 touch the first two chunks and byte 29 the third, which makes three. An entry
  // that inflated the whole file would count more.
  expect(count.chunks).toBe(3)
  expect(await read('bee')).toEqual([['bee', 'm', '']])
  expect(await read('zoo')).toEqual([['zoo', 'm', TEXT]])
  expect(await read('cat')).toEqual([])
})

function starIndex(entries: [string, ...number[]][]): Blob {
  return new Blob(
    entries.flatMap(([word, ...numbers]) => [
      `${word}\0`,
      new Uint8Array(numbers.flatMap(bigEndian)),
    ]),
  )
}

test('a StarDict dictionary answers words and synonyms', async () => {
  const dict = new StarDict()
  await expect(dict.lookup('a')).rejects.toThrow('not loaded')
  // The value may itself contain "=", and lines may end in a carriage return that must not end up
  // in the value.
  await dict.loadIfo(new Blob(['StarDict\nbookname=a=b\r\nsametypesequence=h\r\n']))
  await dict.loadDict(dictZip(TEXT, { flags: 4 }), inflateSync)
  await dict.loadIdx(
    starIndex([
      ['bee', 0, 2],
      ['Été', 12, 3],
    ]),
  )
  await dict.loadSyn()
  // A synonym holds the position of its word in the index, so 0 is "bee". The repeated entry is
  // kept and gives the word twice.
  await dict.loadSyn(
    starIndex([
      ['insect', 0],
      ['insect', 0],
      ['summer', 1],
    ]),
  )
  expect(await dict.lookup('été')).toEqual([{ word: 'Été', data: [['h', encoder.encode('cde')]] }])
  expect((await dict.synonyms('Insect')).map(({ word }) => word)).toEqual(['bee', 'bee'])
  expect(dict.ifo.bookname).toBe('a=b')
  dict.ifo.sametypesequence = 'mh'
  await expect(dict.lookup('bee')).rejects.toThrow()
})

test.each([
  ['Not a DictZip file', new Blob(['PK plain text file'])],
  ['Missing FEXTRA flag', dictZip(TEXT, { flags: 8 })],
  ['Subfield ID should be RA', dictZip(TEXT, { id: 'XX' })],
  ['Header too long', dictZip(TEXT, { name: 'x'.repeat(600) })],
])('%s', async (message, file) => {
  await expect(new DictdDict().loadDict(file, inflateSync)).rejects.toThrow(message)
})

test('damaged indexes and entries outside the data are errors', async () => {
  const dict = new StarDict()
  // 255 letters are the longest word accepted; one more is an error.
  await dict.loadIdx(starIndex([['x'.repeat(255), 0, 1]]))
  await expect(dict.loadIdx(starIndex([['x'.repeat(256), 0, 1]]))).rejects.toThrow('Word too big')
  await expect(dict.loadIdx(starIndex([['x', 0]]))).rejects.toThrow()
  await expect(new DictdDict().loadIdx(new Blob(['word\tA']))).rejects.toThrow()
  await dict.loadDict(dictZip(TEXT), inflateSync)
  await dict.loadIfo(new Blob(['sametypesequence=m']))
  // Starts inside the 30 bytes of data but would run to 115. The index loads without complaint,
  // and the error comes with the lookup.
  await dict.loadIdx(starIndex([['x', 25, 90]]))
  await expect(dict.lookup('x')).rejects.toThrow('beyond')
})
