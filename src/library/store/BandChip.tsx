import { bandOfCoverage } from '../../vocab/coverage/coverageBands'
import './catalogBooks.css'

/** The fit band of a coverage; nothing without one. */
export function BandChip({ coverage }: { coverage: number | undefined }) {
  const band = bandOfCoverage(coverage)
  if (!band) return null
  return (
    <span className="badge catalog-band" data-band={band.id}>
      {band.label}
    </span>
  )
}
