/*
 * Sums up a finished visit and offers the ways out. The counts come from the visit; the hint about
 * skipped words appears only if there were some, and the deck button only if the visit has a last
 * deck.
 */
import { getRootDeckId } from '../../db/database'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/icons/Icon'
import { formatCount } from '../../utils/text/formatCount'
import { clearCardifySnapshot } from './cardifySnapshot'
import type { CardifyVisit } from './cardifyVisit'

/** The end of a visit, with what it has brought. */
export function CardifyDoneScreen({ visit, onBack }: { visit: CardifyVisit; onBack: () => void }) {
  const { createdCount, skippedCount, lastDeckId } = visit
  return (
    <main className="cardify-done column">
      <span className="cardify-done-badge">
        <Icon name="check" />
      </span>
      <h2 className="t-title">生词制卡完成</h2>
      <p className="sec num">{`制卡 ${formatCount(createdCount)} 张\u3000·\u3000跳过 ${formatCount(skippedCount)} 个`}</p>
      {skippedCount > 0 && (
        <p className="t-sub muted">
          <span className="phrase">跳过的词仍留在我的摘录，</span>
          <span className="phrase">下次制卡时会再次出现</span>
        </p>
      )}
      <Button block variant="primary" onClick={onBack}>
        完成，返回我的摘录
      </Button>
      {lastDeckId !== null && (
        <Button block onClick={() => goToDeck(lastDeckId)}>
          去牌组看看
        </Button>
      )}
    </main>
  )
}

/**
 * The saved place is cleared before leaving for the deck. The deck's root is looked up first,
 * because the route is opened for the root deck and not for the deck the card went into. The route
 * state names this page as the origin.
 */
async function goToDeck(deckId: number): Promise<void> {
  clearCardifySnapshot()
  navigateTo(ROUTES.deck(await getRootDeckId(deckId)), { state: { from: ROUTES.cardify } })
}
