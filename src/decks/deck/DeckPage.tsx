/*
 * Shows the cards of one deck and ties together paging, batch selection, deletion and the detail
 * sheet. The rows come from the paginated list, whereas counts and "select all" use a live query
 * of the deck's card ids, so they also cover cards that are not loaded yet. One nullable set
 * carries batch mode: null means viewing, an empty set means batch mode with nothing chosen.
 * Deletions report back through one callback, which tidies the selection, the open card and the
 * focus card together.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useLocation, useParams } from 'react-router-dom'
import { type Card, db, getCardIdsOfDeck } from '../../db/database'
import { isSafeKnownPath } from '../../platform/navigation/backTargets'
import { goBackTo } from '../../platform/navigation/browserHistory'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { navigateTo, type RouteState } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { Button, IconButton } from '../../ui/controls/Button'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { StateMessage } from '../../ui/controls/StateMessage'
import { VirtualList } from '../../ui/controls/VirtualList'
import { DeckPageSkeleton } from '../../ui/skeletons/cards'
import { SkeletonGate } from '../../ui/skeletons/SkeletonGate'
import { formatCount } from '../../utils/text/formatCount'
import { CardDetailSheet } from '../card/CardDetailSheet'
import { apkgImportManager, isImportRunning } from '../pack/importManager'
import { CardListRow, DeckCardRow } from './CardRows'
import { useCardDeletion } from './useCardDeletion'
import { useCardsPaginated } from './useCardsPaginated'
import { useDuplicateNumbers } from './useDuplicateNumbers'
import './deckPage.css'

/**
 * Given to the virtual list as the height of each row, so it has to agree with the height that the
 * rows really have.
 */
const CARD_ROW_HEIGHT = 46
const CLOCK_TICK_MS = 30_000
/**
 * One shared array, so that the default keeps its identity from render to render; a literal in the
 * call would be a new value each time.
 */
const NO_IDS: number[] = []

/** Every card of a deck and of the decks below it, to look at, edit and delete. */
export function DeckPage() {
  // A missing or non-numeric id gives 0.
  const deckId = Number(useParams().id) || 0
  // The key mounts everything anew for another deck. `useCardsPaginated` relies on this, as it
  // reads its cache and loads the first page only on mounting; selection and open card start
  // afresh too.
  return <DeckCards key={deckId} deckId={deckId} />
}

