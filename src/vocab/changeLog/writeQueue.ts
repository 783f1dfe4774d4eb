import { createSerialQueue } from '../../utils/async'

/** Every write to the change log starts from the total that the one before it stored. */
export const queueWrite = createSerialQueue()

/** Resolves when the writes that were started so far have ended. */
export function changeLogSettled(): Promise<void> {
  return queueWrite(async () => {})
}
