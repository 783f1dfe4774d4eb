import { db } from '../../db/schema'
import { getSetting, setSetting } from '../../db/settings'
import { dateKey } from '../../utils/time/days'

/** Whether each day gets its article by itself, and after which day that begins. */
export interface DailyArticleAutoSettings {
  enabled: boolean
  resumeFrom: string | null
}

const ENABLED_KEY = 'daily_article_auto_generate_enabled'
const RESUME_KEY = 'daily_article_auto_generate_resume_from'

export function loadDailyArticleAutoSettings(): Promise<DailyArticleAutoSettings> {
  return db.transaction('r', db.settings, async () => ({
    enabled: (await getSetting(ENABLED_KEY)) === 'true',
    resumeFrom: (await getSetting(RESUME_KEY)) || null,
  }))
}

/** Switched on, it begins tomorrow: today's article is made by hand or not at all. */
export function saveDailyArticleAutoSettings(enabled: boolean, now = Date.now()): Promise<void> {
  return db.transaction('rw', db.settings, async () => {
    await setSetting(ENABLED_KEY, String(enabled))
    await setSetting(RESUME_KEY, enabled ? dateKey(now) : '')
  })
}

export function shouldAutoGenerateArticle(
  { enabled, resumeFrom }: DailyArticleAutoSettings,
  today = dateKey(Date.now()),
): boolean {
  return enabled && (resumeFrom === null || today > resumeFrom)
}
