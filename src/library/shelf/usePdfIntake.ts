import { useEffect, useRef, useState } from 'react'
import { startPdfOcrImport } from '../../ai/ocr/ocrImport'
import { getSession } from '../../platform/account/session'

export type PdfIntake = ReturnType<typeof usePdfIntake>

const WAITING_LIFE_MS = 10 * 60_000

/** Hands a PDF to recognition; one that is chosen while signed out waits for the user's return. */
export function usePdfIntake(isCurrent: boolean) {
  const waiting = useRef<{ file: File; at: number }>(undefined)
  const [isAskingToSignIn, setAskingToSignIn] = useState(false)

  useEffect(() => {
    if (!isCurrent || !waiting.current || !getSession()) return
    const { file, at } = waiting.current
    waiting.current = undefined
    setAskingToSignIn(false)
    if (Date.now() - at <= WAITING_LIFE_MS) startPdfOcrImport(file)
  }, [isCurrent])

  return {
    isAskingToSignIn,
    importPdf(file: File): void {
      const isSignedIn = Boolean(getSession())
      waiting.current = isSignedIn ? undefined : { file, at: Date.now() }
      setAskingToSignIn(!isSignedIn)
      if (isSignedIn) startPdfOcrImport(file)
    },
    hideSignInPrompt: () => setAskingToSignIn(false),
    dropWaitingPdf(): void {
      waiting.current = undefined
      setAskingToSignIn(false)
    },
  }
}
