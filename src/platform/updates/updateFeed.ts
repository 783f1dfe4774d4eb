import { singleFlight, withTimeout as withFallback } from '../../utils/async'
import { SERVER_ORIGIN } from '../../utils/network/serverOrigin'
import { serverRequest } from '../../utils/network/serverRequest'
import { nativeBridge } from '../nativeBridge'
import { type BuildChannel, getBuildChannel } from './buildChannel'

/** The newest package of a channel, as its feed describes it. */
export interface UpdateInfo {
  versionCode: number
  versionName: string
  /** The oldest build that may still run; 0 or absent for any. */
  minSupportedVersionCode?: number
  channel?: string
  releaseNotes?: string
  apkUrl: string
  sha256: string
  /** In bytes. */
  size?: number
  forceUpdateReason?: string
}

const UPDATE_FEED_PATHS: Record<BuildChannel, string | null> = {
  prod: '/version.json',
  beta: '/beta-version.json',
  dev: null,
}

const GATE_MS = 3000

let cachedFeed: UpdateInfo | null = null
const fetchFeed = singleFlight(requestFeed)

/** The channel's feed, or null where there is none; it is fetched once a run unless forced. */
export async function fetchUpdateFeed({
  force = false,
}: {
  force?: boolean
} = {}): Promise<UpdateInfo | null> {
  return (!force && cachedFeed) || fetchFeed()
}

/** The feed when the installed build is too old to run, else null; never fails or takes longer. */
export function checkForcedUpdate({ timeoutMs = GATE_MS } = {}): Promise<UpdateInfo | null> {
  return withTimeout(findForcedUpdate(), timeoutMs)
}

export function isForcedUpdate(
  installedCode: number | null,
  minSupported: number | undefined,
  latest: number | undefined,
): boolean {
  if (installedCode === null || !Number.isFinite(minSupported) || !Number.isFinite(latest)) {
    return false
  }
  // A minimum that no published package reaches would lock everybody out.
  return minSupported! > 0 && minSupported! <= latest! && installedCode < minSupported!
}

/** The build number of the phone app, null when it cannot be told. */
export async function getInstalledBuildCode(): Promise<number | null> {
  try {
    const code = Number.parseInt((await nativeBridge.app.getInfo()).build, 10)
    return Number.isNaN(code) ? null : code
  } catch {
    return null
  }
}

/** A result that fails or comes too late counts as null. */
export function withTimeout<Value>(
  pending: Promise<Value>,
  timeoutMs: number,
): Promise<Value | null> {
  return withFallback(
    pending.catch(() => null),
    timeoutMs,
    () => null,
  )
}

async function findForcedUpdate(): Promise<UpdateInfo | null> {
  const feed = await fetchUpdateFeed()
  if (!feed) return null
  const { minSupportedVersionCode, versionCode } = feed
  const installed = await getInstalledBuildCode()
  return isForcedUpdate(installed, minSupportedVersionCode, versionCode) ? feed : null
}

async function requestFeed(): Promise<UpdateInfo | null> {
  if (!nativeBridge.isNative()) return null
  const channel = await getBuildChannel()
  const path = UPDATE_FEED_PATHS[channel]
  if (!path) return null
  const url = `${SERVER_ORIGIN}${path}?t=${Date.now()}`
  const feed = await serverRequest<UpdateInfo | null>(url, { cache: 'no-store' })
  if (!feed || (feed.channel && feed.channel !== channel)) return null
  cachedFeed = feed
  return feed
}
