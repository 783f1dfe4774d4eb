/*
 * Draws the settings tab as groups of rows, each with a summary of the current values below or
 * beside its title. The page loads the hub data once and hands it to the area rows, while the
 * account, theme, version and update rows get their state from hooks of their own. Most rows open
 * a page through the props of `linkTo`; the theme row opens a sheet in place.
 */
import { useState } from 'react'
import { useAuth } from '../platform/account/AuthProvider'
import { nativeBridge } from '../platform/nativeBridge'
import { navigateTo, useIsCurrentPath } from '../platform/navigation/routeStore'
import { ROUTES } from '../platform/navigation/routes'
import { usePageText } from '../platform/pageTexts/usePageText'
import { useTheme } from '../platform/theme/useTheme'
import { useUpdateInfo } from '../platform/updates/updateInfo'
import { TabPageHeader } from '../ui/controls/PageHeader'
import { ScrollView } from '../ui/controls/ScrollView'
import { SettingsGroup, SettingsRow } from '../ui/controls/SettingsRow'
import { OptionPickerSheet } from '../ui/overlays/OptionPickerSheet'
import { SkeletonGate } from '../ui/skeletons/SkeletonGate'
import { SettingsHubSkeleton } from '../ui/skeletons/settings'
import { useLoaded } from '../ui/useLoaded'
import { formatVersionLine, loadRunningVersion } from './about/runningVersion'
import { labelOf } from './choices'
import { EXAMPLE_SCOPE_OPTIONS, PANEL_PLACEMENT_OPTIONS } from './reading/readingChoices'
import { type SettingsHubData, useSettingsHubData } from './useSettingsHubData'
import './settings.css'

/**
 * Serves both the label in the row and the choices in the sheet, so the two can't differ. `as
 * const` keeps the values as literal types instead of plain strings.
 */
const THEME_OPTIONS = [
  { value: 'system', label: '跟随系统' },
  { value: 'light', label: '日间' },
  { value: 'dark', label: '夜间' },
] as const

/** The settings tab. It stays mounted below its pages, and so keeps its scroll position. */
export function SettingsHubPage() {
  // As the page stays mounted, mounting can't tell whether it is in view; the path does. Both the
  // data hook and the theme sheet depend on it.
  const isCurrent = useIsCurrentPath(ROUTES.settings)
  // While this is null the skeleton stands for all groups, also for the account and theme rows
  // that don't use the data, so they appear together.
  const data = useSettingsHubData(isCurrent)
  return (
    <div className="page settings-hub">
      <TabPageHeader title="设置" />
      <ScrollView className="page-body above-tabs" contentClassName="column" wrapperTag="main">
        <SkeletonGate ready={data !== null} skeleton={<SettingsHubSkeleton />}>
          {data && (
            <>
              <AccountGroup />
              <ThemeGroup isCurrent={isCurrent} />
              <AreaGroups {...data} />
            </>
          )}
        </SkeletonGate>
      </ScrollView>
    </div>
  )
}

function AccountGroup() {
  const text = usePageText('settings')
  const { status, user } = useAuth()
  // A nickname of spaces alone is trimmed to nothing and gives way to the email. The guest text is
  // for a missing user, but the row shows it only once the status is no longer loading.
  const who = user ? user.nickname.trim() || user.email : text('accountGuestSub', '未登录')
  return (
    <SettingsGroup>
      <SettingsRow
        {...linkTo(ROUTES.settingsAccount)}
        icon="user"
        tone="account"
        title={text('accountTitle', '账号')}
        sub={status === 'loading' ? '加载中…' : who}
      />
    </SettingsGroup>
  )
}

function ThemeGroup({ isCurrent }: { isCurrent: boolean }) {
  const { theme, setTheme } = useTheme()
  const [sheetOpen, setSheetOpen] = useState(false)
  // Leaving the page closes the sheet for good, so it isn't open on return. Setting state during
  // render makes React render again at once, and the condition is false by then, so this can't
  // loop.
  if (sheetOpen && !isCurrent) setSheetOpen(false)
  return (
    <>
      <SettingsGroup>
        <SettingsRow
          variant="hub"
          icon="contrast"
          tone="theme"
          title="主题"
          control={labelOf(THEME_OPTIONS, theme)}
          chevron
          onClick={() => setSheetOpen(true)}
        />
      </SettingsGroup>
      <OptionPickerSheet
        open={sheetOpen}
        title="主题"
        options={THEME_OPTIONS}
        value={theme}
        onSelect={setTheme}
        onClose={() => setSheetOpen(false)}
      />
    </>
  )
}

/**
 * The summaries are put together before the markup because the example and trash texts occur in
 * both the native and the web variant of their rows.
 */
function AreaGroups(data: SettingsHubData) {
  const { value: version } = useLoaded(loadRunningVersion, 'settings')
  const update = useUpdateInfo()
  const isNative = nativeBridge.isNative()
  // The automatic cap wins over the number: with `cardCap` 50 the row says "50 张" only while
  // `capAuto` is off.
  const cap = data.capAuto ? '自动' : `${data.cardCap} 张`
  const examples = `例句 ${labelOf(EXAMPLE_SCOPE_OPTIONS, data.lookupScope)}`
  const trash = `回收站 ${data.trashCount}`
  return (
    <>
      <SettingsGroup>
        <SettingsRow
          {...linkTo(ROUTES.settingsStudy)}
          icon="cards"
          tone="study"
          title="学习"
          sub={`每日上限 ${cap} · 逾期分摊 ${onOrOff(data.redistributionEnabled)}`}
        />
        <SettingsRow
          {...linkTo(ROUTES.settingsReading)}
          icon="book"
          tone="reading"
          title="阅读"
          sub={
            isNative
              ? `阅读器全屏 ${onOrOff(data.readerFs)} · ${examples}`
              : `${examples} · 面板 ${labelOf(PANEL_PLACEMENT_OPTIONS, data.panelPlacement)}`
          }
        />
      </SettingsGroup>
      <SettingsGroup>
        <SettingsRow
          {...linkTo(ROUTES.settingsData)}
          icon="archive"
          tone="data"
          title="数据与备份"
          sub={isNative ? `本地备份 ${data.backupCount} · ${trash}` : trash}
        />
        <SettingsRow
          {...linkTo(ROUTES.settingsAbout)}
          icon="info"
          tone="about"
          title="关于 Vantrel"
          badge={update ? '新版本' : undefined}
          sub={formatVersionLine(version)}
        />
      </SettingsGroup>
    </>
  )
}

/**
 * Meant to be spread into a `SettingsRow`; the path is kept in the closure and used on the tap.
 * Without `as const`, `variant` would widen to `string`.
 */
function linkTo(path: string) {
  return { variant: 'hub', chevron: true, onClick: () => navigateTo(path) } as const
}

function onOrOff(on: boolean): string {
  return on ? '开' : '关'
}
