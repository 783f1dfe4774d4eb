/*
 * Puts the ranking of hard words on a page and compares it with the board of the day before. The
 * ranking loads first, and `useBoardChanges` then stores it and yields the changes by card id. The
 * summary and the rows both work on the same slice of the ranking, so the movement totals cover
 * just the cards in view. At most one row is open at a time, since a single `expandedId` is kept.
 */
import { useCallback, useState } from 'react'
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import {
  DIFFICULT_LIST_SIZE,
  type DifficultCardStat,
  useDifficultCards,
} from '../../reviews/difficultCards'
import { IconButton } from '../../ui/controls/Button'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { Icon } from '../../ui/icons/Icon'
import { SkeletonGate } from '../../ui/skeletons/SkeletonGate'
import { ReviewStatsSkeleton } from '../../ui/skeletons/stats'
import { useLoaded } from '../../ui/useLoaded'
import { useTodayKey } from '../../utils/time/useTodayKey'
import { BoardSummary } from './BoardSummary'
import { HardWordRow } from './HardWordRow'
import {
  type BoardChanges,
  dismissHardWordTipToday,
  summarizeBoardChanges,
  updateHardWordBoard,
} from './hardWordBoard'
import './board.css'

const DEFAULT_SHOWN = 30

/** The board of the words that the user keeps forgetting. */
export function ReviewStatsPage() {
  const ranking = useDifficultCards(DIFFICULT_LIST_SIZE)
  const board = useBoardChanges(ranking)
  const [shownCount, setShownCount] = useState(DEFAULT_SHOWN)
  const [expandedId, setExpandedId] = useState<number | null>(null)
  const [tipClosed, setTipClosed] = useState(false)
  // The slice may be shorter than the wanted count: with 12 ranked words and the default of 30 it
  // holds 12. The summary gets this real length, so its field and the review limit match the list.
  const shown = ranking?.slice(0, shownCount) ?? []
  const shownIds = shown.map(({ cardId }) => cardId)
  const { goBack } = useBackTarget({
    onBack: () => {
      // The closure still holds the old `expandedId` after the setter has run, so the result tells
      // whether a row was open before. An open card that a smaller count has cut from the list
      // does not count.
      setExpandedId(null)
      return expandedId !== null && shownIds.includes(expandedId)
    },
  })

  // The changes cover the whole ranking, but only the shown ids are summed up. A failed comparison
  // gives null, which leaves the movement line empty and the rows without marks.
  const movement = board ? summarizeBoardChanges(board.changes, shownIds) : null
  // Only undefined means that the comparison is still running. A null board counts as ready, so a
  // failed snapshot does not keep the list from showing.
  const ready = ranking !== null && board !== undefined
  const closeTip = () => {
    // The tip goes away at once, whatever becomes of the write. If storing the day fails, it is
    // closed only for as long as this page stays mounted.
    setTipClosed(true)
    dismissHardWordTipToday().catch((error) => console.warn('[ReviewStatsPage]', error))
  }

  return (
    <div className="page">
      <SubPageHeader title="难词诊所" onBack={goBack} />
      <SkeletonGate route ready={ready} className="page-gate" skeleton={<ReviewStatsSkeleton />}>
        {ready && (
          <main className="page-body">
            <div className="page-column">
              <BoardSummary
                rankedCount={ranking.length}
                shownCount={shown.length}
                onShownCountChange={setShownCount}
                movement={movement}
                studiedYesterday={board?.studiedYesterday ?? false}
              />
              <section className="inset-grouped board-list">
                {shown.length === 0 && (
                  <p className="board-empty">还没有顽固词，继续学习就会积累</p>
                )}
                {shown.length > 0 && board?.showTip && !tipClosed && (
                  <p className="row board-tip">
                    <Icon name="info" size={16} />
                    <span className="row-main">昨天没有学习记录，排名保持不变</span>
                    <IconButton icon="close" size={16} label="关闭提示" onClick={closeTip} />
                  </p>
                )}
                {shown.map((stat, index) => (
                  <HardWordRow
                    key={stat.cardId}
                    stat={stat}
                    place={index + 1}
                    change={board?.changes.get(stat.cardId)}
                    reserve={movement?.status === 'changed'}
                    expanded={stat.cardId === expandedId}
                    onToggle={() => setExpandedId(stat.cardId === expandedId ? null : stat.cardId)}
                  />
                ))}
              </section>
            </div>
          </main>
        )}
      </SkeletonGate>
    </div>
  )
}

/** Undefined until the first comparison has ended, null when the latest one has failed. */
function useBoardChanges(ranking: DifficultCardStat[] | null): BoardChanges | null | undefined {
  const today = useTodayKey()
  // biome-ignore lint/correctness/useExhaustiveDependencies: each day is compared with the one before
  const compare = useCallback(async () => {
    if (!ranking) return undefined
    // The whole ranking is stored, not just the shown slice, so changing the count neither runs
    // the comparison again nor makes cards look new. The error is caught here because null is a
    // valid outcome for the page.
    return updateHardWordBoard(ranking.map(({ cardId }) => cardId)).catch((error) => {
      console.warn('[ReviewStatsPage] 榜单快照失败（忽略）', error)
      return null
    })
  }, [ranking, today])
  return useLoaded(compare, 'ReviewStatsPage', { keepValue: true }).value
}
