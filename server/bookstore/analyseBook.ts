/*
 * Works out what the store tells about a book from the bytes of its EPUB. Setting up the DOM and
 * opening the dictionary happen once, and the function returned then serves any number of books.
 * For each it reads the package for metadata and cover, and the sections for the text. The words
 * of the sections kept by the body filter give the word count, difficulty and fingerprint.
 */
import { JSDOM } from 'jsdom'
import { EPUB } from '../../engine/src/epub'
import { makeZipLoader } from '../../engine/src/shared/files/zipLoader'
import { loadNodeSqlite } from '../../scripts/nodeSqlite'
import { UNKNOWN_AUTHOR } from '../../src/db/books/bookFiles'
import { headwordLemmas } from '../../src/dictionary/worker/lookup'
import { prepareQueries } from '../../src/dictionary/worker/queries'
import { collapseSpaces } from '../../src/utils/text/collapseSpaces'
import { filterBodySections } from '../../src/vocab/book/bodyFilter'
import { computeBookDifficulty } from '../../src/vocab/book/bookDifficulty'
import { readEpubSections } from '../../src/vocab/book/epubSections'
import { ANALYZER_VERSION, countLemmas } from '../../src/vocab/book/lemmaProfile'
import { buildBookFingerprint, encodeBookFingerprint } from '../../src/vocab/bookFingerprint'
import type { CocaFrequencyTable } from '../../src/vocab/cocaFrequency'
import type { BookFacts } from './stock'

export type BookAnalyser = (
  epub: Uint8Array<ArrayBuffer>,
) => Promise<{ facts: BookFacts; cover?: Uint8Array }>

/**
 * Reads books with the app's own engine and analysis, so the store's figures are those of the book
 * page. The engine needs a DOM, which this puts among the process's globals.
 */
export async function createBookAnalyser(
  dictionary: Uint8Array,
  table: CocaFrequencyTable,
): Promise<BookAnalyser> {
  const { DOMParser, XMLSerializer, Node, NodeFilter } = new JSDOM().window
  // The imports above have been evaluated by now, so these globals reach only code that looks them
  // up when it is called.
  Object.assign(globalThis, { DOMParser, XMLSerializer, Node, NodeFilter })
  const queries = prepareQueries((await loadNodeSqlite()).openBytes(dictionary))
  const lemmatizeTokens = async (tokens: string[]) => headwordLemmas(queries, tokens)

  return async (epub) => {
    const { metadata, cover } = await readPackage(epub)
    // slice() gives a buffer of exactly the book's length. A view's own buffer can be larger: 200
    // bytes viewed within 8192 would hand over all 8192.
    const { sections, creators } = await readEpubSections(epub.slice().buffer)
    const texts = filterBodySections(sections, creators).kept.map(({ text }) => text)
    const { totalTokens, lemmaFreq } = await countLemmas(texts, { table, lemmatizeTokens })
    const { level, requiredVocab } = computeBookDifficulty(lemmaFreq, table)
    const profile = { lemmaFreq, analyzerVersion: ANALYZER_VERSION }
    // The title may stay empty here; for a file from the folder, buildStock.ts puts the file's
    // name in its place. A level of 0 leaves both the difficulty and the fingerprint without a
    // value.
    const facts: BookFacts = {
      title: metadata.title[0]?.value ?? '',
      author: creators[0] || UNKNOWN_AUTHOR,
      description: plainText(metadata.description?.value ?? ''),
      subjects: metadata.subject.map(({ value }) => value),
      identifiers: metadata.identifier.map(({ value }) => value),
      wordCount: totalTokens,
      difficulty: level > 0 ? { level, requiredVocab } : null,
      // A book without English words has no coverage, rather than one of 0 %.
      fingerprint: level > 0 ? encodeBookFingerprint(buildBookFingerprint(profile, table)) : '',
      coverType: cover?.type,
    }
    return { facts, cover: cover && new Uint8Array(await cover.arrayBuffer()) }
  }
}

async function readPackage(epub: Uint8Array<ArrayBuffer>) {
  const book = await new EPUB(await makeZipLoader(new Blob([epub]))).init()
  try {
    const cover = await book.getCover()
    // The type is later sent along with the picture. "image/jpeg" and "image/svg+xml" pass; a
    // cover with an empty type or with parameters after it counts as no cover.
    const isPicture = /^image\/[\w.+-]+$/.test(cover?.type ?? '')
    return { metadata: book.parsedMetadata, cover: isPicture ? cover : undefined }
  } finally {
    book.destroy()
  }
}

/** Descriptions often carry markup. */
function plainText(markup: string): string {
  // Parsing and taking the text drops the tags: "<b>Wet</b>" becomes "Wet".
  return collapseSpaces(JSDOM.fragment(markup).textContent ?? '')
}
