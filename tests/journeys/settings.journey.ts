/*
 * Drives the settings through a browser and, in two tests, through a simulated phone whose native
 * answers are given to becomePhone. The tests cover the daily cap, the app's update, a setting
 * that can't be read, and the look under forced colours. Network answers and a database method are
 * replaced midway, after the page has first worked with the real ones.
 */
import { expect, test } from '@playwright/test'
import { becomePhone, pressBack } from '../fixtures/phone'
import { button } from './steps/locators'

test('the daily cap is typed, wheeled and remembered, and the hub tells of it', async ({
  page,
}) => {
  await becomePhone(page)
  await page.goto('/#/settings')
  await button(page, /^学习 每日上限 30 张/).click()
  const cap = page.getByRole('textbox', { name: '每日新卡上限' })
  await cap.fill('')
  await cap.press('Enter')
  await expect(page.getByText('请输入 1–999 张')).toBeVisible()
  // The empty entry is refused and the field goes back to the last valid cap.
  await expect(cap).toHaveValue('30')

  await button(page, '滑动选择每日上限').click()
  // The wheel's rows are 36 px high, so 15 rows on from 30 is 45.
  await page.getByRole('listbox').evaluate((wheel) => wheel.scrollBy(0, 15 * 36))
  await pressBack(page)
  await expect(page.getByText('已保存：每天 45 张')).toBeVisible()
  await page.getByRole('switch', { name: '开启自动计算' }).click()
  await expect(cap).toBeDisabled()
  await button(page, '返回').click()
  await button(page, /^学习 每日上限 自动/).click()
  await page.getByRole('switch', { name: '关闭自动计算' }).click()
  // The automatic mode hides the typed cap but doesn't overwrite it: 45 is back once the mode is
  // off.
  await expect(cap).toHaveValue('45')

  await page.getByRole('switch', { name: '关闭逾期分摊' }).click()
  await cap.fill('12')
  // No Enter is pressed here, so leaving the page has to save the 12 by itself.
  await pressBack(page)
  await expect(button(page, '学习 每日上限 12 张 · 逾期分摊 关')).toBeVisible()
})

test('a newer build is found, waits for the permission and can be ignored', async ({ page }) => {
  // The installed build is 1. The install call is refused for want of permission, and canInstall
  // goes on answering false, so the claim below to have granted it is met with a warning.
  await becomePhone(page, {
    'App.getInfo': { id: 'app.vantrel', version: '0.1.0', build: '1' },
    'AppUpdate.download': { reused: true },
    'AppUpdate.install': { rejects: 'NEED_INSTALL_PERMISSION' },
    'AppUpdate.canInstall': { value: false },
  })
  await page.clock.install()
  await page.goto('/#/settings/about')
  await button(page, '检查').waitFor()
  // The app's own check comes first: a later press could join it and get its old answer.
  await page.clock.fastForward(2000)
  await button(page, '检查').click()
  await expect(page.getByText('已是最新版本')).toBeVisible()

  // versionCode 2 is above the installed build 1, which makes this an update.
  const feed = {
    versionCode: 2,
    versionName: '0.2.0',
    apkUrl: 'https://example.com/a.apk',
    sha256: 'a'.repeat(64),
  }
  await page.route('**/version.json*', (route) => route.fulfill({ json: feed }))
  await button(page, '检查').click()
  await button(page, '稍后').click()
  await button(page, '下载并安装').click()
  await button(page, '我已开启，继续安装').click()
  await expect(page.getByRole('alert')).toContainText('尚未检测到授权')

  await button(page, '更新日志').click()
  await expect(page.getByRole('heading', { name: /v0\.1\.0 最新 当前/ })).toBeVisible()
  // The changelog was loaded once above. With its request cut off, the second visit has to show
  // that earlier content along with a notice.
  await page.route('**/changelog.json*', (route) => route.abort())
  await button(page, '返回').click()
  await button(page, '忽略此版本').click()
  await expect(button(page, '下载并安装')).toBeHidden()
  await button(page, '更新日志').click()
  await expect(page.getByText('网络不可用 · 显示上次同步的内容')).toBeVisible()
  await expect(page.getByRole('heading', { name: /v0\.1\.0/ })).toBeVisible()
})

test('a page whose settings cannot be read says so', async ({ page }) => {
  await page.goto('/#/settings')
  await button(page, /^学习 每日上限/).waitFor()
  // The hub has been drawn by now, so the failure strikes only when the study page reads this one
  // key. Other reads reach the real method with their own store as "this".
  await page.evaluate(() => {
    const { get } = IDBObjectStore.prototype
    IDBObjectStore.prototype.get = function (key) {
      if (key === 'study_tail_filler_enabled') throw new DOMException('Unreadable', 'UnknownError')
      return get.call(this, key)
    }
  })
  await button(page, /^学习 每日上限/).click()
  await expect(page.getByRole('alert')).toContainText('加载失败')
})

test("with the system's own colours a switch shows its state and a field its focus", async ({
  page,
}) => {
  // Reduced motion asks for a page without transitions, which could make two screenshots differ by
  // themselves.
  await page.emulateMedia({ forcedColors: 'active', reducedMotion: 'reduce' })
  await page.goto('/#/settings/study')
  const toggle = page.getByRole('switch').first()
  const off = await toggle.screenshot()
  await toggle.click()
  expect(await toggle.screenshot()).not.toEqual(off)
  await toggle.click()
  const field = page.getByRole('textbox')
  const resting = await field.screenshot()
  await field.focus()
  expect(await field.screenshot()).not.toEqual(resting)
})
