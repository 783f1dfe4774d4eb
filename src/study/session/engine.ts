import {
  applyPendingArticleJudgments,
  type DueCards,
  dailyInit,
  db,
  isSuspended,
  rateCard,
  readSetting,
  revlogWatermark,
  schedulingFieldsOf,
  undoRate,
} from '../../db/database'
import type { Card } from '../../db/schema'
import { SETTINGS } from '../../db/settingKeys'
import { createEmitter } from '../../utils/store'
import { addDays, dateKey, startOfDay } from '../../utils/time/days'
import { rootIdsOf } from '../scopeKey'
import { readDayCounters, saveSessionRecord, saveStatistics } from './dayRecords'
import { countNewCards, readNewCardPage } from './newCardFeed'
import { storeSnapshot, takeSnapshot } from './snapshot'
import { EMPTY_SESSION, type StudySession } from './state'
import {
  addStudyTime,
  applyRating,
  enterDay,
  needsNewCardPage,
  newCardsWanted,
  openDay,
  previewDay,
  reconcile,
  resumeQueue,
  TIME_TICK_MS,
  undoRating,
  withEditedCard,
  withNewCards,
  withSavedRecord,
} from './transitions'

const SAVE_INTERVAL_MS = 30_000

/** The new day is planned a moment after midnight, since a timer may fire a little early. */
const MIDNIGHT_DELAY_MS = 2000

/** A rating, its log entry and the day's counters are written together or not at all. */
const RATING_TABLES = [db.cards, db.revlogs, db.settings]

export type StudyEngine = ReturnType<typeof createStudyEngine>

/**
 * Runs the transitions of one study session against the database and the clock. It needs no screen:
 * a screen subscribes to it.
 */
