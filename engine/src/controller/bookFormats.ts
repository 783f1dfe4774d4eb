/*
 * Picks the reader for a file, trying the cheap marks at its start before the declared type and
 * the name. The order matters, because several formats share the ZIP container and the first match
 * wins.
 */
import { EPUB } from '../epub'
import { isMOBI, MOBI } from '../mobi/opener'
import type { EngineBook } from '../shared/book'
import { readMark } from '../shared/files/blobReader'
import { inflateFont } from '../shared/files/inflate'
import { makeZipLoader } from '../shared/files/zipLoader'
import { makeTxtBook, TXT_PAYLOAD_MIME } from '../txt/book'

/** Opens a book by its first bytes and its type; the app's files have no names that would help. */
export async function openBookFile(file: File): Promise<EngineBook> {
  const { name, type } = file
  if (!file.size) throw new Error('File not found')
  // Five characters cover "%PDF-" exactly; the ZIP mark has only four, hence the comparison by
  // prefix.
  const start = await readMark(file, 0, 5)
  if (start.startsWith('PK\x03\x04')) {
    if (type === 'application/vnd.comicbook+zip' || name.endsWith('.cbz')) {
      return (await import('../comic-book')).makeComicBook()
    }
    if (type === 'application/x-zip-compressed-fb2' || /\.(fb2\.zip|fbz)$/.test(name)) {
      return (await import('../fb2')).makeFB2()
    }
    // Any other ZIP archive is taken for an EPUB, so the more specific kinds have to be ruled out
    // above.
    return new EPUB(await makeZipLoader(file)).init()
  }
  if (start === '%PDF-') return (await import('../pdf')).makePDF()
  if (type === TXT_PAYLOAD_MIME) return makeTxtBook(file)
  if (await isMOBI(file)) {
    return new MOBI({ unzlib: inflateFont }).open(file)
  }
  if (type === 'application/x-fictionbook+xml' || name.endsWith('.fb2')) {
    return (await import('../fb2')).makeFB2()
  }
  throw new Error('File type not supported')
}
