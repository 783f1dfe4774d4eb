/*
 * Helpers for tests that need an opened book: the fixture is built, wrapped in a blob, read by the
 * zip loader and passed through `EPUB.init`, so parsing runs on a real archive.
 */
import {
  buildEpub,
  type EntryChanges,
  type EpubSource,
  epubEntries,
} from '../../../../tests/fixtures/epub'
import { makeZipLoader } from '../../shared/files/zipLoader'
import { EPUB } from '../book'

export async function openEpub(source: EpubSource, changes?: EntryChanges): Promise<EPUB> {
  const loader = await makeZipLoader(new Blob([buildEpub(source, changes)]))
  return new EPUB(loader).init()
}

/** An entry of the book with one piece of its text replaced. */
export function edited(
  source: EpubSource,
  name: string,
  from: string | RegExp,
  to: string,
): EntryChanges {
  const text = epubEntries(source)[name] as string
  const changed = text.replace(from, to)
  // A pattern that matches nothing would leave the test running on an unchanged book, so it fails
  // here.
  if (changed === text) throw new Error(`${name} holds no ${from}`)
  return { [name]: changed }
}

export const PACKAGE = 'OEBPS/package.opf'

/** Chapters that hold only their titles. */
export function titled(...titles: string[]): EpubSource {
  return { chapters: titles.map((title) => ({ title, body: `<p>${title}</p>` })) }
}
