/*
 * Covers the daily articles and the judgments readers make about words in them, which are later
 * applied to cards as ratings. A judgment waits in the database until a run either rates its card
 * or drops it. The later tests guard the rule that a judgment leads to one rating at most, even
 * after a failure or with two tabs at work.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { makeCard } from '../../../../tests/fixtures/card'
import {
  type ArticleJudgment,
  addRevlog,
  applyPendingArticleJudgments,
  CardType,
  type DailyArticle,
  db,
  listArticles,
  pendingJudgments,
  putArticle,
  putJudgment,
  recentArticleWords,
  setSetting,
} from '../../database'

const zone = process.env.TZ
beforeEach(() => Promise.all(db.tables.map((table) => table.clear())))
afterEach(() => {
  process.env.TZ = zone
})

/**
 * Stores a waiting judgment and resolves to its id. The default time of 100 lies after the last
 * review at 50 below, so nothing but a later review can outdate it.
 */
const judge = (cardId: number | undefined, rating: ArticleJudgment['rating'], judgedAt = 100) =>
  putJudgment({ cardId, rating, judgedAt, applied: 0, dropped: 0 } as ArticleJudgment)

const review = { type: CardType.Review, interval: 86_400, stability: 1, lastReviewAt: 50 }

test('the words of the last days are those of calendar days, also when clocks change', async () => {
  process.env.TZ = 'Europe/Berlin'
  const words = {
    '2024-03-29': ['a'],
    '2024-03-30': ['b'],
    '2024-03-31': ['c'],
    '2024-04-01': ['d'],
  }
  for (const [dateKey, list] of Object.entries(words)) {
    await putArticle({ dateKey, words: list } as DailyArticle)
  }
  // Clocks went forward on 31 March, so that day had 23 hours. Going back 48 hours from here would
  // land at 23:30 on 29 March and wrongly let in the word a.
  const now = new Date('2024-04-01T00:30').getTime()
  expect(await recentArticleWords(3, now)).toEqual(new Set(['b', 'c', 'd']))
  expect((await listArticles(2)).map(({ dateKey }) => dateKey)).toEqual([
    '2024-04-01',
    '2024-03-31',
  ])
})

test('judgments become ratings of cards that were not studied since', async () => {
  // Only card 1 can be rated. Card 2 was reviewed at 101, after the judgment at 100; card 3 has a
  // negative due time that must stay; card 99 does not exist; the other two judgments lack a card
  // or a rating.
  await db.cards.bulkAdd([
    makeCard({ id: 1, ...review, nextReviewAt: 60 }),
    makeCard({ id: 2, ...review, nextReviewAt: 60 }),
    makeCard({ id: 3, ...review, nextReviewAt: -1 }),
    makeCard({ id: 4, ...review, nextReviewAt: 60 }),
  ])
  const log = { cardId: 2, ease: 3, interval: 1, lastInterval: 1, easeFactor: 2.5 }
  await addRevlog({ ...log, reviewAt: 101 })
  for (const id of [1, 2, 3, 99]) await judge(id, 'again')
  await judge(undefined, 'hard')
  await judge(4, null)

  // While the feature is off the judgments are left waiting, not dropped, so the run after
  // switching it on still finds them.
  await setSetting('article_judgment_enabled', 'false')
  expect(await applyPendingArticleJudgments(1000)).toEqual({ applied: 0, dropped: 0, noCard: 0 })
  await setSetting('article_judgment_enabled', 'true')
  const runs = [applyPendingArticleJudgments(1000), applyPendingArticleJudgments(1000)]
  const [first, second] = await Promise.all(runs)
  expect(first).toEqual({ applied: 1, dropped: 3, noCard: 1 })
  // Being the same object, not just an equal one, shows that the second call joined the run in
  // progress.
  expect(second).toBe(first)

  expect(await pendingJudgments()).toEqual([])
  expect(await db.revlogs.where('reviewAt').equals(1000).toArray()).toMatchObject([
    { cardId: 1, ease: 0, source: 'article' },
  ])
  expect(await db.cards.get(3)).toMatchObject({ nextReviewAt: -1 })
})

test('a rating whose judgment cannot be marked is not kept, and tried again', async () => {
  await db.cards.add(makeCard({ id: 1, ...review, nextReviewAt: 60 }))
  await judge(1, 'hard')
  const fail = () => {
    throw new Error('disk full')
  }
  // The hook makes the marking of the judgment fail. The review log must then be empty, so rating
  // and marking have to share one transaction; otherwise the retry would rate the card twice.
  db.articleJudgments.hook('updating', fail)
  await expect(applyPendingArticleJudgments(1000)).rejects.toThrow('disk full')
  db.articleJudgments.hook('updating').unsubscribe(fail)
  expect(await db.revlogs.count()).toBe(0)
  expect(await applyPendingArticleJudgments(1000)).toMatchObject({ applied: 1 })
  expect(await db.revlogs.count()).toBe(1)
})

test('two tabs that apply a judgment at once rate it once and leave it applied', async () => {
  await db.cards.add(makeCard({ id: 1, ...review, nextReviewAt: 60 }))
  const id = await judge(1, 'hard')
  // A fresh copy of the modules has its own memory and connection, like another tab. Sharing a run
  // in memory cannot help here, so the database itself must keep the two apart.
  vi.resetModules()
  const otherTab = await import('../articleJudgments')
  // Opens the second connection beforehand, so that neither run gets a head start.
  await otherTab.pendingJudgments()

  const results = await Promise.all([
    applyPendingArticleJudgments(1000),
    otherTab.applyPendingArticleJudgments(1000),
  ])
  expect(await db.articleJudgments.get(id)).toMatchObject({ applied: 1, dropped: 0 })
  // Either tab may win, so the results are looked up in any order.
  expect(results).toContainEqual({ applied: 1, dropped: 0, noCard: 0 })
  expect(results).toContainEqual({ applied: 0, dropped: 0, noCard: 0 })
  expect(await db.revlogs.count()).toBe(1)
})
