import { preloadScreens } from './view/Screen'

interface StartTask {
  /** Counted from the first render, so that the first page is drawn undisturbed. */
  afterMs: number
  run: () => Promise<unknown>
}

const START_TASKS: readonly StartTask[] = [{ afterMs: 2500, run: preloadScreens }]

/** Starts the background work of every run; a failure concerns nobody. Returns the way to call it off. */
export function runStartTasks(): () => void {
  const timers = START_TASKS.map(({ afterMs, run }) =>
    setTimeout(() => run().catch(() => {}), afterMs),
  )
  return () => timers.forEach(clearTimeout)
}
