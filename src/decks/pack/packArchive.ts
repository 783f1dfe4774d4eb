import { makeZipLoader, type ZipLoader } from '../../../engine/src/shared/files/zipLoader'
import { zstdDecompress } from './zstd'

/** The ZIP archive of a card pack. */
export interface PackArchive {
  names: string[]
  sizeOf: (name: string) => number
  /** An entry's bytes, unpacked when they are Zstandard; null when there is no such entry. */
  read: (name: string) => Promise<Uint8Array<ArrayBuffer> | null>
}

export async function openPackArchive(file: Blob): Promise<PackArchive> {
  const zip = await makeZipLoader(file).catch(failAsDamaged)
  return {
    names: zip.entries.map(({ filename }) => filename),
    sizeOf: zip.getSize,
    read: (name) => readEntry(zip, name).catch(failAsDamaged),
  }
}

async function readEntry(zip: ZipLoader, name: string) {
  const bytes = await zip.loadBytes(name)
  if (!bytes) return null
  return zstdDecompress(bytes) ?? bytes
}

function failAsDamaged(cause: unknown): never {
  throw new Error('卡包文件不完整或已损坏', { cause })
}
