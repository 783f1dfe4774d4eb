/*
 * Writes one file per message into a folder of the origin's private file system, creating the
 * folder if needed. The contents are copied in chunks to a part file, which then takes the final
 * name. The reply is undefined or an error text, so a failure reaches the sender as a message too.
 */
import '../../../engine/src/shared/standIns'
import { errorMessage } from '../../utils/errorMessage'
import type { PoolFileHandle } from '../worker/poolHeader'
import { STORAGE_UNSUPPORTED } from './mdictProtocol'

export interface WriteRequest {
  directory: string
  name: string
  contents: Blob
}

/** Undefined after a success. */
export type WriteReply = string | undefined

type MovableFileHandle = PoolFileHandle & {
  /** WebKit asks for the folder too. */
  move: (folder: FileSystemDirectoryHandle, name: string) => Promise<void>
}

const CHUNK_BYTES = 8 * 1024 * 1024

self.onmessage = ({ data }: MessageEvent<WriteRequest>) => {
  write(data).then(
    () => self.postMessage(undefined satisfies WriteReply),
    (error) => self.postMessage(errorMessage(error, String(error)) satisfies WriteReply),
  )
}

/** Under another name first, so that a write that fails leaves the former contents. */
async function write({ directory, name, contents }: WriteRequest): Promise<void> {
  const root = await navigator.storage.getDirectory()
  const folder = await root.getDirectoryHandle(directory, { create: true })
  const partName = `${name}.part`
  const part = (await folder.getFileHandle(partName, { create: true })) as MovableFileHandle
  try {
    const file = await part.createSyncAccessHandle?.().catch(() => undefined)
    if (!file) throw new Error(STORAGE_UNSUPPORTED)
    try {
      // A part left by an interrupted write may be longer than the new contents, and its tail
      // would remain.
      file.truncate(0)
      // Keeps one chunk in memory at a time: 20 MiB go out as 8, 8 and 4.
      for (let at = 0; at < contents.size; at += CHUNK_BYTES) {
        const chunk = await contents.slice(at, at + CHUNK_BYTES).arrayBuffer()
        file.write(new Uint8Array(chunk), { at })
      }
      file.flush()
    } finally {
      // An open handle locks the file, so it has to be closed before the move.
      file.close()
    }
    await part.move(folder, name)
  } catch (error) {
    await folder.removeEntry(partName).catch(() => {})
    throw error
  }
}
