/*
 * Checks in a browser that a mounted statistics page moves its heatmap on to the new day once the
 * document reports a change of visibility.
 */
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { db } from '../../../db/database'
import { StatsPage } from '../StatsPage'

test('a page that stays open goes on to the next day', async () => {
  await Promise.all(db.tables.map((table) => table.clear()))
  // Without fake timers this changes Date alone, so the polling below still runs in real time.
  vi.setSystemTime(new Date('2024-05-10T23:00'))
  const host = document.body.appendChild(document.createElement('div'))
  const root = createRoot(host)
  root.render(<StatsPage />)
  const lastDay = () => [...host.querySelectorAll('.stats-heatmap title')].at(-1)?.textContent
  await expect.poll(lastDay).toBe('2024-05-10: 0 次复习')

  vi.setSystemTime(new Date('2024-05-11T07:00'))
  document.dispatchEvent(new Event('visibilitychange'))
  await expect.poll(lastDay).toBe('2024-05-11: 0 次复习')
  root.unmount()
})
