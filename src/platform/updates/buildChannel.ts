import { nativeBridge } from '../nativeBridge'

/** Which edition of the phone app is installed; each has its own update feed. */
export type BuildChannel = 'prod' | 'beta' | 'dev'

/** "prod" in a browser, too. */
export async function getBuildChannel(): Promise<BuildChannel> {
  if (!nativeBridge.isNative()) return 'prod'
  const id = await nativeBridge.app.getInfo().then(
    (info) => info.id,
    () => '',
  )
  return channelOfAppId(id)
}

export function channelOfAppId(id: string): BuildChannel {
  if (isBetaAppId(id)) return 'beta'
  return isDevAppId(id) ? 'dev' : 'prod'
}

function isBetaAppId(id: string): boolean {
  return id.endsWith('.beta')
}

function isDevAppId(id: string): boolean {
  return id.endsWith('.dev')
}

/** Whether the settings show their rows for developers. */
export function showDevTools(channel: BuildChannel, forced = false): boolean {
  return forced || channel === 'dev'
}
