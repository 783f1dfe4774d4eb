/*
 * Finds out which version is running, with its channel, and words it for the about page; outside
 * the native app it reports the web version on the prod channel.
 */
import { nativeBridge } from '../../platform/nativeBridge'
import { type BuildChannel, channelOfAppId } from '../../platform/updates/buildChannel'

interface RunningVersion {
  /** Empty when the phone would not tell. */
  label: string
  channel: BuildChannel
}

const CHANNEL_SUFFIXES: Record<BuildChannel, string> = {
  prod: '',
  beta: ' · 测试版',
  dev: ' · 调试版',
}

export async function loadRunningVersion(): Promise<RunningVersion> {
  if (!nativeBridge.isNative()) return { label: '网页版', channel: 'prod' }
  try {
    const { id, version, build } = await nativeBridge.app.getInfo()
    return { label: `v${version} (build ${build})`, channel: channelOfAppId(id) }
  } catch {
    // A failed query still resolves, so the page leaves its skeleton and treats the build as prod.
    return { label: '', channel: 'prod' }
  }
}

export function formatVersionLine(version: RunningVersion | undefined): string {
  // On the beta channel, "v1.2.0 (build 34)" becomes "v1.2.0 (build 34) · 测试版"; prod adds nothing.
  return version?.label ? version.label + CHANNEL_SUFFIXES[version.channel] : '加载中…'
}
