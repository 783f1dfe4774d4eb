import { type FileEntry, Reader, ZipReader } from '@zip.js/zip.js/lib/zip-core-custom.js'
import type { MaybePromise } from '../book'
import { makeBlobReader, type ReadBytes } from './blobReader'
import { decodeText } from './decodeText'
import { inflate } from './inflate'

/** How a book reads the files it is made of, by their path from the root of its container. */
export interface BookFiles {
  /** Nothing when no file has that name. */
  loadText(name: string): MaybePromise<string | null | undefined>
  loadBlob(name: string, type?: string): MaybePromise<Blob | null | undefined>
  /** In bytes, 0 when no file has that name. */
  getSize(name: string): number
}

export interface ZipLoader extends BookFiles {
  /** In the order of the archive. */
  entries: { filename: string; uncompressedSize: number }[]
  /** Spares the detour through a blob, which costs a message to another process. */
  loadBytes(name: string): Promise<Uint8Array<ArrayBuffer>> | undefined
}

/** A few kilobytes can inflate to any size; no picture or film of a book needs more. */
const LARGEST_ENTRY = 256 * 1024 * 1024
/** Text is parsed and laid out, at many times its size; a very long novel has a quarter of this. */
const LARGEST_TEXT = 16 * 1024 * 1024

/** Reads the directory of an archive once and its files one by one, when they are asked for. */
export async function makeZipLoader(archive: Blob): Promise<ZipLoader> {
  const read = await makeBlobReader(archive)
  const entries = await readDirectory(archive, read)
  const byName = new Map(entries.map((entry) => [entry.filename, entry]))
  const load = <T>(name: string, limit: number, convert: (content: Content) => MaybePromise<T>) => {
    const entry = byName.get(name)
    return entry && readEntry(archive, read, entry, limit).then(convert)
  }
  return {
    entries,
    loadText: (name) =>
      load(name, LARGEST_TEXT, async (content) => decodeText(await toBytes(content))),
    loadBytes: (name) => load(name, LARGEST_ENTRY, toBytes),
    loadBlob: (name, type) => load(name, LARGEST_ENTRY, (content) => new Blob([content], { type })),
    getSize: (name) => byName.get(name)?.uncompressedSize ?? 0,
  }
}

type Content = Blob | Uint8Array<ArrayBuffer>

async function toBytes(content: Content): Promise<Uint8Array<ArrayBuffer>> {
  return content instanceof Blob ? new Uint8Array(await content.arrayBuffer()) : content
}

async function readDirectory(archive: Blob, read: ReadBytes): Promise<FileEntry[]> {
  class ArchiveReader extends Reader<Blob> {
    override size = archive.size
    override readUint8Array(index: number, length: number) {
      return read(index, index + length)
    }
  }
  try {
    const reader = new ZipReader(new ArchiveReader(archive), { strictness: 'tolerant' })
    return (await reader.getEntries()).filter((entry): entry is FileEntry => !entry.directory)
  } catch (error) {
    throw new Error('The book file is incomplete or damaged', { cause: error })
  }
}

const HEADER_LENGTH = 30
/** Room for what most packers add to the header, so that one read brings header and data together. */
const USUAL_EXTRA = 64
const STORED = 0
const DEFLATED = 8

/** The library's own reading of an entry costs several times the inflating, chapter after chapter. */
async function readEntry(
  archive: Blob,
  read: ReadBytes,
  entry: FileEntry,
  limit: number,
): Promise<Content> {
  const { filename, rawFilename, offset, compressedSize, compressionMethod, encrypted } = entry
  if (encrypted || (compressionMethod !== STORED && compressionMethod !== DEFLATED)) {
    throw new Error(`${filename} is packed in a way that cannot be read`)
  }
  const isStored = compressionMethod === STORED
  const size = isStored ? compressedSize : entry.uncompressedSize
  if (size > limit) throw new Error(`${filename} is too large`)
  const likelyEnd = offset + HEADER_LENGTH + rawFilename.length + USUAL_EXTRA + compressedSize
  const bytes = await read(offset, isStored ? offset + HEADER_LENGTH : likelyEnd)
  const header = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  if (bytes.length < HEADER_LENGTH || header.getUint32(0) !== 0x504b0304) {
    throw new Error(`${filename} is damaged`)
  }
  const start = HEADER_LENGTH + header.getUint16(26, true) + header.getUint16(28, true)
  const end = start + compressedSize
  if (offset + end > archive.size) throw new Error(`${filename} is damaged`)
  if (isStored) return archive.slice(offset + start, offset + end)
  const isWhole = end <= bytes.length
  return unpack(
    entry,
    isWhole ? bytes.subarray(start, end) : await read(offset + start, offset + end),
  )
}

async function unpack(
  { filename, uncompressedSize }: FileEntry,
  packed: Uint8Array<ArrayBuffer>,
): Promise<Uint8Array<ArrayBuffer>> {
  const content = new Uint8Array(uncompressedSize)
  let length = 0
  try {
    await inflate(packed, (piece) => {
      content.set(piece, length)
      length += piece.length
    })
  } catch (error) {
    throw new Error(`${filename} is damaged`, { cause: error })
  }
  if (length < uncompressedSize) throw new Error(`${filename} is damaged`)
  return content
}
