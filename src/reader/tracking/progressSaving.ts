import { type EpubProgress, getEpubProgress, saveEpubProgress } from '../../db/database'
import { recordReadingPlanPosition } from '../readingPlan'
import { parkedRecords } from './parkedRecords'

/** Where the reader is, as the controls show it and as it is saved. */
export interface ReaderProgress {
  cfi: string
  /** Fraction of the whole book. */
  percentage: number
  currentPage: number
  totalPages: number
  chapterTitle: string
  chapterHref: string
  sectionIndex?: number
  /** Both only in scrolled flow: the place within the chapter as a fraction and in pixels. */
  fraction?: number | null
  scrollTop?: number | null
  /** How much of the chapter has been read, in every flow; the reading plan goes by it. */
  readFraction?: number
  /** The place was not reached by turning pages. */
  jumped?: boolean
}

interface SaveState {
  pending?: ReaderProgress
  timer?: ReturnType<typeof setTimeout>
  lastWritten?: ReaderProgress
  /** The latest write; it never fails. */
  flush?: Promise<void>
}

type WriteAction = 'save' | 'flush'

const SAVE_DEBOUNCE_MS = 2000

const saveStates = new Map<number, SaveState>()
const parkedProgress = parkedRecords<{ progress: ReaderProgress; at: number }>('nrp_dirty_')

/** Stores a position once the reader has stayed there for a moment. */
export function saveProgressDebounced(bookId: number, progress: ReaderProgress): void {
  const state = progressSaveState(bookId)
  // Coming back to the stored place must replace a position that still waits.
  if (isSamePlace(progress, state.pending ?? state.lastWritten)) return
  // What follows a jump before it was stored belongs to it.
  state.pending = { ...progress, jumped: progress.jumped || state.pending?.jumped }
  clearTimeout(state.timer)
  state.timer = setTimeout(() => writePending(bookId, 'save'), SAVE_DEBOUNCE_MS)
}

async function writePending(bookId: number, action: WriteAction): Promise<void> {
  const state = progressSaveState(bookId)
  const { pending } = state
  clearTimeout(state.timer)
  state.pending = undefined
  if (pending) {
    state.lastWritten = pending
    const flush = writeProgress(bookId, pending).catch((error) => {
      state.lastWritten = undefined
      logFailure(action, error)
      // A full device: the place waits for the next opening, unless a newer one is on its way.
      if (state.flush === flush) parkProgress(bookId, pending)
    })
    state.flush = flush
  }
  await state.flush
}

/** Stores the waiting position now, also if the page is gone before the database answers. Never fails. */
export function parkAndFlushProgress(bookId: number): Promise<void> {
  const { pending } = progressSaveState(bookId)
  if (pending) parkProgress(bookId, pending)
  return writePending(bookId, 'flush')
}

function parkProgress(bookId: number, progress: ReaderProgress): void {
  parkedProgress.save(bookId, { progress, at: Date.now() })
}

/** Stores the waiting position; the next opening saves its first one whatever it is. */
export async function flushAndReset(bookId: number): Promise<void> {
  await parkAndFlushProgress(bookId)
  progressSaveState(bookId).lastWritten = undefined
}

/** Where the book was left, including a position that was still on its way to the database. */
export async function readSavedProgress(bookId: number): Promise<EpubProgress | null> {
  await progressSaveState(bookId).flush
  const stored = await getEpubProgress(bookId)
  const parked = parkedProgress.take(bookId)
  if (!parked?.progress?.cfi || parked.at <= (stored?.updatedAt ?? 0)) return stored
  // A full device must not keep the book from opening at its place, now or the next time.
  await writeProgress(bookId, parked.progress).catch((error) => {
    parkedProgress.save(bookId, parked)
    logFailure('save', error)
  })
  return { ...recordOf(parked.progress), bookId, updatedAt: parked.at }
}

async function writeProgress(bookId: number, progress: ReaderProgress): Promise<void> {
  await saveEpubProgress(bookId, recordOf(progress))
  // The stored position is the newer one from here on, also when a backup replaces it.
  if (progressSaveState(bookId).lastWritten === progress) parkedProgress.take(bookId)
  const { sectionIndex, readFraction, jumped } = progress
  void recordReadingPlanPosition(bookId, sectionIndex, readFraction, jumped)
}

function recordOf({ currentPage, totalPages, ...place }: ReaderProgress) {
  return { ...place, bookCurrentPage: currentPage, bookTotalPages: totalPages }
}

function logFailure(action: WriteAction, error: unknown): void {
  console.error(`[ReaderService] Failed to ${action} progress:`, error)
}

function isSamePlace(a: ReaderProgress, b: ReaderProgress | undefined): boolean {
  return a.cfi === b?.cfi && (a.scrollTop ?? null) === (b.scrollTop ?? null)
}

function progressSaveState(bookId: number): SaveState {
  const state = saveStates.get(bookId) ?? {}
  saveStates.set(bookId, state)
  return state
}
