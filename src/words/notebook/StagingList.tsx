/*
 * Joins the filter bar, the scrolling list and the views opened from it. useStagedWords owns the
 * filter, search text and page; this component owns the single overlay state and the scroll
 * position. A tap on an entry opens its detail, and a tap on a linked word looks up a pair that
 * takes the place of the list. Two flags, data ready and pair open, are reported up to the parent.
 */
import { useCallback, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import {
  ARCHIVED_DECK_NAME,
  DEFAULT_FILTERS,
  db,
  getRootDeckId,
  type LinkedWordRef,
  type StagedWord,
  type StagedWordFilter,
} from '../../db/database'
import { useCloseOnRouteChange } from '../../platform/navigation/closeOnRouteChange'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { Button } from '../../ui/controls/Button'
import { StateMessage } from '../../ui/controls/StateMessage'
import { showToast } from '../../ui/overlays/useToast'
import { StagedWordDetailModal } from '../detail/StagedWordDetailModal'
import { type FocusPair, FocusPairView, findFocusPair } from './FocusPairView'
import { StagedEntries, type StagingViewMode } from './StagedEntries'
import { StagingFilterBar } from './StagingFilterBar'
import {
  DEFAULT_STAGING_FILTER,
  HOW_TO_SAVE_HINT,
  stagingEmptyStateText,
  stagingListFlags,
} from './stagingFilter'
import { useStagedWords } from './useStagedWords'

interface StagingListProps {
  viewMode: StagingViewMode
  /**
   * True while a pair replaces the list. The parent must start from false, since an initial false
   * is not reported.
   */
  onFocusActiveChange: (active: boolean) => void
  onDataReadyChange: (ready: boolean) => void
}

/** What lies above the list or in its place; opening one closes the other. */
type Overlay =
  { kind: 'panel' } | { kind: 'detail'; word: StagedWord } | { kind: 'pair'; pair: FocusPair }

/** The staged words under their filter bar, and the ways on from one of them. */
export function StagingList({
  viewMode,
  onFocusActiveChange,
  onDataReadyChange,
}: StagingListProps) {
  // While a typed search shows words from other dates, the filter returned here is the undated
  // one, so the bar and the messages describe what is on screen.
  const list = useStagedWords()
  const { filter, page } = list
  const [overlay, setOverlay] = useState<Overlay | null>(null)
  const scrollRef = useRef<HTMLElement>(null)
  // Derived from the overlay rather than stored, so it can't outlast it.
  const pair = overlay?.kind === 'pair' ? overlay.pair : null
  const close = () => setOverlay(null)

  // The page is null until the first read has finished; an empty page already counts as ready.
  useReportFlag(page !== null, onDataReadyChange)
  useReportFlag(pair !== null, onFocusActiveChange)
  useCloseOnRouteChange(overlay !== null, close)

  function applyFilter(next: StagedWordFilter) {
    // Also sets the limit back to the first 40 words, so the old scroll position would mean
    // nothing in the new list.
    list.applyFilter(next)
    scrollRef.current?.scrollTo({ top: 0 })
  }

  /** On a day without words the usual filter would show another empty list. */
  function clearFilter() {
    // The text in the box and the filter's query are separate states. Resetting the filter alone
    // would leave the old text standing in the box.
    list.setSearchText('')
    // With 3 words today the notebook returns to today's words. With 0, or while the count is
    // still unread, it shows all dates.
    applyFilter(list.counts.today ? DEFAULT_STAGING_FILTER : DEFAULT_FILTERS)
  }

  const openDetail = useCallback((word: StagedWord) => setOverlay({ kind: 'detail', word }), [])
  // The overlay changes only after the lookup has succeeded. Without a pair, the list or detail
  // stays as it was and a toast tells why.
  const openLinkedWordAsPair = useCallback(async (word: StagedWord, link: LinkedWordRef) => {
    const found = await findFocusPair(word, link)
    if (!found) return void showToast('该词不在摘录中')
    setOverlay({ kind: 'pair', pair: found })
    // The pair is shown in the same scroll container as the list, so without this it would open at
    // the depth the list was scrolled to.
    scrollRef.current?.scrollTo({ top: 0 })
  }, [])

  // The flags compare the page's snapshot with the filter by identity. Pass the filter object from
  // the hook, not an equal copy, or neither empty message would appear.
  const { isEmpty, isFilterEmpty, hasMore } = stagingListFlags(page, filter)
  const emptyText = stagingEmptyStateText(filter, list.counts.today)
  return (
    <>
      <StagingFilterBar
        filter={filter}
        counts={list.counts}
        searchText={list.searchText}
        panelOpen={overlay?.kind === 'panel'}
        disabled={pair !== null}
        onSearchTextChange={list.setSearchText}
        onPanelOpenChange={(open) => setOverlay(open ? { kind: 'panel' } : null)}
        onApply={applyFilter}
        onClear={clearFilter}
      />
      <main ref={scrollRef} className="page-body staging-scroll">
        <div className="page-column" hidden={pair !== null}>
          {isEmpty && (
            <StateMessage icon="folder" title="我的摘录还是空的" text={HOW_TO_SAVE_HINT} />
          )}
          {isFilterEmpty && (
            <StateMessage icon="filter" title={emptyText.title} text={emptyText.hint}>
              <Button small onClick={clearFilter}>
                清除搜索与筛选
              </Button>
            </StateMessage>
          )}
          {page && page.rows.length > 0 && (
            <StagedEntries
              page={page}
              viewMode={viewMode}
              onOpen={openDetail}
              onOpenLink={openLinkedWordAsPair}
            />
          )}
          {hasMore && (
            <Button small className="staging-more" onClick={list.loadMore}>
              加载更多
            </Button>
          )}
        </div>
        {pair && <FocusPairView key={`${pair.a.id} ${pair.b.id}`} pair={pair} onClose={close} />}
      </main>
      <StagedWordDetailModal
        word={overlay?.kind === 'detail' ? overlay.word : null}
        onClose={close}
        onOpenWord={openDetail}
        onEdit={(word) => navigateTo(ROUTES.wordLink(word.id), { state: { word } })}
        onCardify={({ id }) => navigateTo(ROUTES.cardify, { state: { focusWordId: id } })}
        onGoDeck={({ cardId }) => {
          // Closes before the database reads, so the detail doesn't linger while they run. A word
          // without a card just closes.
          close()
          if (cardId) goToDeckOfCard(cardId).catch((error) => console.warn('[StagingList]', error))
        }}
      />
    </>
  )
}

/** Tells a parent when the flag turns true, and when it turns false again or the component unmounts. */
function useReportFlag(flag: boolean, onChange: (flag: boolean) => void): void {
  // Reads the latest onChange without making it a dependency; otherwise a parent passing a new
  // function on each render would get a false and a true every time.
  const report = useEffectEvent((value: boolean) => onChange(value))
  // A layout effect reports before the browser paints, so the parent's reaction doesn't come a
  // frame late.
  useLayoutEffect(() => {
    if (!flag) return
    report(true)
    return () => void report(false)
  }, [flag])
}

async function goToDeckOfCard(cardId: number): Promise<void> {
  const card = await db.cards.get(cardId)
  // The word may still hold the id of a card that is gone; nothing happens then.
  if (!card?.deckId) return
  const deck = await db.decks.get(card.deckId)
  // Cards in this deck are hidden, so the user gets a message instead of a deck page that wouldn't
  // show the card.
  if (deck?.name === ARCHIVED_DECK_NAME) {
    showToast('这张卡片已掌握，已隐藏')
    return
  }
  const state = { from: ROUTES.staging, focusCardId: cardId }
  // The route takes the root deck, not the card's own, which may be nested below it; focusCardId
  // tells the page which card is meant.
  navigateTo(ROUTES.deck(await getRootDeckId(card.deckId)), { state })
}
