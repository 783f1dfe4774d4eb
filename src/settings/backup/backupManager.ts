import { isShelfBook } from '../../db/records'
import { nativeBridge } from '../../platform/nativeBridge'
import { downloadBlob } from '../../utils/download'
import { errorMessage } from '../../utils/errorMessage'
import { createStore } from '../../utils/store'
import { formatTimestamp } from '../../utils/time/dateText'
import { useStore } from '../../utils/useStore'
import type { BackupExportProgress, ExportListener } from './backupExport'
import {
  deleteBackupFile,
  listBackupFiles,
  rememberBackupFile,
  saveBackupToFolder,
} from './backupFolder'
import { BACKUP_EXTENSION, type BackupSummary, EMPTY_SUMMARY } from './backupFormat'

export interface BackupExportResult {
  success: boolean
  fileName: string
  fileSize: number
  summary: BackupSummary
  books: number
  error?: string
}

/** The running export, which continues when its screen is left. */
interface BackupExportState extends BackupExportProgress {
  status: 'idle' | 'exporting' | 'done' | 'error'
  /** Stays until a screen takes it. */
  lastResult?: BackupExportResult
  error?: string
}

const BACKUP_LIMIT = 3

const exportState = createStore<BackupExportState>({ status: 'idle', percent: 0, phase: '' })
let isRestoring = false

export function useBackupExportState(): BackupExportState {
  return useStore(exportState)
}

export function useIsExporting(): boolean {
  return useStore({ get: isExporting, subscribe: exportState.subscribe })
}

export function isExporting(): boolean {
  return exportState.get().status === 'exporting'
}

/** Starts an export, unless it would push the oldest backup out of the folder. */
export async function requestBackupExport(): Promise<{
  needConfirm: boolean
  oldestFile?: string
}> {
  if (isExporting()) return { needConfirm: false }
  const oldestFile = await findFileToReplace()
  if (oldestFile) return { needConfirm: true, oldestFile }
  startBackupExport()
  return { needConfirm: false }
}

export async function confirmBackupExport(): Promise<void> {
  if (!isExporting()) startBackupExport(await findFileToReplace())
}

/** Neither an export nor another restore runs beside a restore: each would see half of the other. */
export async function runAsOnlyRestore<Result>(restore: () => Promise<Result>): Promise<Result> {
  if (isExporting()) throw new Error('正在导出备份，请等导出完成后再恢复')
  if (isRestoring) throw new Error('已有恢复任务在进行中')
  isRestoring = true
  try {
    return await restore()
  } finally {
    isRestoring = false
  }
}

/** Returns each result once, so that only one screen announces it. */
export function takeBackupExportResult(): BackupExportResult | undefined {
  const { lastResult, ...rest } = exportState.get()
  if (lastResult) exportState.set(rest)
  return lastResult
}

async function findFileToReplace(newFile?: string): Promise<string | undefined> {
  const listed = await listBackupFiles().catch(() => [])
  const files = listed.filter(({ fileName }) => fileName !== newFile)
  return files.length >= BACKUP_LIMIT ? files.at(-1)?.fileName : undefined
}

async function startBackupExport(replacedFile?: string): Promise<void> {
  if (isExporting()) return
  const result = await exportBackup((progress) =>
    exportState.set({ status: 'exporting', lastResult: exportState.get().lastResult, ...progress }),
  )
  if (result.success && nativeBridge.isNative()) await updateFolder(result, replacedFile)
  exportState.set({
    status: result.success ? 'done' : 'error',
    percent: 100,
    phase: result.success ? '导出完成' : '导出失败',
    lastResult: result,
    error: result.error,
  })
}

/** Builds and saves a backup. Never rejects: a failure becomes the result. */
async function exportBackup(report: ExportListener): Promise<BackupExportResult> {
  const fileName = backupFileName()
  report({ percent: 0, phase: '准备数据' })
  try {
    if (isRestoring) throw new Error('正在恢复备份，请等恢复完成后再导出')
    const { buildBackupArchive } = await import('./backupExport')
    const { blob, manifest, state } = await buildBackupArchive(report)
    report({ percent: 95, phase: '保存文件' })
    if (nativeBridge.isNative()) await saveBackupToFolder(blob, fileName)
    else downloadBlob(blob, fileName)
    report({ percent: 100, phase: '导出完成' })
    const books = manifest.sourceBooks.filter(isShelfBook).length
    return { success: true, fileName, fileSize: blob.size, summary: state.summary, books }
  } catch (cause) {
    const error = errorMessage(cause)
    console.error('[backupExport] 导出失败:', error)
    return { success: false, fileName, fileSize: 0, summary: EMPTY_SUMMARY, books: 0, error }
  }
}

/** The backup is safe by now: the old one may go, and no failure here makes the export a failure. */
async function updateFolder(
  { fileName, fileSize, summary: { decks, cards }, books }: BackupExportResult,
  replacedFile?: string,
): Promise<void> {
  const log = (error: unknown) => console.error('[backupManager] meta not stored:', error)
  const summary = { decks, cards, books }
  await rememberBackupFile({ fileName, fileSize, exportedAt: Date.now(), summary }).catch(log)
  // The user may have made room while the export ran.
  if (replacedFile && (await findFileToReplace(fileName))) {
    await deleteBackupFile(replacedFile).catch(log)
  }
}

/** Such as "Vantrel-备份-20250307-090503.nuvik". */
function backupFileName(): string {
  const stamps = formatTimestamp(Date.now()).replace(/[-:]/g, '').replace(' ', '-')
  return `Vantrel-备份-${stamps}${BACKUP_EXTENSION}`
}
