/*
 * Runs the forced update screen with its real installer hook over a fake update bridge, pressing
 * the buttons and checking the texts shown and the calls made. Each test sets up its phone through
 * openScreen, whose queues of answers and refusals are used up call by call. The cases cover a
 * plain download, a small screen, a missing permission and the error messages.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { type DownloadProgress, nativeBridge } from '../../../platform/nativeBridge'
import type { UpdateInfo } from '../../../platform/updates/updateFeed'
import { ForceUpdateScreen } from '../ForceUpdateScreen'

/**
 * A complete set of data from which cases below change single fields; 'a1' repeated 32 times gives
 * 64 hex digits, the length of a SHA-256 digest.
 */
const info: UpdateInfo = {
  versionCode: 100,
  versionName: '2.5.0',
  apkUrl: 'https://example.com/vantrel.apk',
  sha256: 'a1'.repeat(32),
}
/**
 * The percentage serves as bytes out of 100, so 41 means 41 of 100 bytes. With 0 the total is 0 as
 * well.
 */
const progress = (status: DownloadProgress['status'], percent = 0, reason?: string) => ({
  status,
  bytesDownloaded: percent,
  totalBytes: percent && 100,
  reason,
})

let root: Root
// Ends the screen's effects before the next test puts another fake on the bridge.
afterEach(() => root.unmount())

/** Draws the screen over a phone that gives these answers, one after the other; until then it is at 41%. */
function openScreen({
  reused = false,
  answers = [],
  refusals = [],
  change,
}: {
  reused?: boolean
  answers?: DownloadProgress[]
  refusals?: string[]
  change?: Partial<UpdateInfo>
}) {
  const appUpdate = {
    download: vi.fn(async () => ({ reused })),
    queryProgress: vi.fn(async () => answers.shift() ?? progress('downloading', 41)),
    canInstall: vi.fn(async () => ({ value: true })),
    openInstallSettings: vi.fn(async () => {}),
    install: vi.fn(async () => {
      // Each install call uses up one refusal; when none is left, installing succeeds.
      const refusal = refusals.shift()
      if (refusal) throw new Error(refusal)
    }),
  }
  nativeBridge.appUpdate = appUpdate
  const host = document.body.appendChild(document.createElement('div'))
  root = createRoot(host)
  root.render(<ForceUpdateScreen info={{ ...info, ...change }} />)
  return appUpdate
}

const shown = (text: string) => expect.element(page.getByText(text, { exact: true })).toBeVisible()
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

test('a package is downloaded, then installed once', async () => {
  // Handed over empty and filled later: the fake reads this same array, so the download stays at
  // 41% until the test has seen it.
  const answers: DownloadProgress[] = []
  const { download, install } = openScreen({ answers })
  await press('立即更新')
  await shown('41%')
  // A single idle answer must not end the download, whereas two in a row count as an interruption
  // in the table below.
  answers.push(progress('idle'), progress('successful', 100))
  await expect.poll(() => install).toHaveBeenCalled()
  await shown('版本过旧，需要更新')
  expect(download).toHaveBeenCalledExactlyOnceWith({ url: info.apkUrl, sha256: info.sha256 })
  expect(install).toHaveBeenCalledExactlyOnceWith({ sha256: info.sha256 })
})

test('a phone held sideways still reaches the last button', async () => {
  // The reason of 360 characters makes the card taller than 320 pixels, so the button has to be
  // reached by scrolling.
  await page.viewport(700, 320)
  const exitApp = vi.fn(async () => {})
  nativeBridge.app = { ...nativeBridge.app, getInfo: nativeBridge.app.getInfo, exitApp }
  openScreen({ change: { forceUpdateReason: '为了同步数据，需要更新。'.repeat(30) } })
  await press('退出应用')
  expect(exitApp).toHaveBeenCalledOnce()
  // The tests of this file share the page, so the upright size is set for those that follow.
  await page.viewport(390, 844)
})

test('a package that is there already waits for the permission to install', async () => {
  const phone = openScreen({ reused: true, refusals: ['Error: NEED_INSTALL_PERMISSION'] })
  await press('立即更新')
  await shown('需要安装权限')
  // Holds for one call; the next press gets the default answer, which grants the permission.
  phone.canInstall.mockResolvedValueOnce({ value: false })
  await press('我已开启，继续安装')
  await shown('尚未检测到授权，请先在系统设置中开启后重试')
  await press('我已开启，继续安装')
  await shown('版本过旧，需要更新')
  // The first install was refused and the last went through; the press in between stopped at the
  // permission check. A package already there needs no progress query.
  expect([phone.install.mock.calls.length, phone.queryProgress.mock.calls.length]).toEqual([2, 0])
})

test.each([
  { answers: [progress('idle'), progress('idle')], says: '下载中断，请重试' },
  { answers: [progress('failed')], says: '下载失败，请检查网络后重试' },
  {
    answers: [progress('failed', 0, 'CHECKSUM')],
    says: '安装包校验未通过（已自动重试），请重试或改用浏览器下载',
  },
  { reused: true, refusals: ['FILE_NOT_FOUND'], says: '安装包不存在，请重新下载' },
  { change: { apkUrl: 'http://example.com/a.apk' }, says: '更新信息不完整，请改用浏览器下载' },
  { change: { sha256: '' }, says: '更新信息不完整，请改用浏览器下载' },
])('$says', async ({ says, ...phone }) => {
  const { download } = openScreen(phone)
  await press('立即更新')
  await shown(says)
  // Incomplete update data must be caught before a download starts. The checksum message speaks of
  // an automatic retry, yet the screen itself still asks for the download once.
  expect(download).toHaveBeenCalledTimes('change' in phone ? 0 : 1)
})
