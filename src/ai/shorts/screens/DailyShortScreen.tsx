/*
 * Renders the screen of today's short from the state in the daily article context. The status
 * picks a row of SHORT_PANELS, and that row's action names one of the handlers built here, so the
 * main button, its text and the note follow from one value. StatusPanel draws the card from the
 * same row. The toggle goes through switchAuto, which hands the change to the context and reports
 * the outcome in a toast.
 */
import { rememberPendingAction } from '../../../platform/account/pendingAction'
import { useBackTarget } from '../../../platform/navigation/hardwareBack'
import { navigateTo } from '../../../platform/navigation/routeStore'
import { ROUTES } from '../../../platform/navigation/routes'
import { usePageText } from '../../../platform/pageTexts/usePageText'
import { Button } from '../../../ui/controls/Button'
import { SubPageHeader } from '../../../ui/controls/PageHeader'
import { BusyBar } from '../../../ui/controls/Progress'
import { ScrollView } from '../../../ui/controls/ScrollView'
import { SettingsGroup, SettingsRow } from '../../../ui/controls/SettingsRow'
import { ToggleSwitch } from '../../../ui/controls/ToggleSwitch'
import { useToast } from '../../../ui/overlays/useToast'
import { useTodayKey } from '../../../utils/time/useTodayKey'
import { openArticle } from '../articleBook'
import { useDailyArticleContext } from '../DailyArticleProvider'
import type { DailyArticleState } from '../dailyArticleState'
import { shortStatusLabel } from './shortLabels'
import { SHORT_PANELS } from './shortPanels'
import { useJudgedCount } from './useJudgedCount'
import { useShortGeneration } from './useShortGeneration'
import './dailyShortScreen.css'

/**
 * Names this screen as the origin in the navigation state, both for signing in and for the
 * archive.
 */
const FROM_HERE = { state: { from: ROUTES.shorts } }

export function DailyShortScreen() {
  const daily = useDailyArticleContext()
  const { status, article, autoEnabled } = daily
  const { goBack } = useBackTarget()
  const text = usePageText('shorts')
  const toast = useToast()
  const { button, buttonKey, action, note } = SHORT_PANELS[status]

  // The keys must match the action names in SHORT_PANELS, because the button looks its handler up
  // by that name. For example, 'noWords' gives 'testVocabulary', which opens the vocabulary test.
  // A row without an action leaves the button disabled and without a handler.
  const actions = {
    generate: useShortGeneration(daily),
    // The status and the article are separate fields, so a click does nothing while the article is
    // absent.
    read: () => article && openArticle(article, ROUTES.shorts),
    retry: daily.retry,
    testVocabulary: () => navigateTo(ROUTES.vocabTestBefore(ROUTES.shorts)),
    signIn() {
      // Must be remembered before leaving: when this screen mounts again after signing in,
      // useShortGeneration takes the 'story' action and starts the generation by itself.
      rememberPendingAction('story')
      navigateTo(ROUTES.signIn('register'), FROM_HERE)
    },
  }

  async function switchAuto(on: boolean): Promise<void> {
    // Built before the await, so it reflects the status at the moment of the click; only with a
    // ready article does it add that today's short stays readable.
    const off = `已关闭，明天起不再自动生成${status === 'ready' ? '；今天这篇仍可阅读' : ''}`
    try {
      // The success toast waits for this call, so a rejected change goes to the catch branch and
      // is never reported as done.
      await daily.setAutoEnabled(on)
      toast.show(on ? '已开启；明天起每天自动生成' : off, { tone: 'primary', anchor: 'center' })
    } catch (error) {
      console.error('[shorts]', error)
      toast.show('操作失败，请重试', { tone: 'error', anchor: 'center' })
    }
  }

  return (
    <div className="page">
      <SubPageHeader title={text('pageTitle', '每日短文')} onBack={goBack} />
      <ScrollView wrapperTag="main" className="page-body" contentClassName="page-column">
        <StatusPanel {...daily} />
        <Button variant="primary" block disabled={!action} onClick={action && actions[action]}>
          {buttonKey ? text(buttonKey, button) : button}
        </Button>
        <div className="daily-short-note t-sub muted">
          {status === 'disabled' ? (
            <Button variant="plain" small onClick={() => switchAuto(true)}>
              只开启，明日起生成
            </Button>
          ) : (
            note
          )}
        </div>
        <SettingsGroup>
          <SettingsRow
            title="每天自动生成"
            sub={describeAuto(autoEnabled)}
            control={
              <ToggleSwitch
                label="每日短文自动生成"
                checked={autoEnabled ?? false}
                disabled={autoEnabled === undefined}
                onChange={switchAuto}
              />
            }
          />
          <SettingsRow
            title="往期短文"
            control="查看全部"
            chevron
            onClick={() => navigateTo(ROUTES.shortsArchive, FROM_HERE)}
          />
        </SettingsGroup>
      </ScrollView>
    </div>
  )
}

function StatusPanel({ status, article, error }: DailyArticleState) {
  // Only the 'ready' row has no body; there the paragraph is put together from the article's
  // topic, word count and progress. The rows without an action, 'loading' and 'generating', show
  // the busy bar instead.
  const { state, tone, title, body, action } = SHORT_PANELS[status]
  // A key such as '2025-03-07' becomes '3.07': Number drops the leading zero of the month, while
  // the day stays as it is written in the key.
  const [, month, day] = useTodayKey().split('-')
  const todayMonthDay = `${Number(month)}.${day}`
  const judgedCount = useJudgedCount(article)
  // The fallback covers two cases: no article yet, and a ready quiz in which nothing has been
  // answered, for which shortStatusLabel returns undefined.
  const progress = (article && shortStatusLabel(article, judgedCount)) ?? '未读'
  return (
    <section className="card daily-short-panel" aria-live="polite">
      <header>
        <span className="badge badge-new">今日</span>
        <span className="daily-short-state t-small" data-tone={tone}>
          {state}
        </span>
      </header>
      <p className="daily-short-date t-note muted num">{`DAILY READ · ${todayMonthDay}`}</p>
      <h2 className="t-title">{title}</h2>
      <p className="sec">
        {body ??
          `${article?.topicTitle ?? '今日短文'} · ${article?.words.length ?? 0} 个难词 · ${progress}。`}
      </p>
      {status === 'failed' && error && <p className="t-sub muted">{error}</p>}
      {!action && <BusyBar label={title} />}
    </section>
  )
}

function describeAuto(enabled: boolean | undefined): string {
  // Undefined means that the setting has not been read yet, which differs from off; the toggle is
  // disabled during that time.
  if (enabled === undefined) return '正在读取设置…'
  return enabled ? '已开启：每天一篇短文和题目' : '开启后每天自动生成'
}
