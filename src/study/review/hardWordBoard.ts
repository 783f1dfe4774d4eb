import {
  countReviewsBetween,
  dayRangeFromKey,
  db,
  readSetting,
  writeSetting,
} from '../../db/database'
import { SETTINGS } from '../../db/settingKeys'
import { parseJsonRecord } from '../../utils/json'
import { dateKey, previousDateKey } from '../../utils/time/days'

/** The board of the hardest words as it stood on one day. */
interface HardWordBoardSnapshot {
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
    showTip: !studiedYesterday && (await readSetting(SETTINGS.hardWordTipDismissedOn)) !== today,
  }
}

/** Returns the last board of an earlier day. */
function storeBoard(board: HardWordBoardSnapshot): Promise<HardWordBoardSnapshot | null> {
  const { hardWordsToday, hardWordsYesterday } = SETTINGS
  return db.transaction('rw', db.settings, async () => {
    const last = parseHardWordBoard(await readSetting(hardWordsToday))
    if (last && last.date !== board.date) {
      await writeSetting(hardWordsYesterday, JSON.stringify(last))
    }
    await writeSetting(hardWordsToday, JSON.stringify(board))
    return parseHardWordBoard(await readSetting(hardWordsYesterday))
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
  return writeSetting(SETTINGS.hardWordTipDismissedOn, dateKey(now))
}
