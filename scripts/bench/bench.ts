/**
 * One measured piece of work beside the bare platform doing the same, so that the ratio means the
 * same on every machine. Benches stand in __bench__/*.bench.ts and export records of this form.
 */
export interface Bench {
  name: string
  /** How often each side runs; 15 when absent. */
  rounds?: number
  /** Unmeasured rounds before those; 2 when absent. Work that takes seconds needs fewer. */
  warmUps?: number
  setup?: () => Promise<void>
  ours: () => unknown
  bare: () => unknown
  teardown?: () => Promise<void>
  /** Watches `ours`; its worst reading becomes a second row. */
  gauge?: Gauge
}

/** A figure other than the duration, which has to stay under a limit. */
export interface Gauge {
  name: string
  unit: string
  limit: () => number
  /** The returned function stops watching; `pausedMs` is how long watching held up the work. */
  start: () => () => { reading: number; pausedMs: number }
}

export interface BenchResult {
  name: string
  ours: number
  bare: number
  /** "ms" when absent. */
  unit?: string
}

export function median(values: number[]): number {
  const sorted = values.toSorted((a, b) => a - b)
  return sorted[Math.floor(sorted.length / 2)] ?? 0
}