function DeckCards({ deckId }: { deckId: number }) {
  const state: RouteState | null = useLocation().state
  // The origin in the route state is used only if it passes the path check; otherwise going back
  // leads to the flashcard home.
  const from = isSafeKnownPath(state?.from) ? state.from : ROUTES.flashcardHome
  // Null stands for a query that has not answered yet, undefined for a deck that does not exist.
  // The checks below depend on the difference.
  const deck = useLiveStoreQuery(() => db.decks.get(deckId), [deckId], null)
  const cardIds = useLiveStoreQuery(() => getCardIdsOfDeck(deckId), [deckId], NO_IDS)
  const sequences = useDuplicateNumbers(cardIds)
  const list = useCardsPaginated(deckId)
  const focus = useFocusCard(state)
  const now = useClock()
  /** Null outside batch mode. */
  const [selection, setSelection] = useState<ReadonlySet<number> | null>(null)
  const [openCard, setOpenCard] = useState<Card | null>(null)
  useAfterImport(list.reload)

  const deletion = useCardDeletion({
    ...list,
    onDeleted(deletedIds) {
      const deleted = new Set(deletedIds)
      // Null stays null, so a deletion does not switch batch mode on. Deleting 5 from a selection
      // of 3, 5 and 8 leaves 3 and 8; after a batch deletion the set is empty, but batch mode
      // stays.
      setSelection((ids) => ids && new Set([...ids].filter((id) => !deleted.has(id))))
      setOpenCard(null)
      if (focus.card && deleted.has(focus.card.id)) focus.close()
    },
  })

  const goBack = () => goBackTo(from)
  useHardwareBack(from, () => {
    goBack()
    return true
  })

  const renderViewRow = (card: Card) => (
    <CardListRow
      card={card}
      sequence={sequences.get(card.id)}
      now={now}
      isExpanded={card.id === openCard?.id}
      onView={setOpenCard}
    />
  )
  // Takes the selection as an argument, because the state itself may be null.
  const renderBatchRow = (card: Card, selected: ReadonlySet<number>) => (
    <DeckCardRow
      card={card}
      sequence={sequences.get(card.id)}
      now={now}
      selected={selected.has(card.id)}
      onToggle={() => setSelection(toggled(selected, card.id))}
      onDelete={() => deletion.deleteAtOnce(card.id)}
    />
  )

  // This return has to stay below the hooks, which must run in the same order on every render.
  if (deck === undefined) {
    return (
      <div className="page">
        <SubPageHeader title="预览卡片" onBack={goBack} />
        <StateMessage icon="cards" title="牌组不存在" />
      </div>
    )
  }

  // The first condition keeps an empty deck, where 0 equals 0, from counting as fully selected.
  // Comparing sizes is enough as long as the selection holds only ids of this deck.
  const isAllSelected = cardIds.length > 0 && selection?.size === cardIds.length
  return (
    <div className="page deck-page" data-batch={selection ? '' : undefined}>
      <SubPageHeader title="预览卡片" onBack={goBack}>
        {deck?.source === 'custom' && (
          <IconButton
            icon="plus"
            label="添加到词书"
            onClick={() => navigateTo(ROUTES.addWords(deckId))}
          />
        )}
        {from !== ROUTES.decks && (
          <Button
            small
            variant={selection ? 'soft' : 'plain'}
            aria-pressed={selection !== null}
            onClick={() => setSelection(selection ? null : new Set())}
          >
            批量
          </Button>
        )}
      </SubPageHeader>
      <SkeletonGate
        route
        ready={!list.loading && deck !== null}
        skeleton={<DeckPageSkeleton />}
        className="deck-page-body"
      >
        {focus.card && (
          <section className="deck-page-focus column">
            <header className="t-sub muted">
              来自我的摘录
              <IconButton icon="close" size={16} label="关闭定位卡片" onClick={focus.close} />
            </header>
            <div className="inset-grouped">{renderViewRow(focus.card)}</div>
          </section>
        )}
        {selection && list.cards.length > 0 && (
          <div className="deck-page-selection column t-sub muted num">
            <Button
              small
              variant="plain"
              onClick={() => setSelection(new Set(isAllSelected ? [] : cardIds))}
            >
              {isAllSelected ? '取消全选' : '全选'}
            </Button>
            已选 {selection.size} / {cardIds.length}
          </div>
        )}
        {list.cards.length > 0 && (
          <VirtualList
            className="deck-page-cards"
            items={list.cards}
            itemHeight={CARD_ROW_HEIGHT}
            keyExtractor={({ id }) => id}
            render={(card) => (selection ? renderBatchRow(card, selection) : renderViewRow(card))}
            hasMore={list.hasMore}
            loadingMore={list.loadingMore}
            onLoadMore={list.loadMore}
          />
        )}
        {list.cards.length === 0 && !list.loading && (
          <StateMessage icon="cards" title="还没有卡片" />
        )}
      </SkeletonGate>
      {selection && (
        <div className="dock">
          {selection.size > 0 ? (
            <Button block variant="danger" onClick={() => deletion.askForBatch([...selection])}>
              删除 {formatCount(selection.size)} 张卡片
            </Button>
          ) : (
            <Button block onClick={() => setSelection(null)}>
              退出批量
            </Button>
          )}
        </div>
      )}
      <CardDetailSheet
        card={openCard}
        onClose={() => setOpenCard(null)}
        onDelete={deletion.askForOne}
        onSaved={list.replaceCard}
      />
      {deletion.dialog}
    </div>
  )
}

/** The card that the notebook asks to show on top, until it is closed or another one is asked for. */
function useFocusCard(state: RouteState | null) {
  // Remembers the route state object itself, not the card's id, so a later navigation with a new
  // state can show the same card again.
  const [closedFor, setClosedFor] = useState<RouteState | null>(null)
  // Zero stands for no focus card, either because none was asked for or because this one was
  // closed.
  const id = state !== closedFor && typeof state?.focusCardId === 'number' ? state.focusCardId : 0
  const card = useLiveStoreQuery(() => db.cards.get(id), [id], undefined)
  // A card counts only if it is the one being asked for now, so one left from an earlier id would
  // not be shown.
  return { card: card?.id === id ? card : undefined, close: () => setClosedFor(state) }
}

function useClock(): number {
  // `Date.now` is passed uncalled, so React runs it once for the first value.
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), CLOCK_TICK_MS)
    return () => clearInterval(timer)
  }, [])
  return now
}

/**
 * Calls back when an import ends. The effect event sees the latest callback, while the
 * subscription is made just once.
 */
function useAfterImport(onEnded: () => void): void {
  const notify = useEffectEvent(onEnded)
  useEffect(() => {
    // Only the step from running to not running counts, so an idle state reported at the start
    // triggers nothing.
    let wasRunning = false
    return apkgImportManager.subscribe((task) => {
      if (wasRunning && !isImportRunning(task)) notify()
      wasRunning = isImportRunning(task)
    })
  }, [])
}

/**
 * Works on a copy, since React skips a state update that gets the same set again. `delete` returns
 * false for an absent id, which is then added.
 */
function toggled(ids: ReadonlySet<number>, id: number): Set<number> {
  const next = new Set(ids)
  if (!next.delete(id)) next.add(id)
  return next
}
