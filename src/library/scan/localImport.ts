/*
 * Imports the selected scan rows in sequence and counts how they end. For each row it reads the
 * file through the native bridge, passes it to `importBook` and turns the outcome into a count and
 * a row state. The caller owns the rows and the cancel flag; the run reaches them through
 * callbacks and returns the counts, from which the summary text is made.
 */
import { BOOK_MIME_TYPES, bookFormatFromFileName } from '../../db/books/bookFiles'
import { nativeBridge, type ScannedBookFile } from '../../platform/nativeBridge'
import { readNativeFile } from '../../platform/nativeFiles'
import { importBook } from '../import/importBook'
import { importErrorMessage } from '../import/importErrors'
import type { ScanRow } from './scanRows'

export interface LocalImportSummary {
  ok: number
  ocrQueued: number
  skippedDup: number
  skippedTrash: number
  failed: number
  cancelled: boolean
}

export interface ScanImportProgress {
  /** Counted from 1. */
  current: number
  total: number
  name: string
}

interface LocalImportRun {
  restoreTrashed: boolean
  /** Asked between files, so the one in progress always finishes. */
  isCancelled: () => boolean
  onProgress: (progress: ScanImportProgress) => void
  onRowChange: (id: string, change: Pick<ScanRow, 'state' | 'failure'>) => void
  onAccessLost: () => void
}

/**
 * Keyed by the `kind` that `importBook` resolves to. A restored book counts as a success like a
 * new one, so both leave their row `imported`.
 */
const COUNT_OF_OUTCOME = {
  saved: 'ok',
  restored: 'ok',
  inShelf: 'skippedDup',
  inTrash: 'skippedTrash',
} as const

/** Imports one file after another. A failure stops the run only when file access is gone. */
export async function runLocalImport(
  targets: ScanRow[],
  run: LocalImportRun,
): Promise<LocalImportSummary> {
  // `ocrQueued` stays 0 during the run; the caller fills it in with the number of PDF files it
  // handed over.
  const counts = { ok: 0, ocrQueued: 0, skippedDup: 0, skippedTrash: 0, failed: 0 }
  for (const [index, { id, file }] of targets.entries()) {
    if (run.isCancelled()) return { ...counts, cancelled: true }
    run.onProgress({ current: index + 1, total: targets.length, name: file.name })
    run.onRowChange(id, { state: 'importing', failure: undefined })
    try {
      const count = COUNT_OF_OUTCOME[await importScannedFile(file, run.restoreTrashed)]
      counts[count] += 1
      // Skipped files go back to `idle`, as nothing was imported for them and nothing failed.
      run.onRowChange(id, { state: count === 'ok' ? 'imported' : 'idle' })
    } catch (error) {
      // Asked after a failure, so a run without errors costs no extra checks.
      if (await isAccessLost()) {
        // The interrupted file is not counted as failed: its row is reset, and the cancelled
        // result lets the caller keep it selected for another try.
        run.onRowChange(id, { state: 'idle' })
        run.onAccessLost()
        return { ...counts, cancelled: true }
      }
      counts.failed += 1
      run.onRowChange(id, { state: 'failed', failure: importErrorMessage(error, '导入失败') })
    }
  }
  return { ...counts, cancelled: false }
}

/**
 * Counts of zero are left out: 1 imported and 2 queued give `导入完成：成功 1 本 · PDF 后台识别 2 份`.
 */
export function localImportSummary(summary: LocalImportSummary): string {
  const { ok, skippedDup, skippedTrash, ocrQueued, failed, cancelled } = summary
  const parts = [
    ok > 0 && `成功 ${ok} 本`,
    skippedDup > 0 && `重复跳过 ${skippedDup} 本`,
    skippedTrash > 0 && `回收站跳过 ${skippedTrash} 本`,
    ocrQueued > 0 && `PDF 后台识别 ${ocrQueued} 份`,
    failed > 0 && `失败 ${failed} 本`,
  ].filter(Boolean)
  if (parts.length === 0) return cancelled ? '已取消导入' : '没有可导入的书'
  return `${cancelled ? '已取消' : '导入完成'}：${parts.join(' · ')}`
}

/** PDF files never get here when they can be recognised: they are handed over before the run. */
async function importScannedFile({ path, name }: ScannedBookFile, restoreTrashed: boolean) {
  const format = bookFormatFromFileName(name)
  if (!format || format === 'pdf') throw new Error(`不支持的文件格式：${name}`)
  const file = await readNativeFile(path, name, BOOK_MIME_TYPES[format])
  return (await importBook(file, format, { trashed: restoreTrashed ? 'restore' : 'leave' })).kind
}

/**
 * A check that itself fails counts as access still being there, so the file is marked as failed
 * and the run goes on.
 */
function isAccessLost(): Promise<boolean> {
  return nativeBridge.localBookScan.checkAllFilesAccess().then(
    ({ granted }) => !granted,
    () => false,
  )
}
