import { useCallback } from 'react'
import { useLoaded } from '../../ui/useLoaded'
import { changeLogSettled } from './writeQueue'

/** Reads from the change log, after the writes that were started before. */
export function useLogRead<Value>(read: () => Promise<Value>) {
  return useLoaded(
    useCallback(() => changeLogSettled().then(read), [read]),
    'vocabChangeLog',
  )
}
