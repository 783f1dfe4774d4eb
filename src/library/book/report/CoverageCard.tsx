/*
 * Shows how well a book suits the user's vocabulary, or a prompt to take the vocabulary test. The
 * figures come ready-made in the report; what is decided here is their colour, by fixed thresholds
 * for coverage and new words and by the star count for the badge.
 */
import { Button } from '../../../ui/controls/Button'
import { formatCount } from '../../../utils/text/formatCount'
import type { FullBookAnalysis } from '../../../vocab/bookAnalysisCache'
import './reportCards.css'

/** By stars, from one to five. */
const BADGE_TONES = ['not-rec', 'discourage', 'challenge', 'comfort', 'ideal']
/**
 * The limit itself counts as many: 15 turns the figure rose, 14.9 does not.
 */
const MANY_NEW_WORDS_PER_PAGE = 15

export function CoverageCard({ report }: { report: FullBookAnalysis }) {
  // Stars must be a count from 0 to 5, since `repeat` throws on a negative number, and the badge
  // needs at least 1 to find its tone.
  const { coverage, recommendationStars: stars, newWordsPerPage } = report
  const perPageColor = newWordsPerPage >= MANY_NEW_WORDS_PER_PAGE ? '--rose' : '--book-tier-3'
  return (
    <section className="card book-card">
      <h3>难度</h3>
      <div className="coverage-fit t-small muted">
        <p>
          <b style={{ color: coverageColor(coverage) }}>{coverage.toFixed(1)}%</b>
          词汇覆盖率
        </p>
        <p className="coverage-verdict">
          <span className="coverage-stars" role="img" aria-label={`推荐 ${stars} 星`}>
            {'★'.repeat(stars)}
            <span>{'★'.repeat(5 - stars)}</span>
          </span>
          <span className="badge" style={nPlusOneBadgeStyle(stars)}>
            {report.n1Label}
          </span>
          {report.difficultyLabel}
        </p>
      </div>
      <p className="t-sub sec">
        读完可收获{' '}
        <b style={{ color: 'var(--book-tier-1)' }}>{formatCount(report.unknownLemmaCount)}</b>{' '}
        个新词 · 每页约遇{' '}
        <b style={{ color: `var(${perPageColor})` }}>{formatCount(newWordsPerPage)}</b> 个生词
      </p>
    </section>
  )
}

/** Stands in for the coverage until the user's vocabulary is known. */
export function VocabTestPromptCard({ onStart }: { onStart: () => void }) {
  return (
    <section className="card book-card coverage-prompt">
      <span aria-hidden="true">🎯</span>
      <h3>测试词汇量，解锁你的阅读报告</h3>
      <p className="t-small muted">词汇覆盖率 · 推荐星级 · 每页生词量</p>
      <Button small onClick={onStart}>
        去测试词汇量
      </Button>
    </section>
  )
}

/**
 * Compares the unrounded value, so 94.96 is shown as 95.0% but is still amber. Exactly 95 gets the
 * primary colour and exactly 90 is amber.
 */
function coverageColor(coverage: number): string {
  if (coverage >= 95) return 'var(--primary)'
  return coverage >= 90 ? 'var(--amber)' : 'var(--rose)'
}

function nPlusOneBadgeStyle(stars: number) {
  // Three stars take index 2, 'challenge', and so the variables `--n1-challenge-bg` and
  // `--n1-challenge-fg`.
  const tone = BADGE_TONES[stars - 1]
  return { background: `var(--n1-${tone}-bg)`, color: `var(--n1-${tone}-fg)` }
}
