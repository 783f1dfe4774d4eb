import { singleFlight } from '../../utils/async'
import { isSuspended } from '../days'
import { type ArticleJudgment, db, type NewRecord } from '../schema'
import { SETTINGS } from '../settingKeys'
import { readSetting } from '../settings'
import { rateCard } from '../study/rating'

/** How many judgments a run applied as ratings, dropped, or found without a card. */
interface AppliedJudgments {
  applied: number
  dropped: number
  noCard: number
}

/** What a judgment counts as when its word's card is rated. */
const EASE_OF_RATING = new Map<ArticleJudgment['rating'], number>([
  ['again', 0],
  ['hard', 2],
])

export function putJudgment(judgment: NewRecord<ArticleJudgment>): Promise<number> {
  return db.articleJudgments.put(judgment)
}

export function listJudgmentsByDate(dateKey: string): Promise<ArticleJudgment[]> {
  return db.articleJudgments.where('dateKey').equals(dateKey).toArray()
}

/** The judgments that were neither applied nor dropped. */
export function pendingJudgments(): Promise<ArticleJudgment[]> {
  return db.articleJudgments
    .where('applied')
    .equals(0)
    .filter(({ dropped }) => dropped === 0)
    .toArray()
}

async function markJudgmentApplied(id: number, appliedAt: number): Promise<void> {
  await db.articleJudgments.update(id, { applied: 1, appliedAt })
}

async function markJudgmentDropped(id: number): Promise<void> {
  await db.articleJudgments.update(id, { applied: 0, dropped: 1 })
}

/** Rates the cards of judged words; a call during a run shares its result. */
export const applyPendingArticleJudgments = singleFlight(applyArticleJudgments)

async function applyArticleJudgments(now = Date.now()): Promise<AppliedJudgments> {
  const result = { applied: 0, dropped: 0, noCard: 0 }
  if (!(await readSetting(SETTINGS.articleJudgments))) return result
  for (const { id } of await pendingJudgments()) {
    // Rating and mark belong together, or a closed page would have the card rated twice.
    const outcome = await db.transaction('rw', db.cards, db.revlogs, db.articleJudgments, () =>
      applyJudgment(id, now),
    )
    if (outcome) result[outcome] += 1
  }
  return result
}

async function applyJudgment(id: number, now: number): Promise<keyof AppliedJudgments | undefined> {
  // Another tab may have settled it since the list was read.
  const judgment = await db.articleJudgments.get(id)
  if (!judgment || judgment.applied || judgment.dropped) return undefined
  const { cardId, rating, judgedAt } = judgment
  if (typeof cardId !== 'number') {
    await markJudgmentApplied(id, now)
    return 'noCard'
  }
  const card = await db.cards.get(cardId)
  const logs = db.revlogs.where('cardId').equals(cardId)
  const studiedSince = await logs.filter(({ reviewAt }) => reviewAt > judgedAt).count()
  // A suspended card must not come back through an article.
  if (!card || isSuspended(card) || studiedSince) {
    await markJudgmentDropped(id)
    return 'dropped'
  }
  const ease = EASE_OF_RATING.get(rating)
  if (ease !== undefined) await rateCard(card, ease, now, { source: 'article' })
  await markJudgmentApplied(id, now)
  return ease === undefined ? undefined : 'applied'
}