export function createStudyEngine(scopeKey: string) {
  const rootIds = rootIdsOf(scopeKey)
  const changes = createEmitter()
  let session = EMPTY_SESSION
  /** The session as listeners last saw it; counting study time does not notify them. */
  let shown = session

  /** Resolves when the full queue is loaded; its first card may be on screen before. */
  let opening: Promise<void> = Promise.resolve()
  /** Settles with the last rating, undo or save, and never rejects. */
  let writing: Promise<unknown> = Promise.resolve()
  let ratings = 0
  let savingStatistics: Promise<unknown> = Promise.resolve()
  let readingNewCards = false

  let running = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  let nextDayAt = Number.POSITIVE_INFINITY
  /** The review log's watermark when the page was hidden. */
  let logWhenHidden: Promise<string | null> = Promise.resolve(null)

  function show(next: StudySession) {
    const last = session
    session = next
    shown = next
    changes.emit()
    const hasDayEnded = last.counters.sessionDate !== next.counters.sessionDate
    if (hasDayEnded && isLoaded(last)) void writeStatistics(last)
    if (running.signal.aborted) return
    scheduleTimer()
    if (needsNewCardPage(session)) void readMoreNewCards()
  }

  /** Starts or resumes the day; the returned function leaves it. */
  function start(): () => void {
    running = new AbortController()
    const ticks = setInterval(() => {
      session = addStudyTime(session, Date.now())
    }, TIME_TICK_MS)
    const saves = setInterval(save, SAVE_INTERVAL_MS)
    opening = load()
    return () => {
      running.abort()
      clearInterval(ticks)
      clearInterval(saves)
      clearTimeout(timer)
      void save()
    }
  }

  async function load() {
    const { signal } = running
    try {
      // Also after unmount: a rating of the first card may be waiting for the loaded day.
      const loaded = await openSession()
      nextDayAt = nextDayAfter(Date.now())
      show(loaded)
    } catch (error) {
      if (signal.aborted) return
      console.error('学习页初始化失败', error)
      show({ ...session, phase: 'failed', loaded: true, loadError: error })
    }
  }

  async function openSession(): Promise<StudySession> {
    const { signal } = running
    const left = takeSnapshot(scopeKey)
    const planned = await planDay(readSettings(), (due) => {
      const preview = previewDay(session, due, left, Date.now())
      if (preview && !signal.aborted) show(preview)
    })
    return left ? resumeQueue(planned, left, Date.now()) : planned
  }

  async function readSettings() {
    const [cap, counters, fillerEnabled] = await Promise.all([
      readSetting(SETTINGS.dailyCap),
      readDayCounters(),
      readSetting(SETTINGS.tailFiller).catch(() => false),
    ])
    const targets = { ...session.targets, cap }
    session = { ...session, targets, counters, savedCounters: counters, fillerEnabled }
  }

  /** A card rated while the plan was being read would come back as it was, so the plan is read again. */
  async function planDay(
    settings?: Promise<void>,
    onDueCards?: (due: DueCards) => void,
  ): Promise<StudySession> {
    // The quiz of a daily short makes cards due sooner; studying goes on without it.
    await applyPendingArticleJudgments().catch((error) => console.warn('[shorts]', error))
    for (;;) {
      await writing
      const ratingsBefore = ratings
      const [plan] = await Promise.all([dailyInit(rootIds, onDueCards), settings])
      const newCardCount = await countNewCards(plan, newCardsWanted(session, plan.N_daily))
      const now = Date.now()
      if (ratings === ratingsBefore) return openDay(enterDay(session, now), plan, newCardCount, now)
    }
  }

  /** Plans anew what is left to do: another day has begun, or another tab has studied. */
  async function replan() {
    nextDayAt = nextDayAfter(Date.now())
    const { signal } = running
    await save()
    try {
      const next = await planDay()
      if (!signal.aborted) show(next)
    } catch (error) {
      console.error('午夜刷新失败', error)
    }
  }

  /**
   * One timeout serves all timers: it fires when the next learning card falls due or the day ends.
   */
  function scheduleTimer() {
    clearTimeout(timer)
    const next = Math.min(nextDayAt, ...Object.values(session.timerDeadlines))
    if (Number.isFinite(next)) timer = setTimeout(onTimer, Math.max(0, next - Date.now()))
  }

  function onTimer() {
    const now = Date.now()
    const isClockSetBack = nextDayAfter(now) < nextDayAt
    if (isLoaded() && (now >= nextDayAt || isClockSetBack)) void replan()
    show(reconcile(session, now))
  }

  async function readMoreNewCards() {
    if (readingNewCards) return
    readingNewCards = true
    const { feed } = session
    const page = await readNewCardPage(feed).catch(() => ({
      cards: [],
      feed: { ...feed, newCardBookId: null },
    }))
    readingNewCards = false
    // Meanwhile a new day may have begun with a feed of its own.
    show(session.feed === feed ? withNewCards(session, page, Date.now()) : { ...session })
  }

  async function evaluate(ease: number): Promise<void> {
    await opening
    const { currentCard, phase } = session
    if (phase !== 'studying' || !currentCard) return
    const now = Date.now()
    const isRated = await write('rating', async () => {
      const outcome = await db.transaction('rw', RATING_TABLES, async () => {
        const stored = await db.cards.get(currentCard.id)
        // Deleted meanwhile, or rated by another window or an article: one review counts once.
        if (!stored || isSuspended(stored) || stored.lastReviewAt !== currentCard.lastReviewAt) {
          return null
        }
        const card = { ...currentCard, ...schedulingFieldsOf(stored) }
        const rating = { card, now, ...(await rateCard(card, ease, now)) }
        const written = applyRating(session, rating)
        return [rating, written, await saveSessionRecord(written)] as const
      })
      if (!outcome) return false
      const [rating, written, record] = outcome
      show(withSavedRecord(applyRating(session, rating), written, record))
      return true
    })
    if (isRated) {
      // After every rating, since the browser may end the page at any moment.
      void writeStatistics()
      return
    }
    session = { ...session, phase: 'studying', isFlipped: false }
    await replan()
  }

  /** False when there was nothing to take back or it failed. */
  async function undoLastRating(): Promise<boolean> {
    const { undo, phase } = session
    if (phase !== 'studying' || !undo) return false
    const now = Date.now()
    if (session.counters.sessionDate !== dateKey(now)) {
      show(enterDay(session, now))
      return false
    }
    try {
      await write('undoing', async () => {
        const { prevCard, revlogId, ratedAt } = undo
        const [written, record] = await db.transaction('rw', RATING_TABLES, async () => {
          const stored = await db.cards.get(prevCard.id)
          if (stored?.lastReviewAt !== ratedAt || isSuspended(stored)) {
            throw new Error('The card has changed elsewhere')
          }
          await undoRate(prevCard.id, schedulingFieldsOf(prevCard), revlogId)
          const written = undoRating(session, now)
          return [written, await saveSessionRecord(written)] as const
        })
        show(withSavedRecord(undoRating(session, now), written, record))
      })
    } catch (error) {
      console.error('撤回评分失败', error)
      return false
    }
    void writeStatistics()
    return true
  }

  async function write<Result>(phase: 'rating' | 'undoing', work: () => Promise<Result>) {
    session = { ...session, phase }
    ratings += 1
    try {
      return await inTurn(work)
    } catch (error) {
      session = { ...session, phase: 'studying' }
      throw error
    }
  }

  /**
   * Runs database writes one after another: overlapping ones would add the session's gain to the
   * day's record twice.
   */
  function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const done = writing.then(work)
    writing = done.catch(() => {})
    return done
  }

  /** Saves the day's record. A session that never loaded would overwrite it with zeros. */
  async function save() {
    await writing
    if (!isLoaded()) return
    const today = enterDay(session, Date.now())
    if (today !== session) show(today)
    await inTurn(async () => {
      const written = session
      const record = await saveSessionRecord(written)
      // By now the user may have gone on.
      session = withSavedRecord(session, written, record)
    }).catch((error) => console.error('定期保存失败', error))
    await writeStatistics()
  }

  /** One after the other, so that older figures never replace newer ones. */
  function writeStatistics(ended?: StudySession): Promise<unknown> {
    savingStatistics = savingStatistics.then(() => saveStatistics(ended ?? session)).catch(() => {})
    return savingStatistics
  }

  function isLoaded({ phase } = session): boolean {
    return phase !== 'starting' && phase !== 'failed'
  }

  /** Study time counts only while the user is active. */
  function noteActivity() {
    session = { ...session, lastActivityAt: Date.now() }
  }

  return {
    start,
    save,
    evaluate,
    undoLastRating,
    noteActivity,
    /** Call it when the page is hidden: the browser may end a hidden page without notice. */
    hide() {
      logWhenHidden = save()
        .then(revlogWatermark)
        .catch(() => null)
    },
    /**
     * Call it when the page is visible again: timers may have stopped, and another tab may have
     * studied.
     */
    async wake() {
      noteActivity()
      if (!isLoaded()) return
      onTimer()
      const logBefore = logWhenHidden
      logWhenHidden = Promise.resolve(null)
      const before = await logBefore
      const after = before === null ? null : await revlogWatermark().catch(() => null)
      if (before !== after && after !== null) await replan()
    },
    getSession: () => shown,
    subscribe: changes.subscribe,
    retry() {
      show({ ...session, phase: 'starting', loadError: null })
      opening = load()
    },
    flipCard: () => show({ ...session, isFlipped: true }),
    updateCardContent: (card: Card) => show(withEditedCard(session, card)),
    setShowsFiller(showsFiller: boolean) {
      if (showsFiller !== session.showsFiller) show({ ...session, showsFiller })
    },
    captureSnapshot() {
      if (isLoaded()) storeSnapshot(session, scopeKey)
    },
    pauseTimeTracking() {
      session = { ...session, paused: true }
    },
    resumeTimeTracking() {
      session = { ...session, paused: false, lastActivityAt: Date.now() }
    },
  }
}

function nextDayAfter(now: number): number {
  return addDays(startOfDay(now), 1) + MIDNIGHT_DELAY_MS
}
