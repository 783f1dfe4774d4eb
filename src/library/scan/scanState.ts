import type { BookScanInfo, ScannedBookFile } from '../../platform/nativeBridge'
import type { LocalImportSummary, ScanImportProgress } from './localImport'
import type { ScanExclusion } from './scanExclusions'
import type { ScanFilter } from './scannedBooks'
import type { ScanRow } from './scanRows'

export interface ScanState {
  phase: 'checking' | 'scanning' | 'ready' | 'importing' | 'no-permission'
  /** The last walk of the storage, excluded files included. */
  scan?: { files: ScannedBookFile[]; info: BookScanInfo }
  rows: ScanRow[]
  exclusions: ScanExclusion[]
  filter: ScanFilter
  /** Ids of rows. */
  selection: ReadonlySet<string>
  error?: { message: string; action?: 'login' }
  /** What the user has to answer before the work goes on. */
  question?: ScanQuestion
  progress?: ScanImportProgress
  /** Of the last import. */
  summary?: LocalImportSummary
}

export type ScanQuestion =
  | { kind: 'permission' }
  | { kind: 'trash'; count: number }
  /** The files are read already; their keys are the ids of their rows. */
  | { kind: 'pdf'; pages: number; files: Map<string, File> }

/** The state as the scan's operations see it. */
export interface ScanStore {
  get: () => ScanState
  update: (change: Partial<ScanState>) => void
}
