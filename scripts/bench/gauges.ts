import type { Gauge } from './bench'

/** What the browser calls a long task; it reports no shorter one. */
export const LONG_TASK_MS = 50
const SAMPLE_EVERY_MS = 50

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
      return Math.max(0, ...tasks.map(({ duration }) => duration))
    }
  },
}

/** Chromium's own, switched on by the runner's flags. */
declare const performance: { memory: { usedJSHeapSize: number } }
declare function gc(): void

/** Objects and array buffers, garbage included. Blobs are kept by the browser, outside the page. */
export function memoryGrowth(limitName: string, limitBytes: () => number): Gauge {
  const usedMb = () => performance.memory.usedJSHeapSize / 1e6
  return {
    name: `peak growth of the page's memory, beside ${limitName}`,
    unit: 'MB',
    limit: () => limitBytes() / 1e6,
    start() {
      gc()
      const before = usedMb()
      let peak = before
      const sample = () => {
        peak = Math.max(peak, usedMb())
      }
      const timer = setInterval(sample, SAMPLE_EVERY_MS)
      return () => {
        clearInterval(timer)
        sample()
        return peak - before
      }
    },
  }
}
