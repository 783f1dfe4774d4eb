import { db } from '../../db/schema'
import { SETTINGS } from '../../db/settingKeys'
import { readSetting, writeSetting } from '../../db/settings'
import { dateKey } from '../../utils/time/days'

/** Whether each day gets its article by itself, and after which day that begins. */
export interface DailyArticleAutoSettings {
  enabled: boolean
  resumeFrom: string | null
}

/** Without a transaction: a live query of the app's first moments loses it between two reads. */
export async function loadDailyArticleAutoSettings(): Promise<DailyArticleAutoSettings> {
  const [enabled, resumeFrom] = await Promise.all([
    readSetting(SETTINGS.automaticArticles),
    readSetting(SETTINGS.automaticArticlesAfter),
  ])
  return { enabled, resumeFrom: resumeFrom || null }
}

/** Switched on, it begins tomorrow: today's article is made by hand or not at all. */
export function saveDailyArticleAutoSettings(enabled: boolean, now = Date.now()): Promise<void> {
  return db.transaction('rw', db.settings, async () => {
    await writeSetting(SETTINGS.automaticArticles, enabled)
    await writeSetting(SETTINGS.automaticArticlesAfter, enabled ? dateKey(now) : '')
  })
}

export function shouldAutoGenerateArticle(
  { enabled, resumeFrom }: DailyArticleAutoSettings,
  today = dateKey(Date.now()),
): boolean {
  return enabled && (resumeFrom === null || today > resumeFrom)
}
