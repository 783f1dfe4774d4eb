/*
 * Gives the runner two functions on `window`: one lists the benches found in the source folders,
 * the other runs one of them by name and returns its medians. The modules are loaded once, by the
 * promise in `benches`, which both functions await.
 */
import { type Bench, type BenchResult, median } from './bench'

const WARM_UP_ROUNDS = 2

declare global {
  interface Window {
    benchNames: () => Promise<string[]>
    runBench: (name: string) => Promise<BenchResult[]>
  }
}

const files = import.meta.glob<Record<string, unknown>>('/{src,engine}/**/__bench__/*.bench.ts')
const benches = loadBenches()

window.benchNames = async () => [...(await benches).keys()]

/** Both sides take turns, so that a busy moment of the machine spoils neither alone. */
window.runBench = async (name) => {
  const bench = (await benches).get(name)!
  const { gauge } = bench
  const readings: number[] = []
  const ours: number[] = []
  const bare: number[] = []
  await bench.setup?.()
  try {
    // With the defaults the counter goes from -2 to 14: two rounds whose durations are dropped and
    // fifteen that count.
    for (let round = -(bench.warmUps ?? WARM_UP_ROUNDS); round < (bench.rounds ?? 15); round++) {
      const stopGauge = gauge?.start()
      const mine = await time(bench.ours)
      const { reading = 0, pausedMs = 0 } = stopGauge?.() ?? {}
      // Readings of warm-up rounds are kept, so the worst of them can become the figure of the
      // second row.
      readings.push(reading)
      const platform = await time(bench.bare)
      if (round < 0) continue
      ours.push(mine - pausedMs)
      bare.push(platform)
    }
  } finally {
    await bench.teardown?.()
  }
  const duration = { name, ours: median(ours), bare: median(bare) }
  if (!gauge) return [duration]
  const worst = { ours: Math.max(...readings), bare: gauge.limit(), unit: gauge.unit }
  return [duration, { name: `${name}; ${gauge.name}`, ...worst }]
}

async function loadBenches(): Promise<Map<string, Bench>> {
  const found = new Map<string, Bench>()
  for (const load of Object.values(files)) {
    // An export may be one bench or an array of them; of two with the same name the later one
    // stays.
    for (const exported of Object.values(await load()).flat()) {
      const bench = exported as Bench
      found.set(bench.name, bench)
    }
  }
  return found
}

async function time(work: () => unknown): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}
