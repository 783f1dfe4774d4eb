/*
 * Explains the readability bands in a sheet: what each one means, which band the recommendations
 * begin with, and a button to take the vocabulary test again. The owner holds the open state and
 * supplies the figures, and this code turns them into sentences.
 */
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { Button } from '../../ui/controls/Button'
import { Sheet } from '../../ui/overlays/Sheet'
import { formatCount } from '../../utils/text/formatCount'
import { COVERAGE_BANDS, type CoverageBand } from '../../vocab/coverage/coverageBands'

interface ReadabilityBandsSheetProps {
  open: boolean
  /**
   * Null and 0 both leave the number out of the sentence.
   */
  baselineSize: number | null
  /** That of the first recommended book. */
  firstBand: CoverageBand | null
  /** No book of the catalog is at the user's level. */
  missingFit: boolean
  /**
   * Told just in the note for `missingFit`, which also needs a `firstBand`.
   */
  bookCount: number
  onClose: () => void
}

export function ReadabilityBandsSheet({
  open,
  baselineSize,
  firstBand,
  missingFit,
  bookCount,
  onClose,
}: ReadabilityBandsSheetProps) {
  const size = baselineSize ? ` ${formatCount(Math.round(baselineSize))} 词` : ''
  // The owner is told to close before the route changes, so its open state doesn't outlast the
  // visit.
  const retest = () => {
    onClose()
    navigateTo(ROUTES.vocabTestBefore(ROUTES.bookstore))
  }
  return (
    <Sheet open={open} title="你的可读性档位" onClose={onClose}>
      <p className="discover-bands-basis t-sub muted">按你的词汇量{size}计算 · 覆盖率越高越简单</p>
      <ul className="discover-bands">
        {COVERAGE_BANDS.map((band) => (
          <li key={band.id} data-band={band.id}>
            <b>{band.label}</b>
            <span>{band.hint}</span>
            <small className="num">读懂 {bandRangeText(band)}</small>
          </li>
        ))}
      </ul>
      {firstBand && (
        <p className="discover-bands-note t-sub sec">
          {missingFit
            ? `当前这 ${formatCount(bookCount)} 本里没有落在 n+1 的书，最接近的一批你只能读懂约 ${bandRangeText(firstBand)}`
            : `当前推荐从 ${firstBand.label} 开始`}
        </p>
      )}
      <Button block onClick={retest}>
        重新测试词汇量
      </Button>
    </Sheet>
  )
}

/**
 * A band without `max` is open at the top: a `min` of 98 alone reads "98% 以上", while 90 with a
 * `max` of 95 reads "90–95%".
 */
function bandRangeText({ min, max }: CoverageBand): string {
  return max === undefined ? `${min}% 以上` : `${min}–${max}%`
}
