/*
 * Takes an update from the prompt through download and installation, and gives the screen its
 * phase along with the actions that move it on. A download is started natively and then followed
 * by polling until it succeeds, fails or goes idle; success leads straight to the installer. If
 * the installer lacks permission, the phase changes to "permission", from where the user can retry
 * without downloading again. Each download has a number, and polling stops once that number is no
 * longer the current one.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { sleep } from '../../utils/async'
import { SITE_ORIGIN } from '../../utils/network/serverOrigin'
import { type DownloadProgress, nativeBridge } from '../nativeBridge'
import { useInstalledLabel } from './packageFacts'
import type { UpdateInfo } from './updateFeed'

interface InstallerState {
  phase: 'prompt' | 'downloading' | 'permission' | 'error'
  progress: DownloadProgress | null
  /** Why the phase is "error". */
  errMsg: string
  /** Said when the user comes back without having given the permission. */
  permHint: string
}

const START: InstallerState = { phase: 'prompt', progress: null, errMsg: '', permHint: '' }
const POLL_MS = 500
/**
 * So many idle answers in a row mean that the download is gone.
 */
const IDLE_ANSWERS = 2

/** Downloads a package, has it checked and hands it to the system's installer. */
export function useUpdateInstaller({ apkUrl, sha256 }: UpdateInfo, onInstalled?: () => void) {
  const [state, setState] = useState(START)
  const installed = useEffectEvent(() => {
    if (onInstalled) onInstalled()
    else setState(START)
  })
  // Numbers the downloads, so that what an earlier one still reports is dropped.
  const download = useRef(0)
  // Raising the number on unmount ends the polling and keeps a finished download from opening the
  // installer after the screen has gone.
  useEffect(
    () => () => {
      download.current += 1
    },
    [],
  )

  const fail = (errMsg: string) => setState({ ...START, phase: 'error', errMsg })

  const install = async () => {
    try {
      await nativeBridge.appUpdate.install({ sha256 })
    } catch (error) {
      const message = messageOf(error)
      // The native code is searched for within the message. Missing permission gets its own phase,
      // since the user can put it right and go on.
      if (message.includes('NEED_INSTALL_PERMISSION')) setState({ ...START, phase: 'permission' })
      else fail(INSTALL_FAILURES.find(([code]) => message.includes(code))?.[1] ?? message)
      return
    }
    installed()
  }

  const followDownload = async (isCurrent: () => boolean) => {
    // A failed query leaves the count as it is, while any status but "idle" sets it back to 0:
    // idle, running, idle, idle ends at the fourth answer.
    let idleAnswers = 0
    while (idleAnswers < IDLE_ANSWERS) {
      await sleep(POLL_MS)
      if (!isCurrent()) return
      const progress = await nativeBridge.appUpdate.queryProgress().catch(() => null)
      // Asked again because a new download may have begun, or the screen closed, during the query.
      if (!isCurrent()) return
      if (!progress) continue
      setState((current) => ({ ...current, progress }))
      if (progress.status === 'successful') return install()
      if (progress.status === 'failed') {
        return fail(
          progress.reason === 'CHECKSUM'
            ? '安装包校验未通过（已自动重试），请重试或改用浏览器下载'
            : '下载失败，请检查网络后重试',
        )
      }
      idleAnswers = progress.status === 'idle' ? idleAnswers + 1 : 0
    }
    fail('下载中断，请重试')
  }

  return {
    ...state,
    currentLabel: useInstalledLabel(),

    async beginDownload() {
      // Taking the next number makes any earlier download's isCurrent false.
      const id = ++download.current
      const isCurrent = () => download.current === id
      setState({ ...START, phase: 'downloading' })
      try {
        const { reused } = await startUpdateDownload(apkUrl, sha256)
        // A reused package is already there, so there is no progress to follow.
        if (isCurrent()) await (reused ? install() : followDownload(isCurrent))
      } catch (error) {
        if (isCurrent()) fail(messageOf(error))
      }
    },

    async retryFromPermission() {
      // A failed query counts as not permitted, which shows the hint instead of trying to install.
      const { value } = await nativeBridge.appUpdate.canInstall().catch(() => ({ value: false }))
      setState((current) => ({
        ...current,
        permHint: value ? '' : '尚未检测到授权，请先在系统设置中开启后重试',
      }))
      if (value) await install()
    },

    goInstallSettings() {
      nativeBridge.appUpdate.openInstallSettings().catch(() => {})
    },

    openBrowserDownload() {
      openDownloadPage().catch(() => {})
    },
  }
}

const INSTALL_FAILURES = [
  ['SHA256_MISMATCH', '安装包校验未通过（下载可能不完整），请重新下载'],
  ['FILE_NOT_FOUND', '安装包不存在，请重新下载'],
] as const

/** Without an HTTPS URL and a digest to check against, the package could be anybody's. */
async function startUpdateDownload(url: string, sha256: string): Promise<{ reused?: boolean }> {
  // A SHA-256 digest is 64 hex digits; anything else is refused before the native side is called,
  // and beginDownload shows the message as an error.
  if (!/^https:\/\//i.test(url) || !/^[0-9a-f]{64}$/i.test(sha256)) {
    throw new Error('更新信息不完整，请改用浏览器下载')
  }
  return nativeBridge.appUpdate.download({ url, sha256 })
}

/** The maker's site, where packages can be had by hand. */
export function openDownloadPage(): Promise<void> {
  return nativeBridge.browser.open({ url: `${SITE_ORIGIN}/` })
}

function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error ?? '')
}
