/*
 * Joins the listing and import operations over one store and ties them to the scan screen. The
 * hook makes the scan once, starts the access check when the screen opens and aborts the visit
 * when it closes. Both groups of operations work on the same state, which is how the import sees
 * the rows the listing made.
 */
import { useEffect, useState } from 'react'
import { preflightPdfOcr } from '../../ai/ocr/ocrClient'
import { startPdfOcrImport } from '../../ai/ocr/ocrImport'
import { createStore } from '../../utils/store'
import { useStore } from '../../utils/useStore'
import { createScanImport, type PdfRecognition } from './scanImport'
import { createScanListing } from './scanListing'
import type { ScanFilter } from './scannedBooks'
import type { ScanState, ScanStore } from './scanState'

export type BookScan = ReturnType<typeof createBookScan>

const PDF_RECOGNITION: PdfRecognition = {
  preflight: preflightPdfOcr,
  // The user has agreed to the page count by then, so a second confirmation is skipped.
  start: (file) => startPdfOcrImport(file, { skipConfirm: true }),
}

/** One visit of the scan screen. An import that runs when the screen closes goes on to its end. */
export function useLocalBookScan(): [ScanState, BookScan] {
  const [scan] = useState(() => createBookScan())
  useEffect(() => {
    const visit = new AbortController()
    scan.checkAccess(visit.signal)
    // Aborting ends the visit but leaves the import's cancel flag alone.
    return () => visit.abort()
  }, [scan])
  return [useStore(scan.state), scan]
}

/**
 * The recognition service can be replaced, which lets tests run without the real one.
 */
export function createBookScan(pdf = PDF_RECOGNITION) {
  const state = createStore<ScanState>({
    phase: 'checking',
    rows: [],
    exclusions: [],
    filter: 'all',
    selection: new Set(),
  })
  const store: ScanStore = {
    get: state.get,
    // A shallow merge: a field passed as undefined is cleared, and one left out keeps its value.
    update: (change) => state.set({ ...state.get(), ...change }),
  }
  return {
    state,
    ...createScanListing(store),
    ...createScanImport(store, pdf),
    setFilter: (filter: ScanFilter) => store.update({ filter }),
    openPermDialog: () => store.update({ question: { kind: 'permission' } }),
    dismissQuestion: () => store.update({ question: undefined }),
  }
}
