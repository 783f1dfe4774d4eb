/*
 * Shows the recommended books on the discover tab, or what stands in their way. DiscoverPicks goes
 * through the coverage step by step: nothing until the baseline is checked, a prompt for the
 * vocabulary test without a baseline, a note while the coverage isn't ready, and then the rail of
 * picks. The rail also opens the sheet that explains the bands and adds a line if even its first
 * book isn't in the band "n+1".
 */
import { useMemo, useState } from 'react'
import { nativeBridge } from '../../platform/nativeBridge'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/icons/Icon'
import type { CoverageStatus } from '../../vocab/coverage/catalogCoverage'
import { bandOfCoverage } from '../../vocab/coverage/coverageBands'
import type { BookstoreCoverage } from '../../vocab/coverage/useBookstoreCoverage'
import type { CatalogBook } from '../catalog/catalogFiles'
import { pickDiscoverBooks } from '../catalog/fitOrder'
import { CatalogBookTile } from './CatalogBookTile'
import { ReadabilityBandsSheet } from './ReadabilityBandsSheet'

interface DiscoverPicksProps {
  books: CatalogBook[]
  coverage: BookstoreCoverage
  coversEnabled: boolean
  onOpen: (book: CatalogBook) => void
}

/**
 * A status without an entry gets the general note in DiscoverPicks; "ready" never comes to this
 * lookup.
 */
const COVERAGE_NOTES: Partial<Record<CoverageStatus, string>> = {
  loading: '正在计算覆盖率…',
  partial: '正在计算覆盖率…',
  'load-failed': '覆盖率数据加载失败',
}

/** The books that fit the user, or why there are none to show yet. */
export function DiscoverPicks(props: DiscoverPicksProps) {
  const { baselineChecked, hasBaseline, status } = props.coverage
  // Has to stand before the test for a baseline, or users who have one could be shown the test
  // prompt while it is still being looked up.
  if (!baselineChecked) return null
  if (!hasBaseline) return <VocabTestPrompt />
  if (status === 'ready') return <PicksRail {...props} />
  return <p className="discover-note">{COVERAGE_NOTES[status] ?? '覆盖率暂不可用'}</p>
}

/**
 * The whole card is the button. Its "去测试" is a span with the look of a button, because HTML
 * doesn't allow a button inside another.
 */
function VocabTestPrompt() {
  return (
    <button
      type="button"
      className="card discover-card"
      onClick={() => navigateTo(ROUTES.vocabTestBefore(ROUTES.bookstore))}
    >
      <span className="row-main">
        <b>做完词汇量测试，按你的水平选书</b>
        <small>测完每本书会标出档位，并优先推荐 n+1</small>
      </span>
      <span className="btn btn-primary btn-small">去测试</span>
    </button>
  )
}

function PicksRail({ books, coverage, coversEnabled, onOpen }: DiscoverPicksProps) {
  const { coverageById, baselineSize } = coverage
  const [explaining, setExplaining] = useState(false)
  // Picks again only when the books or the coverage map are replaced, so opening the sheet doesn't
  // repeat the work.
  const picks = useMemo(() => pickDiscoverBooks(books, coverageById), [books, coverageById])
  // Without picks there is no id to look up, and the band is asked for with undefined.
  const firstBand = bandOfCoverage(picks[0] && coverageById.get(picks[0].id))
  // The picks begin with the best fit of the whole catalog.
  const missingFit = firstBand !== null && firstBand.id !== 'n+1'
  return (
    <section aria-label="为你推荐">
      <div className="catalog-heading">
        <h2>
          <button
            type="button"
            className="discover-explain"
            aria-label="查看你的可读性档位说明"
            onClick={() => setExplaining(true)}
          >
            为你推荐
            <Icon name="info" size={16} />
          </button>
        </h2>
        <Button small variant="plain" onClick={() => navigateTo(ROUTES.bookstoreRecommend)}>
          查看全部
        </Button>
      </div>
      <div className="catalog-rail">
        {picks.map((book) => (
          <CatalogBookTile
            key={book.id}
            book={book}
            coverage={coverageById.get(book.id)}
            coversEnabled={coversEnabled}
            onOpen={onOpen}
          />
        ))}
      </div>
      {missingFit && <MissingFitLine />}
      <ReadabilityBandsSheet
        open={explaining}
        baselineSize={baselineSize}
        firstBand={firstBand}
        missingFit={missingFit}
        bookCount={books.length}
        onClose={() => setExplaining(false)}
      />
    </section>
  )
}

/**
 * The import is a button in the native app and plain text elsewhere. The scan screen gets the
 * bookstore as the place the user came from.
 */
function MissingFitLine() {
  const scan = () => navigateTo(ROUTES.bookScan, { state: { from: ROUTES.bookstore } })
  return (
    <p className="discover-note discover-missing-fit">
      <span className="sec">当前没有适合你的最佳图书</span>
      {nativeBridge.isNative() ? (
        <Button small variant="plain" onClick={scan}>
          导入本地书籍
        </Button>
      ) : (
        <span>导入本地书籍</span>
      )}
    </p>
  )
}
