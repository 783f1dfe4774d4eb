import type { Gauge } from './bench'

/** What the browser calls a long task; it reports no shorter one. */
export const LONG_TASK_MS = 50
const SAMPLE_EVERY_MS = 2000

/** Reads 0 when no task was long. */
export const longestTask: Gauge = {
  name: 'longest task, beside a long task',
  unit: 'ms',
  limit: () => LONG_TASK_MS,
  start() {
    const tasks: PerformanceEntry[] = []
    const observer = new PerformanceObserver((list) => tasks.push(...list.getEntries()))
    observer.observe({ type: 'longtask' })
    return () => {
      tasks.push(...observer.takeRecords())
      observer.disconnect()
      return { reading: Math.max(0, ...tasks.map(({ duration }) => duration)), pausedMs: 0 }
    }
  },
}

/** Chromium's own, switched on by the runner's flags. */
declare const performance: Performance & { memory: { usedJSHeapSize: number } }
declare function gc(): void

/** The objects and array buffers that the work holds on to. Blobs are kept outside the page. */
export function memoryGrowth(limitName: string, limitBytes: () => number): Gauge {
  return {
    name: `most memory held by the page, beside ${limitName}`,
    unit: 'MB',
    limit: () => limitBytes() / 1e6,
    start() {
      const before = measureHeldMb()
      let peak = before
      let pausedMs = 0
      const timer = setInterval(() => {
        const from = performance.now()
        peak = Math.max(peak, measureHeldMb())
        pausedMs += performance.now() - from
      }, SAMPLE_EVERY_MS)
      return () => {
        clearInterval(timer)
        return { reading: peak - before, pausedMs }
      }
    },
  }
}

/** Without garbage, of which the browser leaves as much as the machine has room for. */
function measureHeldMb(): number {
  // Array buffers are freed behind a collection, and the next one waits for that.
  gc()
  gc()
  return performance.memory.usedJSHeapSize / 1e6
}
