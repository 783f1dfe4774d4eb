import { SETTINGS } from '../../db/settingKeys'
import { readSetting, writeSetting } from '../../db/settings'
import { singleFlight } from '../../utils/async'
import { getBuildChannel } from './buildChannel'
import { fetchUpdateFeed, getInstalledBuildCode, type UpdateInfo } from './updateFeed'
import { setUpdateInfo } from './updateInfo'

/** Looks for a newer build and publishes what it found; a check that runs already is shared. */
export const checkForUpdate = singleFlight(({ force = true }: { force?: boolean } = {}) =>
  findUpdate(force),
)

export function isUpdateNewer(
  installedCode: number,
  feedCode: number,
  ignoredText: string | null,
): boolean {
  return feedCode > installedCode && ignoredText !== String(feedCode)
}

/** Never offers this build again. */
export async function ignoreUpdateVersion(versionCode: number): Promise<void> {
  await writeSetting(SETTINGS.ignoredUpdate, String(versionCode))
  setUpdateInfo(null)
}

export function setPromptedVersionCode(versionCode: number): Promise<void> {
  return writeSetting(SETTINGS.promptedUpdate, versionCode)
}

/** The build that the update sheet was last shown for. */
export function getPromptedVersionCode(): Promise<number | null> {
  return readSetting(SETTINGS.promptedUpdate)
}

/** Whether a user of the beta edition has yet to be greeted. */
export async function isBetaWelcomeDue(): Promise<boolean> {
  if ((await getBuildChannel()) !== 'beta') return false
  return (await readSetting(SETTINGS.betaWelcomeShown)) !== '1'
}

export function markBetaWelcomeShown(): Promise<void> {
  return writeSetting(SETTINGS.betaWelcomeShown, '1')
}

async function findUpdate(force: boolean): Promise<UpdateInfo | null> {
  const feed = await fetchUpdateFeed({ force })
  const installed = (await getInstalledBuildCode()) ?? 0
  const ignored = await readSetting(SETTINGS.ignoredUpdate)
  const update = feed && isUpdateNewer(installed, feed.versionCode, ignored) ? feed : null
  setUpdateInfo(update)
  return update
}
