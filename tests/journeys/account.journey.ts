/*
 * Drives the account pages in a real browser against the test server: registering, resetting a
 * password, signing in by phone, binding and unbinding, deleting, and recovering from a failed
 * account request. Addresses and numbers are drawn at random, so that a run does not meet the
 * accounts of an earlier one. Codes are not received but read from a test endpoint of the server.
 * Within a test each step builds on the sign-in state that the previous one left.
 */
import { expect, type Page, test } from '@playwright/test'
import { TEST_ACCOUNTS } from '../../server/testAccounts'
import { button } from './steps/locators'

const field = (page: Page, name: string) => page.getByLabel(name, { exact: true })
const row = (page: Page, title: string) => page.locator('.routed-screen .row', { hasText: title })
/**
 * Padded because a small number would be too short: 4217 becomes 00004217, so `139` and these
 * digits make eleven in every case.
 */
const uniqueDigits = () => String(Math.floor(Math.random() * 1e8)).padStart(8, '0')

/**
 * The recipient must be typed into the form before this is called; the argument only names the
 * code to look up.
 */
async function enterSentCode(page: Page, recipient: string) {
  await button(page, '获取验证码').click()
  // The countdown is awaited before the code is fetched, since right after the click there may be
  // no code yet.
  await expect(page.getByRole('button', { name: /^\d+s 后重发$/ })).toBeDisabled()
  const { code } = await (await page.request.get(`/__test/codes/${recipient}`)).json()
  await field(page, '验证码').fill(code)
}

test('an account is registered, gets a new password and is deleted', async ({ page }) => {
  const email = `new${uniqueDigits()}@example.com`
  await page.goto('/#/settings/account?mode=register&expand=1')
  // Typed in capitals and between blanks, while the code is looked up under the lower-case
  // address: the two meet only if the input is normalised.
  await field(page, '邮箱').fill(` ${email.toUpperCase()} `)
  await enterSentCode(page, email)
  await field(page, '密码').fill('first-secret')
  // Differs from the password in the case of its last letter alone, so the comparison has to
  // respect case.
  await field(page, '确认密码').fill('first-secreT')
  // It is the missing consent that disables the button here; the differing passwords are told only
  // on submitting, after the consent is given.
  await expect(button(page, '注册并登录')).toBeDisabled()
  await button(page, '同意用户协议与隐私政策').click()
  await button(page, '注册并登录').click()
  await expect(page.getByRole('alert')).toHaveText('两次输入的密码不一致')
  await field(page, '确认密码').fill('first-secret')
  await field(page, '确认密码').press('Enter')
  await expect(page.getByText('注册成功，已登录')).toBeVisible()

  await button(page, '退出登录').click()
  await expect(page.getByText('已退出登录')).toBeVisible()
  await button(page, '登录').click()
  await page.getByRole('link', { name: '忘记密码？' }).click()
  await expect(page.getByRole('heading', { name: '找回密码' })).toBeVisible()
  await field(page, '邮箱').fill(email)
  await enterSentCode(page, email)
  await field(page, '新密码').fill('second-secret')
  await field(page, '确认新密码').fill('second-secret')
  await button(page, '重置密码').click()

  await button(page, '登录').click()
  await field(page, '邮箱').fill(email)
  // The password from before the reset has to be refused, or the reset would have added one
  // instead of replacing it.
  await field(page, '密码').fill('first-secret')
  await field(page, '密码').press('Enter')
  await expect(page.getByRole('alert')).toHaveText('邮箱或密码错误')
  await field(page, '密码').fill('second-secret')
  await field(page, '密码').press('Enter')

  await button(page, '注销账号').click()
  await page.getByPlaceholder('输入当前密码确认').fill('second-secret')
  // Enter must not get round the confirmation: the password is right, but the box is not ticked
  // yet.
  await page.keyboard.press('Enter')
  await expect(button(page, '确认注销')).toBeDisabled()
  await button(page, '我已了解注销后数据不可恢复').click()
  await button(page, '确认注销').click()
  await expect(page.getByText('账号已注销')).toBeVisible()
  await expect(button(page, '去注册 ›')).toBeVisible()
})

test('a phone account takes a nickname and trades its number for an address', async ({ page }) => {
  const phone = `139${uniqueDigits()}`
  const email = `bound${uniqueDigits()}@example.com`
  await page.goto('/#/settings/account?expand=1')
  await page.getByRole('tab', { name: '手机号' }).click()
  await field(page, '手机号').fill(phone)
  await enterSentCode(page, phone)
  await button(page, '同意用户协议与隐私政策').click()
  await button(page, '登录 / 注册').click()
  await button(page, '账号与安全').click()
  // For 13900004217 the row shows 139****4217.
  await expect(row(page, '手机号')).toContainText(`139****${phone.slice(-4)}`)

  await button(page, '昵称').click()
  await field(page, '昵称').fill(' 林一舟 ')
  // Five characters are typed and three are counted, so the blanks at both ends do not use up the
  // limit.
  await expect(page.getByText('3 / 20')).toBeVisible()
  await field(page, '昵称').press('Enter')
  await expect(page.getByRole('heading', { name: '林一舟' })).toBeVisible()

  // Run twice: it is refused while the phone is the only way to sign in, and succeeds once an
  // address is bound.
  const unbindPhone = async () => {
    await row(page, '手机号').getByRole('button').click()
    await button(page, '确认解绑').click()
  }
  await unbindPhone()
  await expect(page.getByRole('alert')).toHaveText('至少保留一种登录方式')
  await button(page, '取消').click()

  await button(page, '绑定').click()
  await field(page, '邮箱').fill(email)
  await enterSentCode(page, email)
  await field(page, '密码').fill('bound-secret')
  await field(page, '确认密码').fill('bound-secret')
  await button(page, '确认绑定').click()
  await expect(row(page, '邮箱')).toContainText(email)
  await unbindPhone()
  await expect(row(page, '手机号')).toContainText('未绑定')
})

test('after a start without network the ways to sign in are asked for again', async ({ page }) => {
  const { email, password } = TEST_ACCOUNTS[0]!
  await page.goto('/#/settings/account?mode=login&expand=1')
  await field(page, '邮箱').fill(email)
  await field(page, '密码').fill(password)
  await field(page, '密码').press('Enter')
  // Signed in from here on; blocking the account request any earlier could disturb the login
  // itself.
  await button(page, '账号与安全').waitFor()

  // The reload then starts with the stored login but without an answer about the account.
  await page.route('**/v1/auth/me', (route) => route.abort())
  await page.reload()
  await button(page, '注销账号').click()
  await expect(page.getByText('账号信息没有读到，请检查网络后重试')).toBeVisible()
  await button(page, '账号与安全').click()
  await expect(page.getByText('登录方式没有读到')).toBeVisible()
  // The block has to go before the retry, which would fail again otherwise. No reload follows, so
  // the page must recover by asking anew.
  await page.unroute('**/v1/auth/me')
  await button(page, '重试').click()
  await expect(row(page, '邮箱')).toContainText(email)
  await button(page, '返回').click()
  // The page for deleting, which could only report the failure before, now asks for the password.
  await button(page, '注销账号').click()
  await expect(page.getByPlaceholder('输入当前密码确认')).toBeVisible()
})
