/*
 * Feeds the study state into a filler supply that lives as long as the component, and returns what
 * it shows. Inputs go in through an effect; the card, the count and the exhausted flag come back
 * through the store subscription. `fillerActive` is computed during render instead, so it can
 * change before the supply has been told.
 */
import { useCallback, useEffect, useState, useSyncExternalStore } from 'react'
import { createFillerSupply, type FillerInputs } from './fillerSupply'
import { rootIdsOf, scopeKeyOf } from './scopeKey'
import { isFillerActive } from './tailFiller'

/**
 * Shows cards that are not due yet while the queue only waits for a one-minute step.
 * They are looked at, never rated.
 */
export function useTailFiller(inputs: FillerInputs) {
  const [filler] = useState(createFillerSupply)
  const view = useSyncExternalStore(filler.subscribe, filler.getView)
  const { enabled, loaded, queue, sessionKey, tick, hasNewCardSupply, mainCardId } = inputs
  const { avgCardSecs } = inputs
  // The key stands in for the id array among the dependencies, so a new array with the same ids
  // does not run the effect again.
  const scopeKey = scopeKeyOf(inputs.scopeRootIds)

  useEffect(() => {
    filler.update({
      enabled,
      loaded,
      queue,
      sessionKey,
      scopeRootIds: rootIdsOf(scopeKey),
      tick,
      hasNewCardSupply,
      mainCardId,
      avgCardSecs,
    })
  }, [
    filler,
    enabled,
    loaded,
    queue,
    sessionKey,
    scopeKey,
    tick,
    hasNewCardSupply,
    mainCardId,
    avgCardSecs,
  ])

  return {
    fillerActive: isFillerActive(enabled, loaded, queue, hasNewCardSupply),
    fillerCard: view.card,
    fillerShownCount: view.shownCount,
    supplyExhausted: view.exhausted,
    consumeFiller: useCallback(() => filler.consume(), [filler]),
    resetFiller: useCallback(() => filler.reset(), [filler]),
  }
}
