import { countReviewsBetween, dayRangeFromKey, db, getSetting, setSetting } from '../../db/database'
import { parseJsonRecord } from '../../utils/json'
import { dateKey, previousDateKey } from '../../utils/time/days'

/** The board of the hardest words as it stood on one day. */
export interface HardWordBoardSnapshot {
  /** Day key. */
  date: string
  /** Places by card id, from 1. */
  ranks: Record<string, number>
}

/** How a card moved since the board of the day before. */
export type HardWordRankChange = { dir: 'up' | 'down'; amount: number } | { dir: 'new' | 'flat' }

export interface BoardChanges {
  /** By card id. */
  changes: Map<number, HardWordRankChange>
  studiedYesterday: boolean
  showTip: boolean
}

const TODAY_KEY = 'hard_word_board_today'
const YESTERDAY_KEY = 'hard_word_board_yesterday'
const TIP_DISMISSED_KEY = 'hard_word_tip_dismissed_date'

/**
 * Stores the ranking as today's board and compares it with the last one seen yesterday. A day
 * without a visit or without reviews shows no movement.
 */
export async function updateHardWordBoard(
  cardIds: readonly number[],
  now = Date.now(),
): Promise<BoardChanges> {
  const today = dateKey(now)
  const yesterday = previousDateKey(now)
  const ranks = Object.fromEntries(cardIds.map((id, index) => [id, index + 1]))
  const previous = await storeBoard({ date: today, ranks })
  const studiedYesterday = (await countReviewsBetween(...dayRangeFromKey(yesterday))) > 0
  const before = studiedYesterday && previous?.date === yesterday ? previous.ranks : ranks
  return {
    changes: new Map(cardIds.map((id, index) => [id, changeOf(before[id], index + 1)])),
    studiedYesterday,
    showTip: !studiedYesterday && (await getSetting(TIP_DISMISSED_KEY)) !== today,
  }
}

/** Returns the last board of an earlier day. */
function storeBoard(board: HardWordBoardSnapshot): Promise<HardWordBoardSnapshot | null> {
  return db.transaction('rw', db.settings, async () => {
    const last = parseHardWordBoard(await getSetting(TODAY_KEY))
    if (last && last.date !== board.date) await setSetting(YESTERDAY_KEY, JSON.stringify(last))
    await setSetting(TODAY_KEY, JSON.stringify(board))
    return parseHardWordBoard(await getSetting(YESTERDAY_KEY))
  })
}

function changeOf(oldPlace: number | undefined, place: number): HardWordRankChange {
  if (oldPlace === undefined) return { dir: 'new' }
  if (oldPlace === place) return { dir: 'flat' }
  return { dir: oldPlace > place ? 'up' : 'down', amount: Math.abs(oldPlace - place) }
}

export function parseHardWordBoard(
  stored: string | null | undefined,
): HardWordBoardSnapshot | null {
  const { date, ranks } = parseJsonRecord(stored) ?? {}
  if (typeof date !== 'string' || typeof ranks !== 'object' || !ranks) return null
  return { date, ranks: ranks as HardWordBoardSnapshot['ranks'] }
}

export function summarizeBoardChanges(
  changes: ReadonlyMap<number, HardWordRankChange>,
  cardIds: readonly number[],
) {
  const directions = cardIds.map((id) => changes.get(id)?.dir)
  const countOf = (wanted: HardWordRankChange['dir']) =>
    directions.filter((dir) => dir === wanted).length
  const [up, down, added] = [countOf('up'), countOf('down'), countOf('new')] as const
  const status: 'changed' | 'unchanged' = up + down + added > 0 ? 'changed' : 'unchanged'
  return { up, down, added, status }
}

export function dismissHardWordTipToday(now = Date.now()): Promise<void> {
  return setSetting(TIP_DISMISSED_KEY, dateKey(now))
}
