import { useCallback } from 'react'
import { useToast } from '../../ui/overlays/useToast'

export type ShowToast = (
  message: string,
  action?: { label: string; onClick: () => void } | null,
  durationMs?: number,
) => void

/** Long enough to reach the action. */
const READER_ACTION_TOAST_MS = 5000

/** The reading screen's one toast; the function keeps its identity. */
export function useReaderToast(): ShowToast {
  const { show } = useToast()
  return useCallback(
    (message, action, durationMs = action ? READER_ACTION_TOAST_MS : undefined) =>
      show(message, { action, durationMs }),
    [show],
  )
}
