import { getDecks } from '../db/decks/decks'
import type { Card } from '../db/schema'
import {
  buildFillerScope,
  FILLER_PAGE_SIZE,
  type FillerScope,
  type FillerSource,
  fetchFillerCandidates,
} from '../db/study/fillerCandidates'
import { clamp } from '../utils/clamp'
import { createEmitter } from '../utils/store'
import {
  FILLER_SOURCES,
  fillerBatchSize,
  isFillerActive,
  MAX_FILLER_BATCH,
  nextPendingCard,
  pickFillerBatch,
  pushRecentId,
} from './tailFiller'

export interface FillerInputs {
  /** The user wants filler cards; false until the setting has been read. */
  enabled: boolean
  loaded: boolean
  queue: readonly Card[]
  /** Changes with the study scope and with every restart of the session. */
  sessionKey: string
  scopeRootIds: readonly number[]
  /** Rises with every change of the queue or the clock. */
  tick: number
  hasNewCardSupply: boolean
  mainCardId: number | null
  avgCardSecs: number
}

interface FillerView {
  card: Card | null
  shownCount: number
  exhausted: boolean
}

/** Everything the filler remembers between two resets. */
interface FillerRun extends FillerView {
  batch: Card[]
  batchSize: number
  armed: boolean
  fetching: boolean
  shownIds: Set<number>
  recentIds: number[]
  candidates: Map<FillerSource, Card[]>
  sourceIndex: number
}

interface FillerSupply {
  update(inputs: FillerInputs): void
  /** Moves past the card on show. */
  consume(): void
  reset(): void
  getView(): FillerView
  subscribe(listener: () => void): () => void
}

/** The filler without a screen: it follows the inputs it is given and tells when its view changes. */
export function createFillerSupply(): FillerSupply {
  const changes = createEmitter()
  let inputs: FillerInputs | null = null
  let scope: FillerScope | null = null
  let run = newRun()
  let view: FillerView = { card: null, shownCount: 0, exhausted: false }

  function publish() {
    const { card, shownCount, exhausted } = run
    if (view.card === card && view.shownCount === shownCount && view.exhausted === exhausted) {
      return
    }
    view = { card, shownCount, exhausted }
    changes.emit()
  }

  function reset() {
    run = newRun()
    publish()
  }

  function isActive(now = Date.now()): boolean {
    if (!inputs) return false
    const { enabled, loaded, queue, hasNewCardSupply } = inputs
    return isFillerActive(enabled, loaded, queue, hasNewCardSupply, now)
  }

  /** What must not be shown: cards seen a moment ago, shown as filler before or waiting in the queue. */
  function excludedIds(): Set<number> {
    const ids = new Set(run.shownIds)
    for (const id of run.recentIds) ids.add(id)
    for (const card of inputs?.queue ?? []) ids.add(card.id)
    return ids
  }

  function show(card: Card) {
    run.card = card
    run.shownIds.add(card.id)
    run.recentIds = pushRecentId(run.recentIds, card.id)
    run.shownCount += 1
  }

  async function loadScope(rootIds: readonly number[], isCurrent: () => boolean) {
    const decks = await getDecks()
    if (!isCurrent()) return
    scope = buildFillerScope(decks, rootIds)
    await fetchWhenNeeded()
  }

  async function fetchWhenNeeded() {
    if (!scope || run.card || run.fetching || run.exhausted || !isActive()) return
    const started = run
    started.fetching = true
    try {
      const batch = await nextBatch(started, scope)
      // A reset or a card that fell due meanwhile has made the batch useless.
      if (run !== started || !isActive()) return
      const [first, ...rest] = batch
      run.batch = rest
      if (first) show(first)
      else run.exhausted = true
    } catch (error) {
      console.error('补位卡取数失败', error)
      started.exhausted = true
    } finally {
      started.fetching = false
      publish()
    }
  }

  async function nextBatch(started: FillerRun, fillerScope: FillerScope): Promise<Card[]> {
    const batchSize = clamp(started.batchSize, 1, MAX_FILLER_BATCH)
    for (; started.sourceIndex < FILLER_SOURCES.length; started.sourceIndex++) {
      const source = FILLER_SOURCES[started.sourceIndex]!
      const pick = (cards: readonly Card[]) =>
        pickFillerBatch({ candidates: { [source]: cards }, excludeIds: excludedIds(), batchSize })

      const known = started.candidates.get(source)
      const batch = known && pick(known)
      if (batch) return batch.cards
      // A page that was not full was the last one of its source.
      if (known && known.length < FILLER_PAGE_SIZE) continue
      const page = await fetchFillerCandidates(source, {
        scope: fillerScope,
        now: Date.now(),
        excludeIds: excludedIds(),
        limit: FILLER_PAGE_SIZE,
      })
      started.candidates.set(source, page)
      const fresh = pick(page)
      if (fresh) return fresh.cards
    }
    return []
  }

  /** Prepares the supply for a wait; each new wait starts again with the first source. */
  function prepareWait(now: number) {
    if (!inputs) return
    const active = isActive(now)
    if (active) {
      const pending = nextPendingCard(inputs.queue, now)
      const remainingSecs = pending ? (pending.nextReviewAt - now) / 1000 : 0
      run.batchSize = fillerBatchSize({ remainingSecs, avgCardSecs: inputs.avgCardSecs })
    }
    if (active === run.armed) return
    run.armed = active
    run.sourceIndex = 0
    run.candidates.clear()
    if (active) run.exhausted = false
  }

  return {
    update(next) {
      const last = inputs
      inputs = next
      const scopeChanged =
        next.sessionKey !== last?.sessionKey ||
        next.scopeRootIds.join() !== last.scopeRootIds.join()
      if (scopeChanged || (last?.enabled && !next.enabled)) run = newRun()
      if (scopeChanged) {
        scope = null
        const { sessionKey, scopeRootIds } = next
        const isCurrent = () =>
          inputs?.sessionKey === sessionKey && inputs.scopeRootIds.join() === scopeRootIds.join()
        loadScope(scopeRootIds, isCurrent).catch((error) => console.error('补位卡取数失败', error))
      }
      if (next.mainCardId !== null && next.mainCardId !== last?.mainCardId) {
        run.recentIds = pushRecentId(run.recentIds, next.mainCardId)
      }
      prepareWait(Date.now())
      publish()
      void fetchWhenNeeded()
    },

    consume() {
      run.card = null
      if (isActive()) {
        const excluded = excludedIds()
        while (!run.card && run.batch.length > 0) {
          const card = run.batch.shift()!
          if (!excluded.has(card.id)) show(card)
        }
        void fetchWhenNeeded()
      }
      publish()
    },

    reset,
    getView: () => view,
    subscribe: changes.subscribe,
  }
}

function newRun(): FillerRun {
  return {
    card: null,
    shownCount: 0,
    exhausted: false,
    batch: [],
    batchSize: 0,
    armed: false,
    fetching: false,
    shownIds: new Set(),
    recentIds: [],
    candidates: new Map(),
    sourceIndex: 0,
  }
}
