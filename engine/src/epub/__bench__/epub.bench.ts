/*
 * Times opening a whole book and loading one chapter, each beside a bare version that does just
 * the unavoidable work. Every bench builds its book in setup and keeps it in its closure, so setup
 * has to finish before ours or bare runs.
 */
import { unzipSync } from 'fflate'
import type { Bench } from '../../../../scripts/bench/bench'
import { buildEpub } from '../../../../tests/fixtures/epub'
import { makeZipLoader } from '../../shared/files/zipLoader'
import { EPUB } from '../book'

/**
 * The sine makes the words look random yet come out the same on every run, so timings compare like
 * with like.
 */
const WORDS = Array.from({ length: 3000 }, (_, i) =>
  Math.sin(i + 1)
    .toString(36)
    .slice(3, 9),
)

/** About so many bytes of paragraphs, different for every seed. */
function text(bytes: number, seed: number): string {
  // Sixty words of about six letters with their spaces and tags come to some 427 characters, hence
  // the division by 430 below.
  const paragraph = (at: number) =>
    `<p>${Array.from({ length: 60 }, (_, i) => WORDS[(seed * 7919 + (at + i) * 104729) % WORDS.length]).join(' ')}</p>`
  return Array.from({ length: Math.ceil(bytes / 430) }, (_, i) => paragraph(i * 61)).join('\n')
}

const bookOf = (chapters: number, bytes: number) =>
  buildEpub({
    css: 'p { margin: 16px; font-size: large }',
    chapters: Array.from({ length: chapters }, (_, i) => ({
      title: `Chapter ${i + 1}`,
      body: text(bytes, i),
    })),
  })

function openingBench(): Bench {
  let bytes: Uint8Array<ArrayBuffer>
  let file: Blob
  // Filled by the run of open in setup; bare then inflates just the entries that opening asked
  // for.
  const opened = new Set<string>()
  const open = async () => {
    const loader = await makeZipLoader(file)
    const loadText = (name: string) => {
      opened.add(name)
      return loader.loadText(name)
    }
    await new EPUB({ ...loader, loadText }).init()
  }
  return {
    name: 'open an EPUB of 5 MB and 100 chapters (bare: inflate what opening reads)',
    async setup() {
      bytes = bookOf(100, 50_000)
      file = new Blob([bytes])
      await open()
    },
    ours: open,
    bare: () => unzipSync(bytes, { filter: ({ name }) => opened.has(name) }),
  }
}

function chapterBench(): Bench {
  let book: EPUB
  return {
    name: 'load an EPUB chapter of 200 KB (bare: read and parse it)',
    async setup() {
      book = await new EPUB(await makeZipLoader(new Blob([bookOf(1, 200_000)]))).init()
    },
    async ours() {
      await book.sections[0]!.load!()
      book.sections[0]!.unload!()
    },
    async bare() {
      const markup = (await book.loadText(book.sections[0]!.id as string)) ?? ''
      new DOMParser().parseFromString(markup, 'application/xhtml+xml')
    },
  }
}

export const benches = [openingBench(), chapterBench()]
