/*
 * Keeps finished lab sessions in localStorage as one JSON list and exports that list as a file.
 * Saving reads the whole list, appends to it and writes it back, so the order of saving is the
 * order of the list.
 */
import { downloadBlob } from '../utils/download'
import { parseJson } from '../utils/json'
import type { LabRecord } from './labRecord'

const HISTORY_KEY = 'vocab_lab_history'
const MAX_RECORDS = 50

/** Oldest first. A stored text that is no list counts as an empty history. */
export function readLabHistory(): LabRecord[] {
  const stored = parseJson(localStorage.getItem(HISTORY_KEY))
  return Array.isArray(stored) ? stored : []
}

export function saveLabSession(record: LabRecord): void {
  const finishedAt = Date.now()
  const saved = { ...record, finishedAt, elapsedMs: finishedAt - record.startedAt }
  // A negative slice keeps the end of the list: the 51st record pushes out the oldest.
  const history = [...readLabHistory(), saved].slice(-MAX_RECORDS)
  localStorage.setItem(HISTORY_KEY, JSON.stringify(history))
}

export function exportLabHistory(): void {
  const json = JSON.stringify(readLabHistory(), null, 2)
  // UTC time to the second, with hyphens for the "T" and the colons, which some file systems
  // refuse in names.
  const stamp = new Date().toISOString().slice(0, 19).replace(/[T:]/g, '-')
  downloadBlob(new Blob([json], { type: 'application/json' }), `vocab-lab-${stamp}.json`)
}
