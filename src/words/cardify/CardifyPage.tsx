/*
 * Loads the staged words without a card, then hands them to a visit that shows one word at a time
 * and ends on the done screen. Loading sorts the words, finds where to start and reads supporting
 * data before the visit begins. From then on useCardifyVisit holds the state, and the screen
 * follows from whether the visit still has a current word. Until then, and after the last word, a
 * plain page provides the header and the way back.
 */
import { type ReactNode, useCallback, useState } from 'react'
import { useLocation } from 'react-router-dom'
import {
  getAllUncardedStagedWords,
  prefetchCardifiedSenses,
  prefetchCardLinkInfo,
} from '../../db/database'
import { goBackTo } from '../../platform/navigation/browserHistory'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { ROUTES } from '../../platform/navigation/routes'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { StateMessage } from '../../ui/controls/StateMessage'
import { CardifySkeleton } from '../../ui/skeletons/cards'
import { SkeletonGate } from '../../ui/skeletons/SkeletonGate'
import { useLoaded } from '../../ui/useLoaded'
import { pruneCardifyDrafts } from '../editor/cardifyDrafts'
import { CardifyDoneScreen } from './CardifyDoneScreen'
import { CARDIFY_TITLE, CardifyReview } from './CardifyReview'
import { clearCardifySnapshot, findStartPlace } from './cardifySnapshot'
import { type CardifyVisit, currentWord, startVisit } from './cardifyVisit'
import { useCardifyVisit } from './useCardifyVisit'
import { readCandidatesAhead } from './wordCandidates'
import './cardifyPage.css'

/** Turns the staged words that have no card into cards, one after another. */
export function CardifyPage() {
  // State keeps the value from the first render. Opening the reader replaces this history entry
  // without its state, and following that change would give load a new identity and start the
  // loading again.
  const [focusWordId] = useState<unknown>(useLocation().state?.focusWordId)
  const load = useCallback((closed: AbortSignal) => loadVisit(focusWordId, closed), [focusWordId])
  const { value: visit, failed } = useLoaded(load, 'CardifyPage')

  if (visit) return <LoadedVisit loaded={visit} />
  return (
    <PlainPage>
      <SkeletonGate route className="page-gate" ready={failed} skeleton={<CardifySkeleton />}>
        {failed && <StateMessage kind="error" title="加载失败" text="请返回后重试" />}
      </SkeletonGate>
    </PlainPage>
  )
}

function LoadedVisit({ loaded }: { loaded: CardifyVisit }) {
  // This component mounts once loading is over, so the hook can take a complete visit as its
  // start.
  const steps = useCardifyVisit(loaded)
  const word = currentWord(steps.visit)
  if (word) return <CardifyReview steps={steps} word={word} onLeave={leave} />
  return (
    <PlainPage>
      <CardifyDoneScreen visit={steps.visit} onBack={leave} />
    </PlainPage>
  )
}

/** The page before the first word and after the last. */
function PlainPage({ children }: { children: ReactNode }) {
  useHardwareBack(ROUTES.staging)
  return (
    <div className="page">
      <SubPageHeader title={CARDIFY_TITLE} onBack={leave} />
      {children}
    </div>
  )
}

function leave(): void {
  goBackTo(ROUTES.staging)
}

/** Reads the words without a card and what the first editors need. Null when the page has closed. */
async function loadVisit(focusWordId: unknown, closed: AbortSignal): Promise<CardifyVisit | null> {
  pruneCardifyDrafts()
  const { compare } = new Intl.Collator()
  const words = await getAllUncardedStagedWords()
  // Words with equal text are ordered by creation time, the earlier one first.
  words.sort((a, b) => compare(a.word, b.word) || a.createdAt - b.createdAt)
  // The place holds an index into this array, so the words must be sorted beforehand and keep
  // their order afterwards.
  const place = findStartPlace(words, focusWordId)
  const [candidates, cardifiedSenses, linkInfo] = await Promise.all([
    readCandidatesAhead(words, place.index),
    orEmpty(prefetchCardifiedSenses(words)),
    orEmpty(prefetchCardLinkInfo(words)),
  ])
  // The saved place is left for the next visit.
  if (closed.aborted) return null
  // Cleared after the place has been taken from it and the page is known to be open, so a closed
  // page doesn't use it up.
  clearCardifySnapshot()
  return startVisit(words, place, { candidates, cardifiedSenses, linkInfo })
}

/** Cards can be made without any of these. */
function orEmpty<Key, Value>(reading: Promise<Map<Key, Value>>): Promise<Map<Key, Value>> {
  // Turns a failed read into an empty map. Without this, a single rejection would make Promise.all
  // reject and the whole visit fail to load.
  return reading.catch((error) => {
    console.warn('[loadVisit]', error)
    return new Map()
  })
}
