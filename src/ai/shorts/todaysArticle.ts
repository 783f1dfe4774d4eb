import { type DailyArticle, getArticle } from '../../db/database'
import { errorMessage } from '../../utils/errorMessage'
import { createStore } from '../../utils/store'
import { dateKey } from '../../utils/time/days'
import { saveArticleAsBook } from './articleBook'
import type { ArticleFailureStatus } from './dailyArticleGenerator'
import {
  type DailyArticleAutoSettings,
  loadDailyArticleAutoSettings,
  saveDailyArticleAutoSettings,
  shouldAutoGenerateArticle,
} from './dailyArticleSettings'
import { articleNeedsQuiz } from './storyQuiz'

export type DailyArticleStatus =
  'loading' | 'disabled' | 'pendingTomorrow' | 'generating' | 'ready' | ArticleFailureStatus

interface Outcome {
  status: DailyArticleStatus
  article?: DailyArticle
  error?: string
}

/** Choosing words needs the lemmatiser, which the first paint must not load. */
const loadWriter = () => import('./dailyArticle')

/** Decides whether today has an article or gets one. */
export function createTodaysArticle() {
  const outcome = createStore<Outcome>({ status: 'loading' })
  /**
   * The day and settings for which the outcome was found; a run is outdated once this record is
   * replaced.
   */
  let current: { situation: string } | undefined
  let isManual = false

  /** Does nothing while the day and the settings are those of the last time. */
  async function evaluate(): Promise<void> {
    const today = dateKey(Date.now())
    const settings = await loadDailyArticleAutoSettings()
    const run = { situation: situationOf(today, settings) }
    if (isManual || run.situation === current?.situation) return
    current = run

    let next: Outcome
    const article = await getArticle(today)
    if (current !== run) return
    if (article) next = { status: 'ready', article }
    else if (shouldAutoGenerateArticle(settings, today)) next = await generate()
    else next = { status: settings.enabled ? 'pendingTomorrow' : 'disabled' }

    // An article counts even when the settings changed while it was written.
    if (current === run || next.article?.dateKey === dateKey(Date.now())) outcome.set(next)
    if (next.article) await completeArticle(next.article)
  }

  async function generate(prepare?: () => Promise<void>): Promise<Outcome> {
    outcome.set({ status: 'generating' })
    try {
      await prepare?.()
      const result = await (await loadWriter()).getOrCreateTodayArticle()
      if (result.ok) return { status: 'ready', article: result.article }
      return { status: result.status, error: result.message }
    } catch (error) {
      return failureOf(error)
    }
  }

  /** Writes today's article, and switches automatic generation on from tomorrow. */
  async function generateNow(): Promise<void> {
    if (isManual) return
    isManual = true
    const today = dateKey(Date.now())
    // Counts the settings saved below as evaluated, so that "pendingTomorrow" doesn't replace a failure.
    current = { situation: situationOf(today, { enabled: true, resumeFrom: today }) }
    outcome.set(await generate(() => saveDailyArticleAutoSettings(true)))
    isManual = false
    evaluateInBackground()
  }

  function evaluateInBackground(): void {
    evaluate().catch((error) => {
      console.warn('[shorts]', error)
      // "loading" offers no button, so it must not be the last status.
      if (outcome.get().status === 'loading') outcome.set(failureOf(error))
    })
  }

  function retry(): void {
    if (isManual) return
    current = undefined
    evaluateInBackground()
  }

  return { outcome, evaluate: evaluateInBackground, retry, generateNow }
}

function failureOf(error: unknown): Outcome {
  return { status: 'failed', error: errorMessage(error, '短文生成失败') }
}

function situationOf(today: string, { enabled, resumeFrom }: DailyArticleAutoSettings): string {
  return [today, enabled, resumeFrom].join()
}

/** Stores what an article still lacks; the live query then shows it. */
async function completeArticle(article: DailyArticle): Promise<void> {
  if (article.bookId === undefined) await saveArticleAsBook(article).catch(() => {})
  if (articleNeedsQuiz(article) && shouldAutoGenerateArticle(await loadDailyArticleAutoSettings()))
    await (await loadWriter()).ensureArticleQuiz(article)
}
