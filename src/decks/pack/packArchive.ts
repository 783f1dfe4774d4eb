import { makeZipLoader, type ZipLoader } from '../../../engine/src/shared/files/zipLoader'
import { zstdDecompress } from './zstd'

/** The ZIP archive of a card pack. */
export interface PackArchive {
  names: string[]
  /** An entry's bytes, unpacked when they are Zstandard; null when there is no such entry. */
  read: (name: string) => Promise<Uint8Array<ArrayBuffer> | null>
}

/** Any pack may unpack to this much, and a large one to so many times its size. */
const UNPACKED_BYTES = 256 * 1024 * 1024
const UNPACKED_RATIO = 20

export async function openPackArchive(file: Blob): Promise<PackArchive> {
  const zip = await makeZipLoader(file).catch(failAsDamaged)
  const limit = Math.max(UNPACKED_BYTES, file.size * UNPACKED_RATIO)
  let unpacked = 0
  return {
    names: zip.entries.map(({ filename }) => filename),
    async read(name) {
      const bytes = await readEntry(zip, name).catch(failAsDamaged)
      unpacked += bytes?.length ?? 0
      if (unpacked > limit) throw new Error('卡包解压后过大')
      return bytes
    },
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
