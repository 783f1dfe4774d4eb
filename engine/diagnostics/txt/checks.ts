export interface CheckResult {
  id: string
  name: string
  pass: boolean
  detail: string
}

/** The page global `__txtVerify`; everything in it is final once `done` is true. */
export interface CheckRun {
  done: boolean
  results: CheckResult[]
  meta: object
  error: string | null
}

export type Recorder = (id: string, name: string, pass: boolean, detail?: string) => void

/** Runs a page's checks and always ends with a report. `checks` resolves to the run's `meta`. */
export async function runChecks(
  tag: string,
  checks: (record: Recorder) => Promise<object>,
): Promise<void> {
  const run: CheckRun = { done: false, results: [], meta: {}, error: null }
  Object.assign(window, { __txtVerify: run })
  try {
    run.meta = await checks((id, name, pass, detail = '') => {
      run.results.push({ id, name, pass, detail })
      console.log(`${tag}[${pass ? 'PASS' : 'FAIL'}] ${id} ${name}${detail && ` — ${detail}`}`)
    })
  } catch (error) {
    run.error = error instanceof Error ? `${error.message}\n${error.stack}` : String(error)
    console.error(`${tag} 验证过程抛错:`, error)
  } finally {
    run.done = true
  }
}

export function listFractions(fractions: number[]): string {
  return `[${fractions.map((fraction) => fraction.toFixed(4)).join(', ')}]`
}

export function isNear(value: number | undefined, expected: number): boolean {
  return value !== undefined && Math.abs(value - expected) < 1e-9
}
