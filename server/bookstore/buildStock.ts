/** A program of its own, which keeps seconds of analysis and a DOM out of the server's process. */

import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { basename, join } from 'node:path'
import { buildDemoBooks, buildStoreBooks, type OwnBook } from '../../scripts/ownBooks'
import { DICTIONARY_FOLDER } from '../../scripts/prepare.mjs'
import { errorMessage } from '../../src/utils/errorMessage'
import { foldAlnum } from '../../src/utils/text/foldText'
import { dateKey } from '../../src/utils/time/days'
import { ANALYZER_VERSION } from '../../src/vocab/book/lemmaProfile'
import { FINGERPRINT_FORMAT_VERSION, wordlistHash } from '../../src/vocab/bookFingerprint'
import type { CocaFrequencyTable } from '../../src/vocab/cocaFrequency'
import { replaceFile } from '../dataFile'
import type { BookAnalyser } from './analyseBook'
import { classifyBook } from './classifyBook'
import type { BookFacts, Stock, StockedBook, StockOptions } from './stock'

/**
 * JSON leaves out an undefined booksFolder, so it is simply absent here and no folder is listed.
 */
const { cacheFolder, booksFolder }: StockOptions = JSON.parse(process.argv[2]!)
const dictionary = readFileSync(join(DICTIONARY_FOLDER, 'dict.sqlite'))
const tableText = readFileSync(join(DICTIONARY_FOLDER, 'coca-frequency.json'), 'utf8')
/**
 * Without a prototype, a word such as "constructor" finds nothing unless the table itself has it.
 */
const table: CocaFrequencyTable = Object.setPrototypeOf(JSON.parse(tableText), null)
/**
 * Goes out with the stock and also into each cache name, so another dictionary, table or analyser
 * version makes every book be analysed again.
 */
const meta = {
  formatVersion: FINGERPRINT_FORMAT_VERSION,
  analyzerVersion: ANALYZER_VERSION,
  wordlistHash: wordlistHash(table),
  dictSha256: sha256(dictionary),
  cocaSha256: sha256(tableText),
}
/**
 * Set by the first book that the cache lacks. It has to be declared above the loops, since they
 * run at once and the functions below use it.
 */
let analyse: BookAnalyser | undefined

mkdirSync(cacheFolder, { recursive: true })
const books: StockedBook[] = []
// A failure here is not caught: it ends the program before anything is sent, and the loader
// rejects. A bad file from the folder costs only that file.
for (const book of [...buildDemoBooks(), ...buildStoreBooks()]) books.push(await stockOwnBook(book))
for (const file of listEpubFiles(booksFolder)) {
  try {
    books.push(await stockFile(file))
  } catch (error) {
    console.warn(`[bookstore] Skipped ${basename(file)}: ${errorMessage(error)}`)
  }
}
// Exits in the callback, once the message has been handed over; an exit right after send could
// lose it.
process.send?.({ meta, books } satisfies Stock, () => process.exit())

async function stockOwnBook({ epub, ...description }: OwnBook): Promise<StockedBook> {
  const { facts, stem } = await recallFacts(epub)
  const epubFile = `${stem}.epub`
  // The name comes from a digest of the bytes, so a file already there has the same content.
  if (!existsSync(epubFile)) replaceFile(epubFile, epub)
  return stockBook(epubFile, stem, facts, { ...description, source: 'Vantrel', sourceUrl: '' })
}

async function stockFile(file: string): Promise<StockedBook> {
  const { facts, stem } = await recallFacts(new Uint8Array(readFileSync(file)))
  const name = basename(file).replace(/\.epub$/i, '')
  // The digest keeps names apart that fold alike, and all of them from the ids of our own books.
  const id = `${foldAlnum(name).replaceAll(' ', '-')}-${sha256(basename(file)).slice(0, 6)}`
  const description = { id, tags: [], blurb: facts.description, ...classifyBook(facts) }
  // The entry points at the file in its own folder; unlike our own books, it is not copied to the
  // cache.
  return stockBook(file, stem, { ...facts, title: facts.title || name }, description)
}

function stockBook(
  epubFile: string,
  stem: string,
  { title, author, wordCount, difficulty, fingerprint, coverType }: BookFacts,
  description: Omit<OwnBook, 'epub'> & { source: string; sourceUrl: string },
): StockedBook {
  const { size, mtimeMs } = statSync(epubFile)
  // For our own books this is the day on which the cached copy was written, so emptying the cache
  // renews it.
  const file = { epubBytes: size, addedAt: dateKey(mtimeMs) }
  return {
    entry: { ...description, ...file, title, subtitle: '', author, wordCount, difficulty },
    fingerprint,
    epubFile,
    cover: coverType ? { file: `${stem}.cover`, type: coverType } : undefined,
  }
}

/** From the cache, where a book's files are named by its bytes and by what it was analysed with. */
async function recallFacts(epub: Uint8Array<ArrayBuffer>) {
  // 24 hex digits of a digest over the analysis versions and the book's bytes. Renaming a file
  // therefore keeps its cached facts, and changing it does not.
  const stem = join(cacheFolder, sha256(JSON.stringify(meta) + sha256(epub)).slice(0, 24))
  if (!existsSync(`${stem}.json`)) {
    analyse ??= await (await import('./analyseBook')).createBookAnalyser(dictionary, table)
    const { facts, cover } = await analyse(epub)
    // The cover goes first because the JSON file marks the work as done. If the program stops
    // between the two, the next run analyses the book again.
    if (cover) replaceFile(`${stem}.cover`, cover)
    replaceFile(`${stem}.json`, JSON.stringify(facts))
  }
  // Read back even when just written, so a new book and a cached one yield the same facts.
  const facts: BookFacts = JSON.parse(readFileSync(`${stem}.json`, 'utf8'))
  return { facts, stem }
}

/**
 * A missing or unreadable folder gives an empty list, so the store still opens with our own books.
 */
function listEpubFiles(folder: string | undefined): string[] {
  if (!folder) return []
  try {
    const names = readdirSync(folder).filter((name) => /\.epub$/i.test(name))
    return names.sort().map((name) => join(folder, name))
  } catch (error) {
    console.warn(`[bookstore] The folder of books cannot be read: ${errorMessage(error)}`)
    return []
  }
}

function sha256(content: string | Uint8Array): string {
  return createHash('sha256').update(content).digest('hex')
}
