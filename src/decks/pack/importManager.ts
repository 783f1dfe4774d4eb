/*
 * Holds one import task in a store and moves it through its stages while listeners watch.
 * `startImport` puts in a fresh task, hands the pack to `importApkg` and passes its progress
 * through `report`, which ties each change to the task by id. A failed or cancelled import ends in
 * the task's stage, not in a rejected promise. After a success, a copy of the pack is stored as
 * well.
 */
import { savePackage } from '../../db/database'
import { errorMessage } from '../../utils/errorMessage'
import { createStore } from '../../utils/store'
import { formatCount } from '../../utils/text/formatCount'
import { useStore } from '../../utils/useStore'
import { invalidateDeckCards } from '../deck/deckCardsCache'
import type { ImportedDeck, ImportProgress, ImportTarget } from './importApkg'

export interface ApkgImportTask {
  id: number
  filename: string
  totalCards: number
  deckId?: number
  progress: ImportProgress & { message: string }
  abort: () => void
}

/** Runs one import at a time while the user goes on with other things. */
export class ApkgImportManager {
  /** The task stays after it has ended, until it is dismissed or replaced. */
  readonly task = createStore<ApkgImportTask | null>(null)
  private lastId = 0

  getTask = this.task.get

  /** Calls the listener at once and after every change; returns what removes it. */
  subscribe = (listener: (task: ApkgImportTask | null) => void): (() => void) => {
    listener(this.getTask())
    return this.task.subscribe(() => listener(this.getTask()))
  }

  isRunning = (): boolean => isImportRunning(this.getTask())

  /** Resolves when the import has ended, in whatever way: the task tells how. */
  startImport = async (file: Blob, target?: ImportTarget): Promise<void> => {
    // No await lies between this check and setting the task, so two quick calls cannot both get
    // past it.
    if (this.isRunning()) throw new Error('已有导入任务在进行中')
    const id = ++this.lastId
    const filename = (file instanceof File && file.name) || 'backup.apkg'
    const controller = new AbortController()
    const { signal } = controller
    const progress = withMessage({ stage: 'parsing', current: 0, total: 0 })
    const abort = () => controller.abort()
    const deckId = typeof target === 'number' ? target : undefined
    this.task.set({ id, filename, totalCards: 0, deckId, progress, abort })

    let decks: ImportedDeck[]
    try {
      // Loaded inside the `try`, so a module that fails to load also ends the task as an error.
      const { importApkg } = await import('./importApkg')
      // Reports after an abort are dropped, else an `importing` one would make a cancelled task
      // count as running again. The cache is invalidated after a failure too, since batches stored
      // before it stay.
      decks = await importApkg(file, target, signal, (report) => {
        if (!signal.aborted) this.report(id, report)
      }).finally(invalidateDeckCards)
    } catch (error) {
      if (!signal.aborted) console.error('[importApkg]', error)
      this.report(id, { stage: signal.aborted ? 'cancelled' : 'error' }, error)
      return
    }
    const count = decks.reduce((sum, { cardsImported }) => sum + cardsImported, 0)
    this.report(id, { stage: 'done', current: count, total: count })
    await keepPack(filename, file, decks)
  }

  cancel = (): void => {
    const task = this.getTask()
    if (!task || !this.isRunning()) return
    task.abort()
    // Shown at once, without waiting for the import to notice its signal; `isRunning` is false
    // from here on.
    this.report(task.id, { stage: 'cancelled' })
  }

  dismiss = (): void => this.task.set(null)

  private report(id: number, change: Partial<ImportProgress>, error?: unknown): void {
    const task = this.getTask()
    // A task that was dismissed or replaced gets no more reports, as its id no longer matches.
    if (task?.id !== id) return
    // Cancelling at 200 of 450 changes only the stage, so both numbers stay.
    const progress = withMessage({ ...task.progress, ...change }, error)
    // While parsing, `total` comes from storing media, so only the importing stage sets the number
    // of cards.
    const totalCards = (progress.stage === 'importing' && progress.total) || task.totalCards
    this.task.set({ ...task, totalCards, progress })
  }
}

export const apkgImportManager = new ApkgImportManager()

export function useImportTask(): ApkgImportTask | null {
  return useStore(apkgImportManager.task)
}

export function isImportRunning(task: ApkgImportTask | null): boolean {
  return task?.progress.stage === 'parsing' || task?.progress.stage === 'importing'
}

function withMessage(progress: ImportProgress, error?: unknown): ApkgImportTask['progress'] {
  const { stage, current, total } = progress
  const messages = {
    parsing: '正在解析文件...',
    importing: `已导入 ${formatCount(current)} / ${formatCount(total)} 张卡片`,
    done: `导入完成！共 ${formatCount(total)} 张卡片`,
    cancelled: '已取消导入',
    error: `导入失败: ${errorMessage(error)}`,
  }
  return { stage, current, total, message: messages[stage] }
}

async function keepPack(filename: string, file: Blob, decks: ImportedDeck[]): Promise<void> {
  // The cards are already in, so a failure here is only logged and the task stays done.
  try {
    const labels = decks.map(({ deckId }) => `牌组 #${deckId}`)
    // A copy, since a picked file only points at the disk.
    await savePackage(filename, new Blob([await file.arrayBuffer()]), labels)
  } catch (error) {
    console.warn('[importApkg] The pack was not kept:', error)
  }
}
