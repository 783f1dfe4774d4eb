/*
 * Shows the running version, any newer build on offer, and the developer and filing details. The
 * running version is loaded once through loadRunningVersion, and the page stays behind a skeleton
 * until it arrives. Its channel then decides whether the update card and the check row appear. The
 * card and the row don't pass results to each other: both follow the shared update info, so a
 * check started in the row shows its find through that store.
 */
import { useState } from 'react'
import { openExternalUrl } from '../../platform/externalLinks'
import { nativeBridge } from '../../platform/nativeBridge'
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { usePageText } from '../../platform/pageTexts/usePageText'
import { checkForUpdate } from '../../platform/updates/checkForUpdate'
import { useUpdateInfo } from '../../platform/updates/updateInfo'
import { openDownloadPage } from '../../platform/updates/useUpdateInstaller'
import { Button } from '../../ui/controls/Button'
import { SettingsPage } from '../../ui/controls/SettingsPage'
import { SettingsGroup, SettingsRow } from '../../ui/controls/SettingsRow'
import { useToast } from '../../ui/overlays/useToast'
import { SkeletonGate } from '../../ui/skeletons/SkeletonGate'
import { SettingsPageSkeleton } from '../../ui/skeletons/settings'
import { useLoaded } from '../../ui/useLoaded'
import { buildSettings } from '../../utils/buildSettings'
import { factLine } from '../../utils/text/factLine'
import { formatVersionLine, loadRunningVersion } from './runningVersion'
import { UpdateCard } from './UpdateCard'

export function AboutPage() {
  useBackTarget()
  const text = usePageText('about')
  const { value: version } = useLoaded(loadRunningVersion, 'settings')
  const update = useUpdateInfo()
  // While the version is still undefined this is true, which does no harm because the skeleton
  // gate is not ready until then. A dev build gets neither the update card nor the check row, but
  // keeps the changelog link.
  const getsUpdates = version?.channel !== 'dev'
  const { developerName, year, filingNumber, filingLookupUrl } = buildSettings.about

  // The update card is keyed by versionCode, so if a different build is announced while the page
  // is open, React mounts a new card. Its "ignored" flag and installer state then start afresh and
  // don't carry over from the previous build.
  return (
    <SettingsPage title={text('pageTitle', '关于')} back={ROUTES.settings}>
      <SkeletonGate route silent ready={version !== undefined} skeleton={<SettingsPageSkeleton />}>
        <SettingsGroup label="版本">
          <SettingsRow
            icon="info"
            title={text('versionLabel', '版本')}
            sub={formatVersionLine(version)}
          />
        </SettingsGroup>
        {update && getsUpdates && <UpdateCard key={update.versionCode} info={update} />}
        <SettingsGroup label="更新">
          {getsUpdates && <CheckRow versionLabel={version?.label ?? ''} />}
          <SettingsRow
            icon="history"
            title={text('changelogTitle', '更新日志')}
            chevron
            onClick={() => navigateTo(ROUTES.changelog)}
          />
        </SettingsGroup>
        <SettingsGroup label="版权">
          <SettingsRow icon="user" title="开发者" sub={developerName} />
          <SettingsRow icon="book" title="版权所有" sub={`© ${year}`} />
          <SettingsRow
            icon="globe"
            title="APP 备案号"
            sub={filingNumber}
            chevron
            onClick={() => openExternalUrl(filingLookupUrl)}
          />
        </SettingsGroup>
      </SkeletonGate>
    </SettingsPage>
  )
}

/**
 * Runs a check by hand. A found update produces no toast, since the row's sub line and the update
 * card report it; just "already latest" and failure need a message.
 */
function CheckRow({ versionLabel }: { versionLabel: string }) {
  const text = usePageText('about')
  const update = useUpdateInfo()
  const toast = useToast()
  const [checking, setChecking] = useState(false)
  const confirm = (message: string) => toast.show(message, { anchor: 'center', tone: 'ok' })

  const check = async () => {
    // Clears the message of an earlier check, so an old result isn't read as the answer to this
    // one.
    toast.hide()
    if (!nativeBridge.isNative()) {
      // Outside the native app there is nothing to install, so the download page is opened and the
      // check ends here, before the checking flag is set. A failure to open it is swallowed, and
      // the toast still points to the website.
      openDownloadPage().catch(() => {})
      return confirm(text('webToast', '网页版请到官网下载'))
    }
    setChecking(true)
    try {
      if (!(await checkForUpdate())) confirm(text('latestToast', '已是最新版本'))
    } catch {
      const message = text('failToast', '检查更新失败，请检查网络')
      toast.show(message, { anchor: 'center', tone: 'error', durationMs: 2500 })
    } finally {
      // Runs on success and on failure alike; without it a failed check would leave the button
      // disabled.
      setChecking(false)
    }
  }

  return (
    <SettingsRow
      icon="refresh"
      title={text('checkTitle', '检查更新')}
      sub={
        update &&
        factLine(
          `${text('updateFound', '发现新版本')} v${update.versionName}`,
          versionLabel && `当前 ${versionLabel}`,
        )
      }
      control={
        <Button small disabled={checking} onClick={check}>
          {checking ? '检查中…' : '检查'}
        </Button>
      }
    />
  )
}
