export type CoverageBandId = 'n' | 'n+1' | 'n+2' | 'n+3' | 'n+4'

/** How well a book fits a user whose coverage of it is at least `min` and below `max` percent. */
export interface CoverageBand {
  id: CoverageBandId
  label: string
  hint: string
  min: number
  max?: number
}

export const COVERAGE_BANDS: readonly CoverageBand[] = [
  { id: 'n', label: 'n', hint: '过于简单', min: 98 },
  { id: 'n+1', label: 'n+1', hint: '适合', min: 95, max: 98 },
  { id: 'n+2', label: 'n+2', hint: '难度递增', min: 90, max: 95 },
  { id: 'n+3', label: 'n+3', hint: '更难', min: 87, max: 90 },
  { id: 'n+4', label: 'n+4', hint: '很吃力', min: 0, max: 87 },
]

/** Best fit first. */
export const COVERAGE_BAND_ORDER: readonly CoverageBandId[] = ['n+1', 'n+2', 'n', 'n+3', 'n+4']

export function bandOfCoverage(coverage: unknown): CoverageBand | null {
  if (typeof coverage !== 'number' || !Number.isFinite(coverage)) return null
  return COVERAGE_BANDS.find(({ min }) => coverage >= min) ?? null
}
