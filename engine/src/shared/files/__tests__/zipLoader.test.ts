/*
 * Builds archives in memory with fflate and reads them back through `makeZipLoader`. The tests
 * cover lookup by name, text encodings, and archives whose directory or length does not match
 * their contents. The shared `archive` stays unchanged, and damaged versions are made from copies.
 */
import { strToU8, type Zippable, zipSync } from 'fflate'
import { afterEach, expect, test, vi } from 'vitest'
import { makeZipLoader } from '../zipLoader'

afterEach(() => {
  vi.unstubAllGlobals()
})

/**
 * Four characters but five bytes in UTF-8, because "é" takes two: 50,000 repeats give the 250,000
 * bytes expected of `getSize`.
 */
const text = 'Thé '.repeat(50_000)
const files: Zippable = {
  'stored.txt': [strToU8('kept as it is'), { level: 0 }],
  'a folder/long text.txt': strToU8(text),
}
const archive = zipSync(files)

test.each([
  ['small', 0],
  ['large', 17],
])('reads files of a %s archive by name, packed or not', async (_, megabytes) => {
  const film = new Uint8Array(megabytes * 1024 * 1024)
  // The film is stored unpacked, so the large archive really exceeds 16 MiB and is not shrunk by
  // its zeros.
  const bytes = zipSync({ ...files, film: [film, { level: 0 }] })
  const loader = await makeZipLoader(new Blob([bytes]))
  expect(loader.entries.map((entry) => entry.filename)).toEqual([
    'stored.txt',
    'a folder/long text.txt',
    'film',
  ])
  expect(await loader.loadText('stored.txt')).toBe('kept as it is')
  expect(await loader.loadText('a folder/long text.txt')).toBe(text)
  const blob = await loader.loadBlob('stored.txt', 'text/plain')
  expect([blob?.type, await blob?.text()]).toEqual(['text/plain', 'kept as it is'])
  expect(loader.getSize('a folder/long text.txt')).toBe(250_000)
  expect([loader.loadText('none'), loader.loadBlob('none'), loader.getSize('none')]).toEqual([
    undefined,
    undefined,
    0,
  ])
})

test('reads texts in the encoding they are in', async () => {
  const bytes = (text: string) => Uint8Array.from(text, (character) => character.charCodeAt(0))
  // "é" is the single byte E9 in windows-1252. In the torn text that byte follows a UTF-8 mark and
  // begins a sequence that never completes, so it is read as the replacement character.
  const archive = zipSync({
    'utf-16': bytes('\xff\xfeT\0h\0\xe9\0'),
    named: bytes('<?xml version="1.0" encoding="windows-1252"?>Th\xe9'),
    // Some name an encoding that they are not in.
    misnamed: strToU8('<?xml version="1.0" encoding="windows-1252"?>Thé'),
    torn: bytes('\xef\xbb\xbfTh\xe9'),
  })
  const { loadText } = await makeZipLoader(new Blob([archive]))
  const texts = ['utf-16', 'named', 'misnamed', 'torn'].map(async (name) => loadText(name))
  const ends = (await Promise.all(texts)).map((text) => text?.replace(/^<.*>/, ''))
  expect(ends).toEqual(['Thé', 'Thé', 'Thé', 'Th\ufffd'])
})

/** The archive with another size written into its directory for the long text. */
function claimingSize(size: number): Uint8Array<ArrayBuffer> {
  const bytes = archive.slice()
  const view = new DataView(bytes.buffer)
  // The archive has no comment, so the directory's offset stands six bytes before the end.
  const directory = view.getUint32(bytes.length - 6, true)
  // Skips the first record: 46 fixed bytes and the ten of its name.
  const secondRecord = directory + 46 + 'stored.txt'.length
  view.setUint32(secondRecord + 24, size, true)
  return bytes
}

// The true size is 250,000 bytes, so the claims lie below it, far beyond it and a little above it.
test.each([
  ['inflates to more than it says', claimingSize(1000)],
  ['is too large to hold', claimingSize(2 ** 30)],
  ['ends early', claimingSize(300_000)],
])('refuses a file that %s, with and without help of the platform', async (_, bytes) => {
  for (const inflater of [DecompressionStream, undefined]) {
    // Set before the loaders are made, so both the platform's inflater and the way without it are
    // tried.
    vi.stubGlobal('DecompressionStream', inflater)
    // The intact archive must still load, or the refusal below would prove nothing.
    const whole = await makeZipLoader(new Blob([archive]))
    expect(await whole.loadText('a folder/long text.txt')).toBe(text)
    const loader = await makeZipLoader(new Blob([bytes]))
    // The async wrapper turns an error thrown at once into a rejection, so either kind of failure
    // passes.
    await expect(async () => loader.loadText('a folder/long text.txt')).rejects.toThrow(
      'a folder/long text.txt is',
    )
  }
})

test('refuses an archive that was cut short', async () => {
  // Thirty bytes are more than the 22 of the closing record, so the directory can no longer be
  // located.
  await expect(makeZipLoader(new Blob([archive.slice(0, -30)]))).rejects.toThrow('incomplete')
})
