/*
 * Times two waits on a slowed page with a used profile: until the home shows a start button, and
 * until the vocabulary profile is visible. Each round takes the bare page, the home and the
 * profile in this order, because the profile is opened from the home that the step before it left.
 * The medians of both are set beside the same bare figure.
 */
import type { Browser, Page } from 'playwright'
import { rate } from '../../tests/journeys/steps/study'
import { type BenchResult, median } from './bench'
import { buildBarePage, serveBuiltSite, serveSite, start } from './site'
import { homeIsUsable, openUsedSite, SETTLED_MS, slowDown } from './usedPhone'

const ROUNDS = 5

const NAMES = {
  home: 'slow phone: from the URL to a home that can be used, after a year of use',
  profile: 'slow phone: from a tap to the vocabulary profile, after one more review',
}

/** Both beside the start of a page that draws one line with the same framework. */
export async function measureSlowPhone(
  browser: Browser,
  isWanted: (name: string) => boolean,
): Promise<BenchResult[]> {
  if (!Object.values(NAMES).some(isWanted)) return []
  const app = await serveBuiltSite()
  const bareSite = await serveSite(await buildBarePage())
  const page = await openUsedSite(browser, app.url)
  try {
    // The slowing comes before the first round, so the bare page pays for it as well and the ratio
    // stays fair.
    await slowDown(page)
    const home: number[] = []
    const profile: number[] = []
    const bare: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      bare.push((await start(page, `${bareSite.url}/bare.html`)).paintedMs)
      home.push(await startHome(page, app.url))
      await page.waitForTimeout(SETTLED_MS)
      profile.push(await openProfile(page))
    }
    return [
      { name: NAMES.home, ours: median(home), bare: median(bare) },
      { name: NAMES.profile, ours: median(profile), bare: median(bare) },
    ].filter(({ name }) => isWanted(name))
  } finally {
    await page.close()
    app.close()
    bareSite.close()
  }
}

async function startHome(page: Page, url: string): Promise<number> {
  await page.goto('about:blank')
  // Returns when the navigation is committed instead of at the load event, so that the check in
  // each frame begins early.
  await page.goto(url, { waitUntil: 'commit' })
  return page.evaluate(async () => {
    do await new Promise(requestAnimationFrame)
    while (!document.querySelector('.home-start button'))
    // This clock starts with the navigation, so its reading is already the time since the URL was
    // opened.
    return performance.now()
  })
}

/**
 * Rates one card and goes back to the home first; only the time from the last click until the
 * profile's total is visible counts.
 */
async function openProfile(page: Page): Promise<number> {
  await page.getByRole('button', { name: /^开始学习/ }).click()
  await rate(page, '良好')
  await page.getByRole('button', { name: '返回', exact: true }).click()
  await homeIsUsable(page)
  const entry = page.getByRole('button', { name: '查看词汇量档案' })
  return entry.evaluate(async (button: HTMLElement) => {
    const from = performance.now()
    button.click()
    do await new Promise(requestAnimationFrame)
    while (!document.querySelector('.vprofile-total')?.checkVisibility())
    return performance.now() - from
  })
}
