import { getSetting } from '../../db/settings'
import { clamp } from '../../utils/clamp'
import { saveSetting } from '../saveSetting'

/** How many new cards a day brings. */
export interface DailyCap {
  automatic: boolean
  /** The manual cap; while automatic, the one to return to. */
  cards: number
}

export const DAILY_CAP_MIN = 1
export const DAILY_CAP_MAX = 999
export const DEFAULT_DAILY_CAP = 30

const CAP_KEY = 'daily_card_cap'
const LAST_MANUAL_KEY = 'daily_card_cap_last'

export async function loadDailyCap(): Promise<DailyCap> {
  const [cap, lastManual] = await Promise.all([getSetting(CAP_KEY), getSetting(LAST_MANUAL_KEY)])
  const automatic = cap === '0'
  const cards = Number.parseInt((automatic ? lastManual : cap) ?? '', 10)
  return { automatic, cards: cards > 0 ? cards : DEFAULT_DAILY_CAP }
}

export function saveDailyCap({ automatic, cards }: DailyCap): void {
  saveSetting(LAST_MANUAL_KEY, cards)
  saveSetting(CAP_KEY, automatic ? 0 : cards)
}

export function clampDailyCap(cards: number): number {
  return clamp(Math.round(cards), DAILY_CAP_MIN, DAILY_CAP_MAX)
}
