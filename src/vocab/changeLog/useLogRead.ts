import { useEffect, useState } from 'react'
import { changeLogSettled } from './writeQueue'

export interface LogRead<Value> {
  /** Undefined while it is being read, and after a failure. */
  value?: Value
  failed: boolean
  retry: () => void
}

/** Reads from the change log, again whenever `read` changes; an overtaken read is dropped. */
export function useLogRead<Value>(read: () => Promise<Value>): LogRead<Value> {
  const [attempt, setAttempt] = useState(0)
  const [outcome, setOutcome] = useState<{ read: unknown; attempt: number; value?: Value }>()
  useEffect(() => {
    let isCurrent = true
    changeLogSettled()
      .then(read)
      .catch((error) => void console.error('[vocabChangeLog] read failed:', error))
      .then((value) => isCurrent && setOutcome({ read, attempt, value }))
    return () => {
      isCurrent = false
    }
  }, [read, attempt])
  const current = outcome?.read === read && outcome.attempt === attempt ? outcome : undefined
  return {
    value: current?.value,
    failed: current !== undefined && current.value === undefined,
    retry: () => setAttempt(attempt + 1),
  }
}
