/*
 * Maps SQLite's file calls onto a fixed set of origin-private files, each with a header of
 * DATA_OFFSET bytes that names the path it holds. Opening the pool reads these headers into a map
 * from path to handle; a handle missing from that map is free. From then on the engine's calls run
 * synchronously: xOpen ties a file id to a handle, and reads, writes and the rest go through that
 * id, shifted past the header. Callers can also fill, rename and measure held files by name, or
 * copy one without opening the pool.
 */
import * as SQLite from 'wa-sqlite/src/sqlite-constants.js'
import {
  DATA_OFFSET,
  heldPath,
  type PoolFileHandle,
  readPoolHeader,
  type SyncAccessHandle,
  writePoolHeader,
} from './poolHeader'

/**
 * The pool never grows after opening, so this also bounds how many paths a new pool can hold at
 * once, temporary files included.
 */
const INITIAL_CAPACITY = 6
const WRITE_CHUNK_BYTES = 8 * 1024 * 1024
const DATABASE_FLAGS =
  SQLite.SQLITE_OPEN_MAIN_DB | SQLite.SQLITE_OPEN_READWRITE | SQLite.SQLITE_OPEN_CREATE

/**
 * SQLite's file layer over the origin-private file system. Opening a file there is asynchronous
 * and the engine can't wait, so the pool opens all its files once and lends them to paths. The
 * handles are exclusive: a second tab can't open the pool.
 */
export class DictOpfsPool {
  readonly name = 'DictOpfsPool'
  readonly mxPathName = 1024

  /**
   * Every opened handle, held or free; only close() takes any out.
   */
  readonly #files: SyncAccessHandle[] = []
  readonly #held = new Map<string, SyncAccessHandle>()
  /**
   * The flags and path stay here because xClose gets nothing but the id.
   */
  readonly #open = new Map<number, { path: string; flags: number; file: SyncAccessHandle }>()

  /** Opens every file of the directory, after filling it if it is empty. */
  static async open(directoryPath: string): Promise<DictOpfsPool> {
    const directory = await openDirectory(directoryPath)
    const pool = new DictOpfsPool()
    try {
      for await (const entry of directory.values()) {
        if (entry.kind === 'file') await pool.#adopt(entry)
      }
      const missing = pool.#files.length === 0 ? INITIAL_CAPACITY : 0
      for (let i = 0; i < missing; i++) {
        await pool.#adopt(await directory.getFileHandle(randomName(), { create: true }))
      }
      return pool
    } catch (error) {
      // The handles opened so far are exclusive, so leaving them open would block the next
      // attempt.
      pool.close()
      throw error
    }
  }

