import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { isCardDue } from '../db/database'
import { watchAppState } from '../platform/appState'
import { useDelayedFlag } from '../utils/useDelayedFlag'
import { pickDisplayCard } from './queueOrder'
import { rootIdsOf, scopeKeyOf } from './scopeKey'
import { createStudyEngine, type StudyEngine } from './session/engine'
import { effectiveNewTarget, type StudySession } from './session/state'
import { averageAnswerSecs, hasNewCardSupply } from './session/transitions'
import { useQueueMedia } from './useQueueMedia'
import { useTailFiller } from './useTailFiller'

/** How long a card that is not due yet stays hidden while a filler card is being read. */
const FILLER_WAIT_MS = 150

/** One day's study of these root decks. A new restart key begins it anew. */
export function useStudySession(rootIds: number | readonly number[], restartKey = 0) {
  const scopeKey = scopeKeyOf(rootIds)
  const sessionKey = `${scopeKey}#${restartKey}`
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new session key is a new session
  const engine = useMemo(() => createStudyEngine(scopeKey), [sessionKey])
  useEffect(() => {
    const leaveActivity = watchUserActivity(engine)
    const leaveSession = engine.start()
    return () => {
      leaveActivity()
      leaveSession()
    }
  }, [engine])
  const session = useSyncExternalStore(engine.subscribe, engine.getSession)

  const { queue, currentCard, targets, counters } = session
  useQueueMedia(queue)
  const filler = useTailFiller({
    enabled: session.fillerEnabled,
    loaded: session.loaded,
    queue,
    sessionKey,
    scopeRootIds: rootIdsOf(scopeKey),
    tick: session.queueVersion,
    hasNewCardSupply: hasNewCardSupply(session),
    mainCardId: currentCard?.id ?? null,
    avgCardSecs: averageAnswerSecs(session.answerTime),
  })
  const fillerIsComing =
    filler.fillerActive && filler.fillerCard === null && !filler.supplyExhausted
  const fillerIsLate = useDelayedFlag(fillerIsComing, FILLER_WAIT_MS)
  const display = chooseDisplay(session, filler, fillerIsComing && !fillerIsLate)
  const showsFiller = display.kind === 'filler'
  useEffect(() => engine.setShowsFiller(showsFiller), [engine, showsFiller])

  return {
    queue,
    remaining: queue.length,
    currentCard,
    displayCard: display.card,
    displayKind: display.kind,
    ...filler,
    isFlipped: session.isFlipped,
    loaded: session.loaded,
    /** The first card may be there before the day's numbers are. */
    isCounted: session.phase !== 'starting',
    loadError: session.loadError,
    isComplete: session.isComplete,
    newLearned: counters.newLearned,
    N_daily: targets.N_daily,
    cap: targets.cap,
    effectiveNewTarget: effectiveNewTarget(targets.totalNewAvailable, targets.cap, targets.N_daily),
    redistributedCount: targets.redistributedCount,
    canUndo: session.undo !== null,
    undoAudioNonce: session.undoAudioNonce,
    flipCard: engine.flipCard,
    evaluate: engine.evaluate,
    retry: engine.retry,
    captureSnapshot: engine.captureSnapshot,
    updateCardContent: engine.updateCardContent,
    pauseTimeTracking: engine.pauseTimeTracking,
    resumeTimeTracking: engine.resumeTimeTracking,
    async undoLastRating(): Promise<boolean> {
      const isUndone = await engine.undoLastRating()
      if (isUndone) filler.resetFiller()
      return isUndone
    },
  }
}

/**
 * Reports input and the visibility of the page to the session, until the returned function is
 * called.
 */
function watchUserActivity({ noteActivity, wake, hide }: StudyEngine): () => void {
  const ended = new AbortController()
  const { signal } = ended
  for (const event of ['touchstart', 'click', 'keydown', 'mousedown']) {
    document.addEventListener(event, noteActivity, { capture: true, passive: true, signal })
  }
  document.addEventListener(
    'visibilitychange',
    () => (document.visibilityState === 'visible' ? wake() : hide()),
    { signal },
  )
  watchAppState((isActive) => (isActive ? wake() : hide()), signal)
  return () => ended.abort()
}

/**
 * A filler card on screen stays until the user moves past it, even when a card has fallen due.
 * While the first one is being read, a card that is not due yet does not flash up. Should it come
 * too late, it waits for a card that the user has turned over.
 */
function chooseDisplay(
  session: StudySession,
  filler: ReturnType<typeof useTailFiller>,
  waitsForFiller: boolean,
) {
  const { currentCard, showsFiller, isFlipped } = session
  const keepsFiller = showsFiller && filler.fillerCard !== null
  const isDue = currentCard !== null && isCardDue(currentCard)
  return pickDisplayCard({
    dueCard: isDue && !keepsFiller ? currentCard : null,
    fillerCard: keepsFiller || (filler.fillerActive && !isFlipped) ? filler.fillerCard : null,
    lookaheadCard: isDue || waitsForFiller ? null : currentCard,
  })
}
