import {
  BlobReader,
  BlobWriter,
  type FileEntry,
  Uint8ArrayReader,
  ZipReader,
  ZipWriter,
} from '@zip.js/zip.js/lib/zip-core-native.js'
import { damagedBackupError } from './backupValidation'

/** An opened backup. Its bytes stay in the file until an entry is read. */
export interface BackupArchive {
  /** In archive order, without folders. */
  names: string[]
  /** Rejects when the entry does not match its checksum. */
  read: (name: string) => Promise<Blob>
  /** Undefined when there is no such entry. */
  readJson: (name: string) => Promise<unknown>
}

/** Reading a small blob is mostly waiting for the browser, so several are read at once. */
export const PARALLEL_READS = 16

/** Any backup may unpack to this much, and a large one to so many times its size. */
const UNPACKED_BYTES = 256 * 1024 * 1024
const UNPACKED_RATIO = 50

/** Compresses entry by entry into a blob, which the browser may keep on disk. */
export function createArchiveWriter() {
  const writer = new ZipWriter(new BlobWriter('application/octet-stream'), { useWebWorkers: false })
  return {
    add: (name: string, content: Blob | Uint8Array) =>
      writer.add(
        name,
        content instanceof Blob ? new BlobReader(content) : new Uint8ArrayReader(content),
      ),
    finish: () => writer.close(),
  }
}

export async function openArchive(file: Blob): Promise<BackupArchive> {
  // Entry names never become paths, so whatever a book or a media file was called is accepted.
  const reader = new ZipReader(new BlobReader(file), {
    useWebWorkers: false,
    checkSignature: true,
    strictness: 'tolerant',
  })
  const listed = await reader.getEntries().catch(failAsDamaged())
  const files = listed.filter((entry): entry is FileEntry => !entry.directory)
  const unpacked = files.reduce((sum, { uncompressedSize }) => sum + uncompressedSize, 0)
  if (unpacked > Math.max(UNPACKED_BYTES, file.size * UNPACKED_RATIO)) {
    throw new Error('备份文件解压后过大')
  }
  const entries = new Map(files.map((entry) => [entry.filename, entry]))
  const read = (name: string) =>
    entries.get(name)!.getData<Blob>(new BlobWriter()).catch(failAsDamaged(name))
  return {
    names: [...entries.keys()],
    read,
    async readJson(name) {
      if (!entries.has(name)) return undefined
      return (await read(name)).text().then(JSON.parse).catch(failAsDamaged(name))
    },
  }
}

function failAsDamaged(entryName?: string) {
  return (cause: unknown): never => {
    throw damagedBackupError(entryName, cause)
  }
}
