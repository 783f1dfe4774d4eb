/*
 * Starts the app as on a phone, with prepared answers from the device and a prepared update feed,
 * and checks what the user meets first. That may be an update offer, a block on an old build, a
 * beta greeting, the guide for moving old data or the page for a backup. The answers and the feed
 * must be in place before the page loads, which startPhone sees to. Reloads then show what the app
 * remembers of an earlier start.
 */
import { expect, type Page, test } from '@playwright/test'
import { DAY_MS } from '../../src/utils/time/days'
import { becomePhone, pressBack } from '../fixtures/phone'
import { readSetting } from '../fixtures/storedRecords'
import { heading } from './steps/locators'
import { done } from './steps/study'

/**
 * Version code 100 is above the installed build 90, so this feed offers an update unless a test
 * overrides it. The hash is 64 characters long, as a SHA-256 in hexadecimal is.
 */
const FEED = {
  versionCode: 100,
  versionName: '2.5.0',
  channel: 'prod',
  releaseNotes: '书架支持按最近阅读排序',
  apkUrl: 'https://example.com/vantrel.apk',
  sha256: 'a1'.repeat(32),
}

const sheet = (page: Page) => page.getByRole('dialog', { name: '发现新版本 v2.5.0' })

/** Opens the app on a phone with build 90 and this update feed. */
async function startPhone(
  page: Page,
  { id = 'app', feed = {}, answers = {} }: { id?: string; feed?: object; answers?: object } = {},
): Promise<void> {
  // The caller's answers are spread last, so they can replace even App.getInfo.
  await becomePhone(page, { 'App.getInfo': { id, version: '2.4.0', build: '90' }, ...answers })
  const path = id.endsWith('.beta') ? '/beta-version.json' : '/version.json'
  // The test server is told the feed under the path that fits the app id, and before the
  // navigation, since the app may ask for it as soon as it starts.
  await page.request.post('/__test/answers', { data: { [path]: { ...FEED, ...feed } } })
  await page.goto('/')
}

test('a newer build is offered once, outside of studying', async ({ page }) => {
  await startPhone(page)
  await expect(heading(page, 'Vantrel')).toBeVisible()
  await page.evaluate(() => {
    location.hash = '#/study'
  })
  await expect(done(page)).toBeVisible()
  // A check for something hidden passes at once, so an offer that comes with a delay is first
  // given time to appear.
  await page.waitForTimeout(4500)
  await expect(sheet(page)).toBeHidden()
  await pressBack(page)
  await expect(sheet(page)).toBeVisible()
  await expect(page.getByText('当前 v2.4.0')).toBeVisible()
  await page.getByRole('button', { name: '去下载' }).click()
  await expect(heading(page, '关于')).toBeVisible()
  await pressBack(page)
  await expect(heading(page, 'Vantrel')).toBeVisible()
  // The version code of the feed is stored as a string. With 100 remembered, the reload below
  // brings no second offer of the same version.
  await expect.poll(() => readSetting(page, 'update_prompted_version_code')).toBe('100')

  await page.reload()
  await expect(heading(page, 'Vantrel')).toBeVisible()
  await page.waitForTimeout(4500)
  await expect(sheet(page)).toBeHidden()
})

test('a build that is too old shows nothing but the way to a newer one', async ({ page }) => {
  // The gate lets the app in when the feed takes more than three seconds.
  await page.clock.pauseAt(Date.now() + DAY_MS)
  // Build 90 is below the required 95, so the app is blocked and not merely offered an update.
  await startPhone(page, { feed: { minSupportedVersionCode: 95 } })
  await expect(page.getByRole('alertdialog', { name: '版本过旧，需要更新' })).toBeVisible()
  // The pages must not be there at all, not just lie covered by the dialog.
  expect(await page.locator('[data-tab-page]').count()).toBe(0)
  await page.getByRole('button', { name: '退出应用' }).click()
  await expect.poll(() => page.evaluate(() => window.phone.calls)).toContain('App.exitApp')
})

test('a beta build greets its user before it offers anything', async ({ page }) => {
  await startPhone(page, { id: 'app.beta', feed: { channel: 'beta' } })
  const welcome = page.getByRole('dialog', { name: '欢迎使用 Vantrel 测试版' })
  await expect(welcome).toBeVisible()
  // The update has time to push in here, but must wait until the greeting has been answered.
  await page.waitForTimeout(3500)
  await expect(sheet(page)).toBeHidden()
  await page.getByRole('button', { name: '我知道了' }).click()
  await expect(welcome).toBeHidden()
  await expect.poll(() => readSetting(page, 'beta_welcome_shown')).toBe('1')

  await page.reload()
  // The sheet is awaited first: once it is there the start has come far enough for the missing
  // greeting to mean something.
  await expect(sheet(page)).toBeVisible()
  await expect(welcome).toBeHidden()
})

test('the former edition leads to the guide until the user skips it', async ({ page }) => {
  const answers = { 'LegacyMigration.isLegacyInstalled': { installed: true } }
  // The feed names the installed build, 90, so no update offer gets in the way of the guide.
  await startPhone(page, { feed: { versionCode: 90 }, answers })
  await page.getByRole('button', { name: '我已导出，去恢复' }).click()
  await expect(heading(page, '数据与备份')).toBeVisible()

  // This changes just the hash and leaves the page running. The reload after it makes a new start.
  await page.goto('/#/')
  await page.reload()
  await expect(heading(page, '迁移旧数据')).toBeVisible()
  // Going back from the guide counts as skipping it, and the next start no longer shows it.
  await pressBack(page)
  await expect(heading(page, 'Vantrel')).toBeVisible()
  await page.reload()
  await expect(heading(page, 'Vantrel')).toBeVisible()
  await page.waitForTimeout(500)
  await expect(heading(page, '迁移旧数据')).toBeHidden()
})

test('a backup that the app is opened with leads to its page, not to the guide', async ({
  page,
}) => {
  // The file is put on the window before the app's own scripts run. Nothing is restored from it
  // here, so two letters do for its content.
  await page.addInitScript(() => {
    window.__nuvik_file_intent = { base64Data: btoa('PK'), fileName: 'all.nuvik' }
  })
  // So the file is there before the first page is.
  await page.route('**/version.json*', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1000))
    await route.continue()
  })
  const answers = { 'LegacyMigration.isLegacyInstalled': { installed: true } }
  await startPhone(page, { feed: { versionCode: 90 }, answers })
  await expect(heading(page, '数据与备份')).toBeVisible()
  // The former edition is installed as well, so the guide gets half a second in which it could
  // wrongly take over the page.
  await page.waitForTimeout(500)
  await expect(heading(page, '数据与备份')).toBeVisible()
})
