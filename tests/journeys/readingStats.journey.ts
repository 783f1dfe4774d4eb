/*
 * Reads a book under a clock set by hand, then checks the sums the statistics show for week, day
 * and month. The page's own reading makes the current week's figures, while an older session goes
 * straight into storage.
 */
import { expect, test } from '@playwright/test'
import { putRecords } from '../fixtures/storedRecords'
import { BOOK_TITLE, leaveBook, startReading, turnPage } from './steps/reading'

test('reading time shows in the statistics, beside that of former weeks', async ({ page }) => {
  const tuesday = new Date('2026-03-17T20:10:00').getTime()
  await page.clock.setFixedTime(tuesday)
  await startReading(page, 'epub', { epub_reading_mode: 'paginated' })
  // Three steps of 50 s make 150 s, so the 2.5 minutes show as "2 mins", rounded down.
  for (const seconds of [50, 100, 150]) {
    await page.clock.setFixedTime(tuesday + seconds * 1000)
    await turnPage(page)
  }
  await leaveBook(page)
  // 9 March is the Monday of the week before. Its 90 minutes and the 2.5 just read give the
  // month's "1 hrs 32 mins".
  await putRecords(page, {
    readingSessions: [{ bookId: 99, dateKey: '2026-03-09', totalMs: 90 * 60_000 }],
  })
  await page.getByRole('button', { name: '阅读统计' }).click()

  await expect(page.getByRole('region', { name: '本周 3/16-3/22 总览' })).toContainText('2 mins')
  await expect(page.getByRole('button', { name: `2 mins ${BOOK_TITLE}` })).toBeVisible()
  await expect(page.getByRole('img', { name: '20:00，2m' })).toBeVisible()
  await expect(page.getByRole('button', { name: '下一周期' })).toBeDisabled()

  await page.getByRole('button', { name: '上一周期' }).click()
  await page.getByRole('button', { name: 'Mon，1h30m' }).click()
  await expect(page.getByText('3月9日 周一 · 1h30m')).toBeVisible()
  await page.getByRole('tab', { name: '月' }).click()
  await expect(page.getByRole('region', { name: '2026年3月 总览' })).toContainText('1 hrs 32 mins')
})
