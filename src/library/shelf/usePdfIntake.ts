/*
 * Passes a chosen PDF to startPdfOcrImport at once if there is a session, and otherwise keeps it
 * in a ref and raises the login prompt. The effect takes up the kept file when isCurrent turns
 * true again and a session exists.
 */
import { useEffect, useRef, useState } from 'react'
import { startPdfOcrImport } from '../../ai/ocr/ocrImport'
import { getSession } from '../../platform/account/session'

export type PdfIntake = ReturnType<typeof usePdfIntake>

const PENDING_PDF_LIFE_MS = 10 * 60_000

/**
 * Starts the recognition of a PDF; one that is chosen while signed out waits until the user returns
 * signed in.
 */
export function usePdfIntake(isCurrent: boolean) {
  const pendingPdf = useRef<{ file: File; at: number }>(undefined)
  const [loginPrompt, setLoginPrompt] = useState(false)

  useEffect(() => {
    if (!isCurrent || !pendingPdf.current || !getSession()) return
    const { file, at } = pendingPdf.current
    // Emptied before the import starts, so a later return can't start the same file again.
    pendingPdf.current = undefined
    setLoginPrompt(false)
    if (Date.now() - at <= PENDING_PDF_LIFE_MS) startPdfOcrImport(file)
  }, [isCurrent])

  return {
    loginPrompt,
    importPdf(file: File): void {
      const isSignedIn = Boolean(getSession())
      // A new choice replaces the file that was waiting.
      pendingPdf.current = isSignedIn ? undefined : { file, at: Date.now() }
      setLoginPrompt(!isSignedIn)
      if (isSignedIn) startPdfOcrImport(file)
    },
    // Hides the prompt but keeps the file waiting, unlike clearPendingOcr.
    hideLoginPrompt: () => setLoginPrompt(false),
    clearPendingOcr(): void {
      pendingPdf.current = undefined
      setLoginPrompt(false)
    },
  }
}
