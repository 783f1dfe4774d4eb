/*
 * Runs a restore as a chain of steps: read the file, ask about trashed books if there are matches,
 * ask for confirmation, then import with progress. The dialog draws the step and answers through
 * confirm and cancel. Each async part remembers the attempt number it began with and sets a step
 * only while that number still holds.
 */
import { useEffect, useRef, useState } from 'react'
import type { Book } from '../../../db/schema'
import { useCloseOnRouteChange } from '../../../platform/navigation/closeOnRouteChange'
import { showToast } from '../../../ui/overlays/useToast'
import { errorMessage } from '../../../utils/errorMessage'
import type { ParsedBackup } from '../restore/readBackupFile'
import type { RestoreProgress } from '../restore/restoreSteps'
import { formatRestoreMessage } from './backupTexts'

/** What the restore dialog shows. */
type RestoreStep =
  | { mode: 'progress'; progress: RestoreProgress }
  | { mode: 'trashConfirm' | 'confirm'; backup: ParsedBackup; trashMatches: Book[] }

export type RestoreFlow = ReturnType<typeof useRestoreFlow>

/** Leads from a backup file through the questions to the restore. Its code loads with the file. */
export function useRestoreFlow(onClosed?: () => void) {
  const [step, setStep] = useState<RestoreStep | null>(null)
  /** Grows when the dialog closes, so that work begun before cannot open it again. */
  const attempt = useRef(0)
  // Leaving the screen counts as a close, so late results set no state on it.
  useEffect(() => () => void attempt.current++, [])

  async function open(readFile: () => Blob | Promise<Blob>, message: string): Promise<void> {
    // With the counter at 0 this attempt is 1; closing makes it 2, and the parsed result is
    // dropped. A newer open outdates an older one in the same way.
    const own = ++attempt.current
    setStep(progressStep('parsing', message))
    // Needs no try here, since parseBackup turns a failure into an error step.
    const next = await parseBackup(readFile)
    if (own === attempt.current) setStep(next)
  }

  async function restore(backup: ParsedBackup, trashMatches: Book[]): Promise<void> {
    // Takes over the number of the attempt that asked the questions; raising it is left to open
    // and close.
    const own = attempt.current
    const onProgress = (progress: RestoreProgress) => {
      if (own === attempt.current) setStep({ mode: 'progress', progress })
      // The browser's history can leave the screen; the restore goes on, and its end must be told.
      else if (!isRunning(progress)) {
        showToast(formatRestoreMessage(progress), {
          tone: progress.stage === 'done' ? 'ok' : 'error',
        })
      }
    }
    // Set before the code loads, so the flow is busy at once and a second confirm finds no
    // question to answer.
    onProgress({ stage: 'importing', current: 0, total: 0, message: '' })
    try {
      // Inside the try, so that code that fails to load is reported like a failed import.
      const { restoreBackup } = await import('../restore/restoreBackup')
      await restoreBackup(backup, {
        onProgress,
        restoreTrashedIds: trashMatches.map(({ id }) => id),
      })
    } catch (error) {
      onProgress({
        stage: 'error',
        current: 0,
        total: 0,
        message: `导入失败: ${errorMessage(error)}`,
      })
    }
  }

  // The trash question leads to the confirmation with its matches kept; only the second yes starts
  // the restore and passes their ids on. In a progress step nothing happens.
  function confirm(): void {
    if (step?.mode === 'trashConfirm') setStep({ ...step, mode: 'confirm' })
    else if (step?.mode === 'confirm') restore(step.backup, step.trashMatches)
  }

  function close(): void {
    attempt.current++
    setStep(null)
    // Comes last because the callback may open the next file, whose step must not be overwritten
    // by the null above.
    onClosed?.()
  }
  // Calls close and not cancel, so a route change closes the dialog even while busy; the import
  // then reports its end in a toast.
  useCloseOnRouteChange(step !== null, close)

  const isBusy = step?.mode === 'progress' && isRunning(step.progress)
  const cancel = () => {
    if (!isBusy) close()
  }
  return { step, isBusy, open, confirm, cancel }
}

export function isRunning({ stage }: RestoreProgress): boolean {
  return stage === 'parsing' || stage === 'importing'
}

async function parseBackup(readFile: () => Blob | Promise<Blob>): Promise<RestoreStep> {
  try {
    // Reading the file and loading the code do not depend on each other, so they run side by side.
    const [file, { readBackupFile }, { findTrashedBackupBooks }] = await Promise.all([
      readFile(),
      import('../restore/readBackupFile'),
      import('../restore/restoreBooks'),
    ])
    const backup = await readBackupFile(file)
    const trashMatches = await findTrashedBackupBooks(backup.manifest)
    return { mode: trashMatches.length > 0 ? 'trashConfirm' : 'confirm', backup, trashMatches }
  } catch (error) {
    return progressStep('error', `解析失败: ${errorMessage(error)}`)
  }
}

function progressStep(stage: RestoreProgress['stage'], message: string): RestoreStep {
  return { mode: 'progress', progress: { stage, current: 0, total: 0, message } }
}
