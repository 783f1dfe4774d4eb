import { alertOpenFailure, dispatchIncomingFile } from './dispatchFile'

/** A file that the phone hands to the page, as its native side describes it. */
interface FileIntentPayload {
  /** Where the page can read the file. */
  uri?: string
  base64Data?: string
  fileName?: string
  mimeType?: string
}

declare global {
  interface Window {
    /** Set by the native side when the app was started with a file. */
    __nuvik_file_intent?: FileIntentPayload
    /** Large files come in chunks, each encoded on its own. */
    __nuvik_pushChunk?: (base64Chunk: string) => void
    __nuvik_finishFile?: (fileName: string, mimeType: string) => void
  }
}

const FILE_OPEN = 'nuvik-file-open'
const POLL_MS = 500
const POLLS = 20

/** Listens for files that are opened with the app until the returned function is called. */
export function installFileIntentBridge(): () => void {
  const onFileOpen = (event: Event) => {
    const { detail } = event as CustomEvent<FileIntentPayload | null>
    if (detail) receive(detail)
  }
  window.addEventListener(FILE_OPEN, onFileOpen)
  installChunkFunctions()

  let polls = 0
  const timer = setInterval(() => {
    const payload = window.__nuvik_file_intent
    if (payload || ++polls === POLLS) clearInterval(timer)
    if (!payload) return
    delete window.__nuvik_file_intent
    receive(payload)
  }, POLL_MS)

  return () => {
    window.removeEventListener(FILE_OPEN, onFileOpen)
    clearInterval(timer)
  }
}

/** Reads a handed-over file and sends it on its way. */
export async function handleFileIntent(payload: FileIntentPayload): Promise<void> {
  const { fileName, mimeType } = payload
  const isCardPack = fileName?.endsWith('.apkg')
  const type = isCardPack ? 'application/x-apkg' : mimeType || 'application/octet-stream'
  const file = new File([await readPayload(payload, type)], fileName || 'unknown.apkg', { type })
  await dispatchIncomingFile(file, fileName, mimeType)
}

function base64ToBlob(base64: string, mimeType?: string): Blob {
  const text = atob(base64)
  const bytes = new Uint8Array(text.length)
  for (let i = 0; i < text.length; i++) bytes[i] = text.charCodeAt(i)
  return new Blob([bytes], { type: mimeType })
}

function receive(payload: FileIntentPayload): void {
  handleFileIntent(payload).catch((error) =>
    console.error('[FileIntent] Error reading file:', error),
  )
}

async function readPayload({ base64Data, uri }: FileIntentPayload, type: string): Promise<Blob> {
  if (base64Data) return base64ToBlob(base64Data, type)
  if (!uri) throw new Error('No file data or URI provided')
  const response = await fetch(uri)
  if (!response.ok) throw new Error(`Failed to fetch file: ${response.status}`)
  return response.blob()
}

function installChunkFunctions(): void {
  let transfer: { chunks: Blob[]; damaged: boolean } | null = null

  window.__nuvik_pushChunk = (base64Chunk) => {
    transfer ??= { chunks: [], damaged: false }
    if (transfer.damaged) return
    try {
      transfer.chunks.push(base64ToBlob(base64Chunk))
    } catch (error) {
      console.error('[FileIntent] Damaged chunk:', error)
      transfer = { chunks: [], damaged: true }
    }
  }

  window.__nuvik_finishFile = (fileName, mimeType) => {
    if (!transfer) {
      console.error('[FileIntent] finishFile called without chunks')
      return
    }
    const { chunks, damaged } = transfer
    transfer = null
    if (damaged) return alertOpenFailure(new Error('文件传输不完整，请重试'))
    const type = mimeType || 'application/octet-stream'
    const file = new File(chunks, fileName || 'import.nuvik', { type })
    dispatchIncomingFile(file, fileName, mimeType)
  }
}
