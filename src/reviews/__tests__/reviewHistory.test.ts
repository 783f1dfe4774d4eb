/*
 * Checks how a card's reviews become dated chips and an overdue count, and how a long list is
 * shortened.
 */
import { expect, test } from 'vitest'
import { buildReviewHistoryView, collapseHistory } from '../reviewHistory'

const at = (time: string) => new Date(`2024-03-${time}`).getTime()

test('history counts calendar days, not spans of 24 hours', () => {
  // Ease 4 has no label, hence the dash in the last chip.
  const history = [
    { id: 1, ease: 0, reviewAt: at('05T23:58') },
    { id: 2, ease: 3, reviewAt: at('05T23:59') },
    { id: 3, ease: 4, reviewAt: at('06T00:01') },
  ]
  // Due late on the 7th and seen early on the 10th is three days late, though only 49.5 hours
  // passed.
  const viewWhenDue = (due: number) => buildReviewHistoryView(history, due, at('10T00:30'))
  const view = viewWhenDue(at('07T23:00'))
  expect(view.chips.map(({ text }) => text)).toEqual(['D1@重来', 'D1@良好', 'D2@—'])
  expect(view).toMatchObject({
    firstDate: '2024年3月5日',
    lastDate: '2024年3月6日',
    overdueDays: 3,
  })
  // Due earlier the same day, or a negative due time, is not overdue.
  expect([at('10T00:00'), -1].map((due) => viewWhenDue(due).overdueDays)).toEqual([null, null])
})

test('a long history is cut at its beginning', () => {
  const reviews = Array.from({ length: 61 }, (_, index) => index + 1)
  expect(collapseHistory(reviews, false)).toEqual({ list: reviews.slice(1), collapsed: true })
  expect(collapseHistory(reviews, true).list).toHaveLength(61)
  expect(collapseHistory(reviews.slice(1), false).collapsed).toBe(false)
})
