/*
 * Checks what surrounds the single screens: the back button, browser history, focus, tabs, late or
 * failing page code, the stored session and the theme at start. Several tests hold back or abort
 * the requests for a screen's script, so that the state in between lasts long enough to be seen.
 * Others write to localStorage before the app starts and judge what it makes of that. The order of
 * preparing and opening the page is therefore part of each such test.
 */
import { expect, test } from '@playwright/test'
import { TEST_ACCOUNTS } from '../../server/testAccounts'
import { becomePhone, pressBack } from '../fixtures/phone'
import { importBook } from './steps/bookshelf'
import { button, heading } from './steps/locators'
import { bookIsShown } from './steps/reading'
import { closeApp } from './steps/start'

test('the back button leads out of nested pages and leaves the app on a second press', async ({
  page,
}) => {
  await becomePhone(page)
  // The nested page is opened directly, with no parent page visited before it. Back still has to
  // lead up through the study page to the hub.
  await page.goto('/#/settings/new-card-order')
  await expect(heading(page, '新卡顺序')).toBeVisible()
  await pressBack(page)
  await expect(page).toHaveURL(/#\/settings\/study$/)
  await expect(heading(page, '学习')).toBeVisible()
  await pressBack(page)
  await expect(heading(page, '设置')).toBeVisible()

  // The clock stands, so that a busy machine cannot pull the two presses apart.
  await page.clock.setFixedTime(Date.now())
  const hint = page.getByText('再按一次退出')
  // The simulated phone records native calls, so leaving the app shows as an App.exitApp entry.
  const exits = () =>
    page.evaluate(() => window.phone.calls.filter((call) => call === 'App.exitApp'))
  await pressBack(page)
  await expect(hint).toBeVisible()
  // Changing the tab withdraws the hint. The next press counts as a first one again, and only the
  // one after it exits.
  await button(page, '阅读').click()
  await expect(hint).toBeHidden()
  await pressBack(page)
  await expect(hint).toBeVisible()
  expect(await exits()).toHaveLength(0)
  await pressBack(page)
  await expect.poll(exits).toHaveLength(1)
})

test("after its arrow a page is gone from the browser's history", async ({ page }) => {
  await page.goto('/#/settings')
  const entries = await page.evaluate(() => history.length)
  for (const name of ['学习', '阅读', '数据与备份']) {
    await page.locator('main').getByRole('button', { name }).click()
    await expect(heading(page, name)).toBeVisible()
    // A second tap on the arrow must not lead out of the page behind.
    await button(page, '返回').dblclick()
    await expect(heading(page, '设置')).toBeVisible()
  }
  // The three visits add one entry, not three: going back leaves a forward entry, which the next
  // visit replaces. Index 0 shows that the page stands on the first entry again.
  expect(await page.evaluate(() => history.length)).toBe(entries + 1)
  expect(await page.evaluate(() => history.state.idx)).toBe(0)
})

test('a new screen tells its name, and the way back leads to the control it was left by', async ({
  page,
}) => {
  await page.goto('/#/settings')
  // Locators are looked up on use, so the second one can be made here although its button belongs
  // to the study page, which isn't open yet.
  const steps = [/^学习/, '新卡顺序'].map((name) =>
    page.locator('main').getByRole('button', { name }),
  )
  const titles = ['学习设置', '新卡顺序']
  for (const [index, step] of steps.entries()) {
    await step.press('Enter')
    await expect(page).toHaveTitle(`${titles[index]} · Vantrel`)
    await expect(page.getByRole('heading', { level: 1 })).toBeFocused()
  }
  // The first of the two pages is drawn anew, the other one was only hidden.
  for (const step of steps.reverse()) {
    // The steps run backwards now: first the button for the order page, then the one for the study
    // page, each focused again after its arrow.
    await button(page, '返回').press('Enter')
    await expect(step).toBeFocused()
  }
  await expect(page).toHaveTitle('设置 · Vantrel')
})

test("the way back to a page left from a field doesn't open the phone's keyboard", async ({
  page,
}) => {
  await page.goto('/#/bookstore')
  await page.getByRole('textbox', { name: '搜索书名或作者' }).click()
  await page.keyboard.type('m')
  await button(page, '设置').click()
  await expect(heading(page, '设置')).toBeFocused()
  await page.goBack()
  // Focus goes to the heading and not to the search field it was left from, since a focused text
  // field brings up the keyboard on a phone.
  await expect(heading(page, '发现')).toBeFocused()
})

test('a tap is answered at once, while the code of its page is still coming', async ({ page }) => {
  // The promise is a gate: the script's request waits in the route handler until send() is called,
  // so the loading state lasts as long as the checks need.
  let send = () => {}
  const sent = new Promise<void>((resolve) => {
    send = resolve
  })
  await page.route('**/assets/BookshelfScreen*', async (route) => {
    await sent
    await route.continue()
  })
  await page.goto('/')
  await expect(heading(page, 'Vantrel')).toBeVisible()
  await button(page, '阅读').click()
  await expect(button(page, '阅读')).toHaveAttribute('aria-current', 'page')
  await expect(page.getByRole('progressbar', { name: '页面正在载入' })).toBeVisible()
  await expect(heading(page, 'Vantrel')).toBeVisible()
  // A second tap on the tab already being loaded must not add a history entry. The index at the
  // end is 1, not 2.
  await button(page, '阅读').click()
  send()
  await expect(heading(page, '书架')).toBeVisible()
  await expect(page.getByRole('progressbar', { name: '页面正在载入' })).toBeHidden()
  expect(await page.evaluate(() => history.state.idx)).toBe(1)
})

test('Back ends the waiting for a page, and the next tap opens it', async ({ page }) => {
  let isSent = false
  await page.route('**/assets/ReaderRoute*.js', async (route) => {
    // The request is held until isSent turns true. The poll has a time limit, so the steps up to
    // that point must finish within it.
    await expect.poll(() => isSent).toBe(true)
    await route.continue()
  })
  await page.goto('/#/bookshelf')
  await importBook(page, { name: 'tale.txt', bytes: 'A tale of two words.' }, 'tale')
  const loading = page.getByRole('progressbar', { name: '页面正在载入' })
  await button(page, 'tale').click()
  await expect(loading).toBeVisible()
  await page.goBack()
  await expect(loading).toBeHidden()
  // Going forward takes up the waiting again, and going back ends it once more. Only then comes
  // the new tap, which has to open the book although two waits were broken off.
  await page.goForward()
  await expect(loading).toBeVisible()
  await page.goBack()
  await expect(loading).toBeHidden()
  await button(page, 'tale').click()
  await expect(loading).toBeVisible()
  isSent = true
  await bookIsShown(page)
})

test('a tab whose code could not be had is loaded at a later tap', async ({ page }) => {
  await page.route('**/assets/SettingsHubPage*', (route) => route.abort('connectionrefused'))
  await page.goto('/#/settings')
  await expect(page.getByText('页面没有载入，请检查网络后重试')).toBeVisible()
  await page.unrouteAll()
  // For a second after a failure the code is not asked for again.
  await expect(async () => {
    // The failed tab is left and entered again, because it is the tap on it that asks for the code
    // anew.
    await button(page, '闪卡').click()
    await button(page, '设置').click()
    await expect(heading(page, '设置')).toBeVisible({ timeout: 2000 })
  }).toPass()
})

test('all tabs answer a tap and keep the bar', async ({ page }) => {
  await page.goto('/')
  // The flashcard tab comes last: "/" already shows it, so a tap on it at the start would change
  // nothing.
  for (const [name, title] of [
    ['阅读', '书架'],
    ['发现', '发现'],
    ['设置', '设置'],
    ['闪卡', 'Vantrel'],
  ] as const) {
    await button(page, name).click()
    await expect(heading(page, title)).toBeVisible()
    await expect(button(page, name)).toHaveAttribute('aria-current', 'page')
  }
})

test('a user stays signed in over a reload, until the server has forgotten the session', async ({
  page,
}) => {
  const auth = '/api/v1/auth'
  const answer = await page.request.post(`${auth}/email/login`, { data: TEST_ACCOUNTS[0] })
  const { token, expires_at: expiresAt, user } = await answer.json()
  const key = 'CapacitorStorage.nuvik_auth_session_v1'
  const stored = () => page.evaluate((name) => localStorage.getItem(name), key)
  const startApp = async () => {
    // Listening starts before the page is opened, or a quick answer could be missed.
    const profile = page.waitForResponse(`**${auth}/me`)
    await page.goto('/')
    return (await profile).status()
  }
  await closeApp(page)
  await page.evaluate(
    ([name, text]) => localStorage.setItem(name!, text!),
    [key, JSON.stringify({ token, expiresAt, user })],
  )
  expect(await startApp()).toBe(200)
  expect(await stored()).toContain(token)

  // The logout goes to the server directly, so the browser still holds the token. The next start
  // sends it, gets 401 and has to remove the stored session.
  await page.request.post(`${auth}/logout`, { headers: { Authorization: `Bearer ${token}` } })
  expect(await startApp()).toBe(401)
  await expect.poll(stored).toBeNull()
})

test('a dark page loads without a bright frame', async ({ page }) => {
  await page.addInitScript(() => {
    const seen: string[] = []
    Object.assign(window, { seenGrounds: seen })
    // Looks at the root's background once a frame and notes each new colour, so even a single
    // bright frame leaves a trace. The script may run before the root element exists, hence the
    // guard.
    const checkFrame = () => {
      const ground = document.documentElement && getComputedStyle(document.documentElement)
      if (ground && !seen.includes(ground.backgroundColor)) seen.push(ground.backgroundColor)
      requestAnimationFrame(checkFrame)
    }
    checkFrame()
  })
  await closeApp(page)
  await page.evaluate(() => localStorage.setItem('vesk_theme', 'dark'))
  await page.goto('/')
  await expect(button(page, '闪卡')).toBeVisible()
  const grounds = await page.evaluate(
    () => (window as unknown as { seenGrounds: string[] }).seenGrounds,
  )
  // Transparent entries come from frames in which the root has no background yet. Apart from
  // these, the dark ground must be the only colour seen.
  expect(grounds.filter((ground) => ground !== 'rgba(0, 0, 0, 0)')).toEqual(['rgb(26, 28, 30)'])
})

test.describe('the first frame follows the stored theme', () => {
  // The browser prefers dark in these cases, so a light result shows that the preference was not
  // followed. A missing or unknown value such as "sepia" gives light, "system" follows the
  // browser, and a native answer of false outweighs the browser's dark.
  for (const { stored, nativeDark, theme, bar } of [
    { stored: null, theme: 'light', bar: '#F2F4F8' },
    { stored: 'sepia', theme: 'light', bar: '#F2F4F8' },
    { stored: 'dark', theme: 'dark', bar: '#0f0f1a' },
    { stored: 'system', theme: 'dark', bar: '#0f0f1a' },
    { stored: 'system', nativeDark: false, theme: 'light', bar: '#F2F4F8' },
  ]) {
    test(`${stored}, native ${nativeDark}`, async ({ page }) => {
      await page.emulateMedia({ colorScheme: 'dark' })
      // The script runs inside the page and can't reach the test's variables, so they are handed
      // over as an argument. Null stores no theme, and undefined leaves out the native object.
      await page.addInitScript(
        ({ stored, nativeDark }) => {
          if (stored !== null) localStorage.setItem('vesk_theme', stored)
          if (nativeDark !== undefined) {
            Object.assign(window, { NuvikSystem: { isDark: () => nativeDark } })
          }
        },
        { stored, nativeDark },
      )
      // Without the app's code only the script in the page head has spoken.
      await page.route('**/assets/*.js', (route) => route.abort())
      await page.goto('/')
      await expect(page.locator('html')).toHaveAttribute('data-theme', theme)
      await expect(page.locator('meta[name=theme-color]')).toHaveAttribute('content', bar)
    })
  }
})
