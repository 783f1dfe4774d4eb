import { getSetting, setSetting } from '../../db/settings'
import { singleFlight } from '../../utils/async'
import { getBuildChannel } from './buildChannel'
import { fetchUpdateFeed, getInstalledBuildCode, type UpdateInfo } from './updateFeed'
import { setUpdateInfo } from './updateInfo'

const IGNORED_KEY = 'ignored_version_code'
const PROMPTED_KEY = 'update_prompted_version_code'
const BETA_WELCOME_SHOWN_KEY = 'beta_welcome_shown'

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
  await setSetting(IGNORED_KEY, String(versionCode))
  setUpdateInfo(null)
}

export function setPromptedVersionCode(versionCode: number): Promise<void> {
  return setSetting(PROMPTED_KEY, String(versionCode))
}

/** The build that the update sheet was last shown for. */
export async function getPromptedVersionCode(): Promise<number | null> {
  const code = Number.parseInt((await getSetting(PROMPTED_KEY)) ?? '', 10)
  return Number.isNaN(code) ? null : code
}

/** Whether a user of the beta edition has yet to be greeted. */
export async function isBetaWelcomeDue(): Promise<boolean> {
  if ((await getBuildChannel()) !== 'beta') return false
  return (await getSetting(BETA_WELCOME_SHOWN_KEY)) !== '1'
}

export function markBetaWelcomeShown(): Promise<void> {
  return setSetting(BETA_WELCOME_SHOWN_KEY, '1')
}

async function findUpdate(force: boolean): Promise<UpdateInfo | null> {
  const feed = await fetchUpdateFeed({ force })
  const installed = (await getInstalledBuildCode()) ?? 0
  const ignored = await getSetting(IGNORED_KEY)
  const update = feed && isUpdateNewer(installed, feed.versionCode, ignored) ? feed : null
  setUpdateInfo(update)
  return update
}
