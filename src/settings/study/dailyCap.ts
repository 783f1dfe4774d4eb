/*
 * Keeps the daily cap in two settings and presents them as one object. In `dailyCap`, 0 stands for
 * automatic; `lastManualCap` remembers the number to return to.
 */
import { DEFAULT_DAILY_CAP, SETTINGS } from '../../db/settingKeys'
import { readSetting } from '../../db/settings'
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

export async function loadDailyCap(): Promise<DailyCap> {
  const [cap, lastManual] = await Promise.all([
    readSetting(SETTINGS.dailyCap),
    readSetting(SETTINGS.lastManualCap),
  ])
  const automatic = cap === 0
  // A stored cap of 0 with a last manual cap of 30 gives { automatic: true, cards: 30 }.
  const cards = automatic ? lastManual : cap
  return { automatic, cards: cards > 0 ? cards : DEFAULT_DAILY_CAP }
}

export function saveDailyCap({ automatic, cards }: DailyCap): void {
  // Written in both modes, so switching to automatic does not lose the number.
  saveSetting(SETTINGS.lastManualCap, cards)
  saveSetting(SETTINGS.dailyCap, automatic ? 0 : cards)
}

export function clampDailyCap(cards: number): number {
  // Rounds before limiting: 0.4 becomes 0 and then 1, and 1000 becomes 999.
  return clamp(Math.round(cards), DAILY_CAP_MIN, DAILY_CAP_MAX)
}