  close(): void {
    // Emptying the list while closing makes a second close() harmless.
    for (const file of this.#files.splice(0)) file.close()
    this.#held.clear()
    this.#open.clear()
  }

  hasFile(name: string): boolean {
    return this.#held.has(toPath(name))
  }

  /** The size of a held file, or -1. */
  fileDataSize(name: string): number {
    const file = this.#held.get(toPath(name))
    return file ? file.getSize() - DATA_OFFSET : -1
  }

  paths(): string[] {
    return [...this.#held.keys()]
  }

  /** An empty file, with the flags of a main database, without which the next start frees it. */
  createFile(name: string): void {
    this.#hold(toPath(name), DATABASE_FLAGS)
  }

  renameFile(name: string, newName: string): void {
    const file = this.#heldFile(name)
    writePoolHeader(file, toPath(newName), DATABASE_FLAGS)
    // Deleting before setting keeps the entry when both names lead to the same path.
    this.#held.delete(toPath(name))
    this.#held.set(toPath(newName), file)
  }

  readFileStart(name: string, length: number): Uint8Array {
    const bytes = new Uint8Array(length)
    // A file shorter than asked gives a shorter array: 40 stored bytes for a length of 100 return
    // 40.
    return bytes.subarray(0, this.#heldFile(name).read(bytes, { at: DATA_OFFSET }))
  }

  /** What was in the file behind these bytes is cut off. */
  writeFileBytes(name: string, bytes: Uint8Array, offset = 0): void {
    const file = this.#heldFile(name)
    // 20 MiB go out as 8, 8 and 4 MiB. Empty input skips the loop and only cuts the file at the
    // offset.
    for (let done = 0; done < bytes.length; done += WRITE_CHUNK_BYTES) {
      const chunk = bytes.subarray(done, done + WRITE_CHUNK_BYTES)
      if (file.write(chunk, { at: DATA_OFFSET + offset + done }) !== chunk.length) {
        throw new Error(`[DictOpfsVFS] short write: ${name}`)
      }
    }
    file.truncate(DATA_OFFSET + offset + bytes.length)
  }

  xOpen(name: string | null, fileId: number, flags: number, outFlags: DataView): number {
    try {
      // SQLite passes no name for a temporary file, yet the pool needs a path to hold it under.
      const path = toPath(name || randomName())
      const canCreate = flags & SQLite.SQLITE_OPEN_CREATE
      const file = this.#held.get(path) ?? (canCreate ? this.#hold(path, flags) : undefined)
      if (!file) throw new Error('file not found')
      this.#open.set(fileId, { path, flags, file })
      outFlags.setInt32(0, flags, true)
      return SQLite.SQLITE_OK
    } catch (error) {
      console.warn('[DictOpfsVFS]', error)
      return SQLite.SQLITE_CANTOPEN
    }
  }

  xClose(fileId: number): number {
    const opened = this.#open.get(fileId)
    this.#open.delete(fileId)
    opened?.file.flush()
    // The path must be freed here, or a temporary file would keep its place in the pool until the
    // next start.
    if (opened && opened.flags & SQLite.SQLITE_OPEN_DELETEONCLOSE) this.xDelete(opened.path)
    return SQLite.SQLITE_OK
  }

  xRead(fileId: number, buffer: Uint8Array, offset: number): number {
    return this.#access(fileId, (file) => {
      const count = file.read(buffer, { at: DATA_OFFSET + offset })
      // SQLite expects the unread rest of the buffer to be zeros: with 40 of 100 bytes read, bytes
      // 40 to 99 are cleared.
      buffer.fill(0, count)
      return count < buffer.length ? SQLite.SQLITE_IOERR_SHORT_READ : SQLite.SQLITE_OK
    })
  }

  xWrite(fileId: number, buffer: Uint8Array, offset: number): number {
    return this.#access(fileId, (file) => {
      const count = file.write(buffer, { at: DATA_OFFSET + offset })
      return count < buffer.length ? SQLite.SQLITE_IOERR : SQLite.SQLITE_OK
    })
  }

  xTruncate(fileId: number, size: number): number {
    return this.#access(fileId, (file) => void file.truncate(DATA_OFFSET + size))
  }

  xSync(fileId: number): number {
    return this.#access(fileId, (file) => void file.flush())
  }

  xFileSize(fileId: number, outSize: DataView): number {
    return this.#access(
      fileId,
      (file) => void outSize.setBigInt64(0, BigInt(file.getSize() - DATA_OFFSET), true),
    )
  }

  xAccess(name: string, _flags: number, outExists: DataView): number {
    outExists.setInt32(0, Number(this.hasFile(name)), true)
    return SQLite.SQLITE_OK
  }

  xDelete(name: string): number {
    const path = toPath(name)
    const file = this.#held.get(path)
    this.#held.delete(path)
    // The handle stays open in the pool; an empty path in its header makes it free for another
    // file.
    if (file) writePoolHeader(file, '', 0)
    return SQLite.SQLITE_OK
  }

  xCheckReservedLock(_fileId: number, outIsLocked: DataView): number {
    outIsLocked.setInt32(0, 0, true)
    return SQLite.SQLITE_OK
  }

  xLock = () => SQLite.SQLITE_OK
  xUnlock = () => SQLite.SQLITE_OK
  xFileControl = () => SQLite.SQLITE_NOTFOUND
  xSectorSize = () => DATA_OFFSET
  /**
   * Deleting a path hands its file back for reuse even while an id still points to it, so SQLite
   * is told not to delete open files.
   */
  xDeviceCharacteristics = () => SQLite.SQLITE_IOCAP_UNDELETABLE_WHEN_OPEN

  async #adopt(handle: FileSystemHandle): Promise<void> {
    const file = await (handle as PoolFileHandle).createSyncAccessHandle()
    // Listed before its header is read, so that close() also reaches it if reading throws.
    this.#files.push(file)
    const path = readPoolHeader(file)
    if (path) this.#held.set(path, file)
  }

  #heldFile(name: string): SyncAccessHandle {
    const file = this.#held.get(toPath(name))
    if (!file) throw new Error(`[DictOpfsVFS] no such file: ${name}`)
    return file
  }

  #hold(path: string, flags: number): SyncAccessHandle {
    const taken = new Set(this.#held.values())
    const file = this.#files.find((candidate) => !taken.has(candidate))
    if (!file) throw new Error('cannot create file')
    // Written before the map changes, so a path that is too long throws and leaves the file free.
    // Free files are already cut to DATA_OFFSET, so the new one starts empty.
    writePoolHeader(file, path, flags)
    this.#held.set(path, file)
    return file
  }

  #access(fileId: number, use: (file: SyncAccessHandle) => number | undefined): number {
    const opened = this.#open.get(fileId)
    // Callbacks that return nothing count as success; an id that isn't open is an I/O error.
    return opened ? (use(opened.file) ?? SQLite.SQLITE_OK) : SQLite.SQLITE_IOERR
  }
}

/** A copy of a held file, which can be had even while another tab has the pool open. */
export async function readPooledFile(directoryPath: string, name: string) {
  for await (const entry of (await openDirectory(directoryPath)).values()) {
    if (entry.kind !== 'file') continue
    const file = await (entry as FileSystemFileHandle).getFile()
    const header = new Uint8Array(await file.slice(0, DATA_OFFSET).arrayBuffer())
    // The length is checked first, because heldPath would throw on a file too short to contain the
    // flags.
    if (header.length === DATA_OFFSET && heldPath(header) === toPath(name)) {
      return new Uint8Array(await file.slice(DATA_OFFSET).arrayBuffer())
    }
  }
  return undefined
}

async function openDirectory(path: string): Promise<FileSystemDirectoryHandle> {
  let directory = await navigator.storage.getDirectory()
  for (const name of path.split('/').filter(Boolean)) {
    directory = await directory.getDirectoryHandle(name, { create: true })
  }
  return directory
}

function toPath(name: string): string {
  // Gives each name one form as a map key: "dict.db" and "/dict.db" both become "/dict.db", and a
  // query after "?" is dropped.
  return new URL(name, 'file://localhost/').pathname
}

function randomName(): string {
  // Drops the leading "0." of the fraction in base 36: 0.5 is "0.i" and gives "i".
  return Math.random().toString(36).slice(2)
}
