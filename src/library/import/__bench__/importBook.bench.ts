/*
 * Measures `importBook` on a large EPUB and a large TXT, each against a bare counterpart that does
 * little more than store the same bytes. `setup` builds the input into the shared `file`, which
 * both sides then read, so it has to finish before either runs. `teardown` empties the tables that
 * hold the books.
 */
import { zipSync } from 'fflate'
import type { Bench } from '../../../../scripts/bench/bench'
import { epubEntries } from '../../../../tests/fixtures/epub'
import { pngImage } from '../../../../tests/fixtures/image'
import { bareTransaction } from '../../../db/__bench__/bareTransaction'
import { db } from '../../../db/database'
import { importBook } from '../importBook'

const MEGABYTE = 1024 * 1024
const LINE = 'It was the best of times, it was the “worst” of times, it was the age of wisdom.\r\n'

let file: File
let copies = 0

/** Each round gets its own title, or it would end as a duplicate. */
const importCopy = (format: 'epub' | 'txt') =>
  importBook(file, format, { amend: (metadata) => ({ ...metadata, title: `Copy ${copies++}` }) })

function storeBare(bytes: ArrayBuffer) {
  return bareTransaction('readwrite', ['books'], ([books]) =>
    books!.add({ data: new Blob([bytes]) }),
  )
}

async function teardown(): Promise<void> {
  await Promise.all([db.books.clear(), db.bookShelf.clear()])
}

export const largeEpub: Bench = {
  name: 'import: an EPUB of 50 MB, against storing its bytes',
  rounds: 5,
  async setup() {
    const entries = epubEntries({
      chapters: Array.from({ length: 60 }, (_, at) => ({ title: `${at}`, body: `<p>${LINE}</p>` })),
      files: { 'cover.png': pngImage(900, 1200), 'film.mp4': new Uint8Array(50 * MEGABYTE) },
      cover: 'cover.png',
    })
    // `zipSync` takes bytes, not strings.
    const encoded = Object.entries(entries).map(([name, content]) => [
      name,
      typeof content === 'string' ? new TextEncoder().encode(content) : content,
    ])
    // Level 0 stores without compressing; otherwise the film, all zeros, would shrink to almost
    // nothing and the file would be far from 50 MB.
    file = new File([zipSync(Object.fromEntries(encoded), { level: 0 })], 'large.epub')
  },
  ours: () => importCopy('epub'),
  bare: async () => storeBare(await file.arrayBuffer()),
  teardown,
}

export const largeTxt: Bench = {
  name: 'import: a TXT of 5 MB, against decoding and storing it',
  async setup() {
    // `repeat` drops the fraction: 5242880 / 82 gives 63937 lines. Each curly quote takes three
    // bytes, so a line has 86 bytes and the file about 5.5 million.
    file = new File([LINE.repeat((5 * MEGABYTE) / LINE.length)], 'large.txt')
  },
  ours: () => importCopy('txt'),
  async bare() {
    const bytes = await file.arrayBuffer()
    // The text is dropped; only the time to decode it counts.
    new TextDecoder().decode(bytes)
    await storeBare(bytes)
  },
  teardown,
}
