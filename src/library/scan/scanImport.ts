/*
 * Handles the selection of rows and their way through the import. `startImport` either raises a
 * question, about PDF files or about books in the trash, or imports at once; the answer comes back
 * through `confirmOcrImport` or `importSelection`. The rows, selection and phase live in the
 * shared store, while two local flags carry the cancel request and the page count in progress.
 * After a run the statuses are refreshed and the selection is settled.
 */
import { BOOK_MIME_TYPES, bookFormatFromFileName } from '../../db/books/bookFiles'
import { getSession } from '../../platform/account/session'
import { readNativeFile } from '../../platform/nativeFiles'
import { errorMessage } from '../../utils/errorMessage'
import { runLocalImport } from './localImport'
import { idsOf, isSelectable, refreshRowStatuses, type ScanRow, selectedRows } from './scanRows'
import type { ScanStore } from './scanState'

/** The service that turns a PDF into a text book in the background. */
export interface PdfRecognition {
  /** Resolves to the number of pages. */
  preflight: (file: File) => Promise<number>
  /** Starts at once, without asking the user again. */
  start: (file: File) => void
}

const ACCESS_LOST = '「所有文件访问」权限已失效，导入已中断。重新开启权限后可再次导入。'

/** The operations that select rows and import them. */
export function createScanImport({ get, update }: ScanStore, pdf: PdfRecognition) {
  let cancelAsked = false
  let isCountingPages = false
  // Reads the store on every call, so a selection changed while a question was open is taken as it
  // is now.
  const candidates = () => selectedRows(get().rows, get().selection)

  function toggleSelect(row: ScanRow): void {
    if (!isSelectable(row)) return
    // Copied before the change, since the set in the store is shared with whoever reads the state.
    const selection = new Set(get().selection)
    if (!selection.delete(row.id)) selection.add(row.id)
    update({ selection })
  }

  // Selects all new rows unless they all are selected already, and then clears the selection. With
  // two new rows and one selected, the first call selects both and the second none. Selected rows
  // from the trash are dropped either way.
  function toggleSelectAllNew(): void {
    const { rows, selection } = get()
    const fresh = rows.filter(({ status }) => status === 'new')
    update({ selection: idsOf(fresh.every(({ id }) => selection.has(id)) ? [] : fresh) })
  }

  async function startImport(): Promise<void> {
    // Counting shows nothing, so the button is easily tapped again.
    if (isCountingPages) return
    const pdfs = candidates().filter(({ file }) => bookFormatFromFileName(file.name) === 'pdf')
    const count = candidates().filter(({ status }) => status === 'inTrash').length
    // PDF files come first, so with both kinds selected the question about the trash is not asked,
    // and the trashed books are skipped in that import.
    if (pdfs.length > 0) await askAboutPdfs(pdfs, pdf)
    else if (count > 0) update({ question: { kind: 'trash', count } })
    else await importSelection({ restoreTrashed: false })
  }

  // Reads and counts all PDF files before asking, so the user sees one total. If one of them
  // fails, no question is raised and nothing is submitted.
  async function askAboutPdfs(pdfs: ScanRow[], { preflight }: PdfRecognition): Promise<void> {
    if (!getSession())
      return update({ error: { message: '请先登录后再导入 PDF', action: 'login' } })
    update({ question: undefined, error: undefined })
    isCountingPages = true
    try {
      const files = new Map<string, File>()
      let pages = 0
      for (const row of pdfs) {
        const file = await readNativeFile(row.file.path, row.file.name, BOOK_MIME_TYPES.pdf)
        pages += await preflight(file)
        files.set(row.id, file)
      }
      update({ question: { kind: 'pdf', pages, files } })
    } catch (error) {
      update({ error: { message: `PDF 预检失败，未提交任务：${errorMessage(error)}` } })
    } finally {
      isCountingPages = false
    }
  }

  function confirmOcrImport(files: Map<string, File>): Promise<void> {
    // Recognition runs on its own in the background; the remaining rows are imported without
    // waiting for it.
    for (const file of files.values()) pdf.start(file)
    return importSelection({ restoreTrashed: false, handedOver: new Set(files.keys()) })
  }

  async function importSelection({
    restoreTrashed,
    handedOver = new Set(),
  }: {
    restoreTrashed: boolean
    /** Rows that went to recognition. */
    handedOver?: Set<string>
  }): Promise<void> {
    // Nothing is awaited between this check and the change of phase, so two quick calls can't both
    // start a run.
    if (get().phase === 'importing') return
    const targets = candidates().filter(({ id }) => !handedOver.has(id))
    // Cleared here, or a cancel from an earlier run would stop this one before its first file.
    cancelAsked = false
    update({ phase: 'importing', question: undefined, error: undefined, summary: undefined })
    const summary = await runLocalImport(targets, {
      restoreTrashed,
      isCancelled: () => cancelAsked,
      onProgress: (progress) => update({ progress }),
      // Starts from the current rows each time, so earlier changes of the same run are kept.
      onRowChange: (id, change) =>
        update({ rows: get().rows.map((row) => (row.id === id ? { ...row, ...change } : row)) }),
      onAccessLost: () =>
        update({ error: { message: ACCESS_LOST }, question: { kind: 'permission' } }),
    })
    // If the books can't be read, the rows keep their old statuses; the run still has to end in
    // `ready`.
    const rows = await refreshRowStatuses(get().rows).catch(() => get().rows)
    // After a stop, what is not yet on the shelf stays selected for another try. A finished run
    // clears the selection, failed files included.
    const keepsSelection = summary.cancelled || targets.length === 0
    update({
      phase: 'ready',
      progress: undefined,
      rows,
      selection: idsOf(keepsSelection ? selectedRows(rows, get().selection) : []),
      summary: { ...summary, ocrQueued: handedOver.size },
    })
  }

  return {
    toggleSelect,
    toggleSelectAllNew,
    startImport,
    importSelection,
    confirmOcrImport,
    cancelImport() {
      cancelAsked = true
    },
  }
}
