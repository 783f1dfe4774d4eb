import { separateBookDecks } from '../db/decks/decks'
import { installFileIntentBridge } from '../platform/incomingFiles/fileIntentBridge'
import { watchMissingCode } from './missingCode'

/** What gets ready behind the first page; code of its own loads only when its time has come. */
const DELAYED_TASKS: { afterMs: number; run: () => Promise<unknown> }[] = [
  {
    afterMs: 0,
    run: async () => (await import('../reader/listen/onDevice/localTtsSettings')).startLocalTts(),
  },
  {
    afterMs: 200,
    run: async () => (await import('../db/books/articleJudgments')).applyPendingArticleJudgments(),
  },
  {
    afterMs: 1200,
    run: async () => (await import('../dictionary/mdict/mdictBootstrap')).bootstrapMdict(),
  },
  {
    afterMs: 2000,
    run: async () => (await import('../db/books/bookTrash')).runTrashRetention(),
  },
  { afterMs: 2200, run: separateBookDecks },
  {
    afterMs: 2500,
    run: async () => (await import('../platform/persistentStorage')).keepStorage(),
  },
]

/** Runs once with the app; the returned function cancels what has not begun. */
export function startTasks(): () => void {
  const uninstallBridge = installFileIntentBridge()
  const unwatchCode = watchMissingCode()
  const timers = DELAYED_TASKS.map(({ afterMs, run }) =>
    // None of it is worth an error message: the next start tries again.
    setTimeout(() => run().catch(() => {}), afterMs),
  )
  return () => {
    timers.forEach(clearTimeout)
    uninstallBridge()
    unwatchCode()
  }
}
