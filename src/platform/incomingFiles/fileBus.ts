import { markFileNotify } from '../navigation/fileNotifyTime'

type FileListener = (file: File, fileName: string) => void

/**
 * Delivers files of one kind to the screens that take them; a screen that opens later gets the
 * waiting file.
 */
interface FileChannel {
  /** Returns the remover. */
  subscribe: (listener: FileListener) => () => void
  deliver: FileListener
  /** The consumer took the file: nobody else gets it any more. */
  clearPending: () => void
}

const cardPacks = createChannel('[FileIntent] Listener error:')
const backups = createChannel('[FileIntent] Backup listener error:')
const books = createChannel('[FileIntent] EPUB listener error:')

export const onCardPackFile = cardPacks.subscribe
export const deliverCardPack = cardPacks.deliver
export const clearPendingCardPack = cardPacks.clearPending

export const onBackupFile = backups.subscribe
export const deliverBackup = backups.deliver
export const clearPendingBackup = backups.clearPending

export const onBookFile = books.subscribe
export const deliverBook = books.deliver
export const clearPendingBook = books.clearPending

function createChannel(errorTag: string): FileChannel {
  const listeners = new Set<FileListener>()
  let pending: Parameters<FileListener> | null = null
  const notify = (listener: FileListener, ...file: Parameters<FileListener>) => {
    try {
      listener(...file)
    } catch (error) {
      console.error(errorTag, error)
    }
  }
  return {
    subscribe(listener) {
      listeners.add(listener)
      if (pending) notify(listener, ...pending)
      return () => listeners.delete(listener)
    },
    deliver(file, fileName) {
      markFileNotify()
      pending = [file, fileName]
      for (const listener of [...listeners]) notify(listener, file, fileName)
    },
    clearPending() {
      pending = null
    },
  }
}
