/*
 * Puts the home tab together: today's deck as an expanded or collapsed cover, the info panel below
 * it and the start button. The decks give the totals and the deck to show, whose name in turn
 * gives the picture and the hue. The content waits behind a skeleton until totals, cover and panel
 * are all ready or a time limit has passed, and then stays. One `collapsed` flag makes exactly one
 * of the two cover forms inert, and both scrolling and the buttons go through the same hook to
 * change it.
 */
import { type CSSProperties, useCallback, useEffect, useRef, useState } from 'react'
import { navigateTo, useIsCurrentPath } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { useIdleTask } from '../../platform/prefetch/useIdleTask'
import { setStatusBarStyle } from '../../platform/theme/systemTheme'
import { useTheme } from '../../platform/theme/useTheme'
import { useRestoreCount } from '../../platform/useRestoreCount'
import { Button, IconButton } from '../../ui/controls/Button'
import { type MenuItem, MoreMenuButton } from '../../ui/overlays/MoreMenuButton'
import { SkeletonBlock } from '../../ui/skeletons/blocks'
import { SkeletonGate } from '../../ui/skeletons/SkeletonGate'
import { HomeSkeleton } from '../../ui/skeletons/tabPages'
import { useTodayKey } from '../../utils/time/useTodayKey'
import { useDelayedFlag } from '../../utils/useDelayedFlag'
import { prefetchDeckCards } from '../deck/deckCardsCache'
import { ImportProgressButton } from '../list/ImportProgressButton'
import { useDecks } from '../list/useDecks'
import { CollapsedTaskBar } from './CollapsedTaskBar'
import { DeckCoverCard } from './DeckCoverCard'
import { HandedOverPack } from './HandedOverPack'
import { HomeInfoPanel } from './HomeInfoPanel'
import { coverDeckOf, type DeckTotals, homeStartButtonState } from './homeDeck'
import { useCollapsingHeader } from './useCollapsingHeader'
import { useDeckCover } from './useDeckCover'
import { useTodaysTotals } from './useTodaysTotals'
import './home.css'

/**
 * The longest wait behind the skeleton; a source that never becomes ready would otherwise hide the
 * page for good.
 */
const FORCED_SHOW_MS = 8000
const MIN_SKELETON_MS = 750
const WARM_UP_DELAY_MS = 2500
/** The first taps come before the page is busy again. */
const SETTLING_MS = 1000
/**
 * Tells the next screen that it was opened from the home.
 */
const FROM_HOME = { state: { from: ROUTES.flashcardHome } }

/** The first tab. It is part of the main script, so what it needs only later is imported then. */
export function FlashcardHomePage() {
  // After a restore it starts anew, behind its skeleton, instead of showing the figures from before.
  return <Home key={useRestoreCount()} />
}

function Home() {
  const inView = useIsCurrentPath(ROUTES.flashcardHome)
  const decks = useDecks(inView)
  const deck = coverDeckOf(decks, useTodayKey())
  const { totals, ready } = useTodaysTotals(decks, inView)
  const cover = useDeckCover(deck?.name)

  // The panel reports this from inside the gate that waits for it, so the gate has to mount its
  // children before it shows them; otherwise only the time limit would open the page.
  const [panelReady, setPanelReady] = useState(false)
  // The skeleton has a minimum time and can outlast `showContent`. The start button looks at both,
  // so that it does not appear ahead of the content.
  const [skeletonShown, setSkeletonShown] = useState(false)
  const showContent = useShowContent(ready && cover.settled && panelReady, inView)
  const settled = useDelayedFlag(showContent, SETTLING_MS)
  // Leaving the home before the delay is over takes the condition away, so no warm-up is started
  // for a page that is out of view.
  const warmUpDue = useDelayedFlag(decks.ready && inView, WARM_UP_DELAY_MS)
  // Its first run reads every card, which would double the wait for the panel.
  useIdleTask({ enabled: warmUpDue && panelReady, delayMs: 0, run: warmUpStatistics })

  const rootRef = useRef<HTMLDivElement>(null)
  const scrollRef = useRef<HTMLElement>(null)
  const taskBarRef = useRef<HTMLDivElement>(null)
  const grabberRef = useRef<HTMLButtonElement>(null)
  const [collapsed, setCollapsed] = useState(true)
  // The grabber's click asks `isTouchRecent` first, so that a touch just made does not toggle the
  // cover as well. The collapsed bar calls `toggle(false)`, which names the state it wants instead
  // of flipping the current one.
  const { scrollHandlers, isTouchRecent, toggle } = useCollapsingHeader({
    collapsed,
    setCollapsed: useCallback((collapses) => {
      setCollapsed(collapses)
      // The cover is part of the scrolled content, so opening it further down the page would leave
      // it out of sight.
      if (!collapses) scrollRef.current?.scrollTo(0, 0)
    }, []),
    rootRef,
    taskBarRef,
    tapTargetRef: grabberRef,
  })
  // Counts only with a deck; without one the page is marked 'none', whatever the flag holds.
  const coverState = collapsed ? 'collapsed' : 'expanded'

  return (
    <div
      ref={rootRef}
      className="page home"
      data-cover={deck ? coverState : 'none'}
      style={{ '--deck-h': cover.hue } as CSSProperties}
    >
      <HomeHeader inView={inView} inverted={deck !== null && !collapsed && inView} />
      <main ref={scrollRef} className="scroll-view home-scroll" {...scrollHandlers}>
        <SkeletonGate
          silent
          ready={showContent}
          className="home-content"
          skeleton={<HomeSkeleton hasDeck={deck !== null} />}
          minVisibleMs={MIN_SKELETON_MS}
          onSkeletonChange={setSkeletonShown}
        >
          {deck && (
            <div className="home-stage">
              <DeckCoverCard
                inert={collapsed}
                deckName={deck.name}
                totals={totals}
                image={cover.image}
                onOpen={() => openDeck(deck.id)}
              />
              <CollapsedTaskBar
                ref={taskBarRef}
                inert={!collapsed}
                deckName={deck.name}
                totals={totals}
                coverUrl={cover.image?.src}
                onExpand={() => toggle(false)}
              />
            </div>
          )}
          <div className="home-sheet">
            {deck && (
              <button
                ref={grabberRef}
                type="button"
                className="home-grabber"
                aria-label={collapsed ? '展开封面' : '收起封面'}
                aria-expanded={!collapsed}
                onClick={() => isTouchRecent() || toggle()}
              >
                <i className="grabber" />
              </button>
            )}
            <HomeInfoPanel
              primaryReady={decks.ready}
              inView={inView}
              settled={settled}
              onReadyChange={setPanelReady}
            />
          </div>
        </SkeletonGate>
      </main>
      <div className="home-start">
        {showContent && !skeletonShown ? (
          <StartButton hasDeck={deck !== null} totals={totals} />
        ) : (
          <SkeletonBlock w="100%" h={50} r="var(--radius-full)" />
        )}
      </div>
      <HandedOverPack inView={inView} />
    </div>
  )
}

