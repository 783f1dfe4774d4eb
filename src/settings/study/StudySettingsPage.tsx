/*
 * Loads the study settings together and gives each of three groups its part as an initial value.
 * The groups then hold their own state, so a change in one does not render the others. A switch
 * changes on screen first and is written in the background, with failures going to the console.
 * The remaining rows lead to pages of their own.
 */
import { useState } from 'react'
import {
  loadDailyArticleAutoSettings,
  saveDailyArticleAutoSettings,
} from '../../ai/shorts/dailyArticleSettings'
import { SETTINGS } from '../../db/settingKeys'
import { readSetting } from '../../db/settings'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { usePageText } from '../../platform/pageTexts/usePageText'
import { SettingsPage } from '../../ui/controls/SettingsPage'
import { SettingsGroup, SettingsRow, SwitchRow } from '../../ui/controls/SettingsRow'
import { useToast } from '../../ui/overlays/useToast'
import { StoredSettings } from '../StoredSettings'
import { saveSetting } from '../saveSetting'
import { DailyCapGroup } from './DailyCapGroup'
import { loadDailyCap } from './dailyCap'

/**
 * Each name is used both as a key of SETTINGS and as a field of the state, so the two must be
 * spelled alike.
 */
type SwitchName = 'overdueRedistribution' | 'tailFiller' | 'articleJudgments'
type Switches = Record<SwitchName, boolean>

/** What shapes a day of study. Every change is stored at once. */
export function StudySettingsPage() {
  useHardwareBack(ROUTES.settings)
  return (
    <SettingsPage title="学习" back={ROUTES.settings}>
      <StoredSettings load={loadStudySettings} skeletonRows={6}>
        {(stored) => (
          <>
            <DailyCapGroup initial={stored.cap} />
            <ReviewGroup initial={stored.switches} />
            <DailyShortGroup initial={stored.autoShort} />
          </>
        )}
      </StoredSettings>
    </SettingsPage>
  )
}

/**
 * One object holds the three switches; `initial` seeds it once and is not followed afterwards.
 */
function ReviewGroup({ initial }: { initial: Switches }) {
  const [switches, setSwitches] = useState(initial)
  // Builds the `checked` and `onChange` props of one row, which are spread into it.
  // `bind('tailFiller')` reads, updates and stores that switch.
  const bind = (name: SwitchName) => ({
    checked: switches[name],
    onChange(on: boolean) {
      // Copies the others, so turning on tailFiller leaves overdueRedistribution and
      // articleJudgments untouched.
      setSwitches({ ...switches, [name]: on })
      // Writes just the switch that was changed, not the whole object.
      saveSetting(SETTINGS[name], on)
    },
  })
  return (
    <SettingsGroup label="复习安排">
      <SwitchRow
        icon="chart"
        title="逾期分摊"
        sub="逾期卡分摊到未来 7 天"
        {...bind('overdueRedistribution')}
      />
      <SwitchRow
        icon="clock"
        title="尾段补位卡"
        badge="Beta 测试"
        sub="1 分钟学习卡到期前，用复习卡补位"
        {...bind('tailFiller')}
      />
      <SwitchRow
        icon="check"
        title="短文判定"
        sub="判定结果影响下次复习安排"
        {...bind('articleJudgments')}
      />
      <SettingsRow
        icon="swap"
        title="新卡顺序"
        chevron
        onClick={() => navigateTo(ROUTES.newCardOrder)}
      />
      <SettingsRow
        icon="list"
        title="卡背小节"
        sub="调整卡背信息的顺序与显隐"
        chevron
        onClick={() => navigateTo(ROUTES.cardBackSections)}
      />
    </SettingsGroup>
  )
}

/**
 * Stored through its own save function rather than `saveSetting`, so it catches and logs a failed
 * write itself.
 */
function DailyShortGroup({ initial }: { initial: boolean }) {
  const [enabled, setEnabled] = useState(initial)
  // The visible title goes through the page texts, while the row's `label` stays fixed.
  const text = usePageText('settingsStudy')
  const toast = useToast()
  const change = (on: boolean) => {
    setEnabled(on)
    saveDailyArticleAutoSettings(on).catch((error) => console.error('[settings]', error))
    // Shown right after the tap, without waiting for the write to finish.
    toast.show(on ? '已开启；明天起每天自动生成' : '已关闭；明天起不再自动生成', {
      anchor: 'center',
      tone: 'primary',
    })
  }
  return (
    <SettingsGroup label="短文">
      <SwitchRow
        icon="book"
        title={text('articleTitle', '每日短文自动生成')}
        label="每日短文自动生成"
        checked={enabled}
        onChange={change}
      />
    </SettingsGroup>
  )
}

/**
 * The reads run side by side and none has a fallback, so a single failure rejects the whole load.
 */
async function loadStudySettings() {
  // The names must follow the order of the calls below: the three switches are all booleans, so
  // the type checker would not notice a swap.
  const [cap, overdueRedistribution, tailFiller, articleJudgments, autoShort] = await Promise.all([
    loadDailyCap(),
    readSetting(SETTINGS.overdueRedistribution),
    readSetting(SETTINGS.tailFiller),
    readSetting(SETTINGS.articleJudgments),
    loadDailyArticleAutoSettings(),
  ])
  const switches: Switches = { overdueRedistribution, tailFiller, articleJudgments }
  // The page needs just the on/off part of the article settings.
  return { cap, switches, autoShort: autoShort.enabled }
}
