import { dateKey, setSetting } from '../../db/database'
import { parseJsonRecord } from '../../utils/json'

/** The board of the hardest words as it stood on one day. */
export interface HardWordBoardRecord {
  /** Day key. */
  date: string
  /** Places by card id, from 1. */
  ranks: Record<string, number>
}

/** How a card moved since the board of the day before. */
export type BoardChange = { dir: 'up' | 'down'; amount: number } | { dir: 'new' | 'flat' }

const TIP_DISMISSED_KEY = 'hard_word_tip_dismissed_date'

export function parseHardWordBoard(stored: string | null | undefined): HardWordBoardRecord | null {
  const { date, ranks } = parseJsonRecord(stored) ?? {}
  if (typeof date !== 'string' || typeof ranks !== 'object' || !ranks) return null
  return { date, ranks: ranks as HardWordBoardRecord['ranks'] }
}

export function summarizeBoardChanges(
  changes: ReadonlyMap<number, BoardChange>,
  cardIds: readonly number[],
) {
  const directions = cardIds.map((id) => changes.get(id)?.dir)
  const countOf = (wanted: BoardChange['dir']) => directions.filter((dir) => dir === wanted).length
  const [up, down, added] = [countOf('up'), countOf('down'), countOf('new')] as const
  const status: 'changed' | 'unchanged' = up + down + added > 0 ? 'changed' : 'unchanged'
  return { up, down, added, status }
}

export function dismissHardWordTipToday(now = Date.now()): Promise<void> {
  return setSetting(TIP_DISMISSED_KEY, dateKey(now))
}