interface HomeHeaderProps {
  inView: boolean
  /** The header stands on the dark cover, and the phone's status bar with it. */
  inverted: boolean
}

const MENU_ITEMS: MenuItem[] = [
  { icon: 'target', label: '难词诊所', onClick: () => navigateTo(ROUTES.reviewStats) },
  { icon: 'swap', label: '切换牌组', onClick: () => navigateTo(ROUTES.decks) },
]

function HomeHeader({ inView, inverted }: HomeHeaderProps) {
  const { resolvedTheme } = useTheme()
  // Over the expanded cover the status bar is dark in either theme. `inverted` is false once the
  // home is out of view, which brings the theme's own style back.
  useEffect(() => setStatusBarStyle(inverted ? 'dark' : resolvedTheme), [inverted, resolvedTheme])
  return (
    <header className="page-head home-head" data-inverted={inverted}>
      <h1 lang="en">Vantrel</h1>
      {inView && <ImportProgressButton />}
      <IconButton icon="search" label="词典查询" onClick={() => navigateTo(ROUTES.dictionary)} />
      <IconButton icon="chart" label="学习统计" onClick={() => navigateTo(ROUTES.stats)} />
      <MoreMenuButton items={MENU_ITEMS} />
    </header>
  )
}

/**
 * The wording and the choice of action are left to `homeStartButtonState`; an action other than
 * 'study' leads to the list of decks.
 */
function StartButton({ hasDeck, totals }: { hasDeck: boolean; totals: DeckTotals }) {
  const { label, disabled, action } = homeStartButtonState({
    ...totals,
    hasDeck,
    total: totals.totalCount,
  })
  const start = () => navigateTo(action === 'study' ? ROUTES.studyAll : ROUTES.decks, FROM_HOME)
  return (
    <Button variant="primary" block disabled={disabled} onClick={start}>
      {label}
    </Button>
  )
}

/** True for good once everything has arrived, or once the user has waited too long for it. */
function useShowContent(ready: boolean, inView: boolean): boolean {
  const [shown, setShown] = useState(false)
  // Becomes true only for a home that is in view and still waiting, so time spent on another tab
  // does not use up the limit.
  const overdue = useDelayedFlag(!shown && inView, FORCED_SHOW_MS)
  // Setting state while rendering makes React render again at once, and the `!shown` test ends
  // that loop. Nothing sets it back, so a later reload of the decks does not bring the skeleton
  // back; only a remount does.
  if (!shown && (ready || overdue)) setShown(true)
  return shown
}

/**
 * Waits for the cards so that the deck's screen can open with them. A failed prefetch is logged
 * and the navigation happens all the same.
 */
async function openDeck(deckId: number): Promise<void> {
  await prefetchDeckCards(deckId).catch(logWarmUpFailure)
  navigateTo(ROUTES.deck(deckId), FROM_HOME)
}

/**
 * Nobody awaits this, so the one `catch` has to cover both a failed import and a failed prefetch.
 */
function warmUpStatistics(): void {
  import('../stats/studyStats')
    .then(({ studyStatsCache }) => studyStatsCache.prefetch(undefined))
    .catch(logWarmUpFailure)
}

/** The screen loads its data itself then. */
function logWarmUpFailure(error: unknown): void {
  console.warn('[FlashcardHomePage] 预热失败（忽略）', error)
}
