/*
 * Moves whole files between the device and the page: reading goes through a browser `fetch` on a
 * converted URL, writing through base64 slices sent in order.
 */
import { openBrowserFetch } from './browserFetch'
import { nativeBridge } from './nativeBridge'

export const DOCUMENTS = 'DOCUMENTS'
const SLICE_BYTES = 1024 * 1024
/**
 * Spreading a full slice into one call could exceed the engine's argument limit; 1 MiB takes 32
 * rounds.
 */
const MAX_CALL_ARGUMENTS = 32_768

/** Reads a file of the device into the page. */
export async function readNativeFile(path: string, name: string, type: string): Promise<File> {
  const browser = openBrowserFetch()
  try {
    if (!browser.fetch) throw new Error('无法获取 WebView 原生 fetch')
    const response = await browser.fetch(nativeBridge.convertFileSrc(path))
    if (!response.ok) throw new Error(`读取文件失败 (HTTP ${response.status})`)
    return new File([await response.blob()], name, { type })
  } finally {
    // Runs only after the body has been read, and also on failure, so no frame stays behind.
    browser.remove()
  }
}

/** Writes a file in slices, since each one crosses to the native side as a single string. */
export async function writeBlobToDocuments(blob: Blob, path: string): Promise<void> {
  const { filesystem } = nativeBridge
  const sliceAt = async (start: number) => {
    const bytes = new Uint8Array(await blob.slice(start, start + SLICE_BYTES).arrayBuffer())
    return { path, directory: DOCUMENTS, data: btoa(bytesToBinaryString(bytes)) } as const
  }
  // Replaces any old file, and creates the file even for an empty blob. A blob of 2.5 MiB then
  // gets two appends, at 1 and 2 MiB.
  await filesystem.writeFile(await sliceAt(0))
  for (let start = SLICE_BYTES; start < blob.size; start += SLICE_BYTES) {
    await filesystem.appendFile(await sliceAt(start))
  }
}

function bytesToBinaryString(bytes: Uint8Array): string {
  let text = ''
  for (let start = 0; start < bytes.length; start += MAX_CALL_ARGUMENTS) {
    text += String.fromCharCode(...bytes.subarray(start, start + MAX_CALL_ARGUMENTS))
  }
  return text
}
