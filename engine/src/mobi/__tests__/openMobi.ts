import { buildMobi, type MobiKind, type MobiSource } from '../../../../tests/fixtures/mobi'
import { MOBI } from '../../mobi'
import type { EngineBook, EngineSection } from '../../shared/book'
import { inflateFont } from '../../shared/files/inflate'

export async function openMobi(
  source: MobiSource,
  kind?: MobiKind,
  change?: (records: Uint8Array[]) => void,
) {
  const file = new Blob([buildMobi(source, kind, change)])
  return new MOBI({ unzlib: inflateFont }).open(file)
}

/** The document that a frame would show of a section. */
export async function shownDocument(section: EngineSection | undefined): Promise<Document> {
  const response = await fetch(await section!.load!())
  const type = response.headers.get('content-type') as DOMParserSupportedType
  return new DOMParser().parseFromString(await response.text(), type)
}

/** Where a link of the book leads: the shown document and the place in it. */
export async function follow(book: EngineBook, href: string) {
  const target = await book.resolveHref(href)
  const doc = await shownDocument(book.sections[target!.index])
  const { anchor } = target!
  return { index: target!.index, doc, place: typeof anchor === 'function' ? anchor(doc) : anchor }
}
