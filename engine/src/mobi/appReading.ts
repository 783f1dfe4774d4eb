import { toDataUrl } from '../shared/files/dataUrl'
import { decodeCharacterReferences } from '../shared/markup/characterReferences'
import { textWithBlockBreaks } from '../shared/text/blockBreaks'
import { MOBI } from './opener'
import { decoderOf } from './records/codePages'
import { type Headers, readHeaders } from './records/headers'
import { PDB } from './records/pdb'
import { isPresent } from './structure'

export interface MobiHead {
  title: string
  /** Empty when the book names none. */
  author: string
  /** The cover as a data URL, or empty. */
  coverUrl: string
  encrypted: boolean
}

/** What the shelf needs to know of a book that is being imported; its text is not touched. */
export async function readMobiHead(bytes: BlobPart): Promise<MobiHead> {
  const pdb = new PDB()
  await pdb.open(new Blob([bytes]))
  const headers = readHeaders(await pdb.loadRecord(0))
  const { mobi, exth, palmdoc } = headers
  return {
    title: decodeCharacterReferences(exth?.title || decoderOf(mobi.encoding).decode(mobi.title)),
    author: decodeCharacterReferences(exth?.creator?.[0] ?? ''),
    coverUrl: await readCover(pdb, headers),
    encrypted: palmdoc.encryption !== 0,
  }
}

/** The text of the whole book, chapter by chapter, exactly as the reader shows it. */
export async function extractMobiText(
  bytes: BlobPart,
): Promise<{ text: string; sectionCount: number }> {
  const book = await new MOBI().open(new Blob([bytes]))
  try {
    const texts: string[] = []
    for (const section of book.sections) {
      if (section.linear === 'no') continue
      const { body } = await section.createDocument!()
      const text = body ? textWithBlockBreaks(body) : ''
      if (text.trim()) texts.push(text)
    }
    return { text: texts.join('\n\n'), sectionCount: book.sections.length }
  } finally {
    book.destroy()
  }
}

async function readCover(pdb: PDB, { mobi, exth }: Headers): Promise<string> {
  const index = [exth?.coverOffset, exth?.thumbnailOffset].find(isPresent)
  if (index === undefined) return ''
  try {
    const picture = await pdb.loadRecord(mobi.resourceStart + index)
    return await toDataUrl(new Blob([picture], { type: pictureType(picture) }))
  } catch {
    return ''
  }
}

function pictureType([first, second]: Uint8Array): string {
  if (first === 0xff && second === 0xd8) return 'image/jpeg'
  if (first === 0x89 && second === 0x50) return 'image/png'
  if (first === 0x47 && second === 0x49) return 'image/gif'
  return 'application/octet-stream'
}
