/*
 * Opens the engine's diagnostic pages in a browser and checks the results they leave on window;
 * the first test looks at the files in dist instead. Results that take time come through
 * valueOnPage, and most are compared as objects, so a failure prints the values that differ. The
 * clone alignment test also shifts the text on purpose, which shows that its measurement can fail
 * as well as pass.
 */
import { readdirSync } from 'node:fs'
import { expect, type Page } from '@playwright/test'
import type { MeasuredPage } from '../../engine/diagnostics/columns/measureClone'
import type { ProbeResults } from '../../engine/diagnostics/columns/trackProbe'
import type { CheckRun } from '../../engine/diagnostics/txt/checks'
import { test } from './steps/developerPages'

// One worker, so one build.
test.describe.configure({ mode: 'default' })

/** The value of an expression in the page, once it has one. */
async function valueOnPage<Value>(page: Page, expression: string): Promise<Value> {
  // Polls until the expression is truthy, so a global that is still missing just prolongs the
  // wait. A result of 0, false or an empty string would end in a timeout. The type is a cast that
  // nothing checks at run time.
  return (await page.waitForFunction(expression)).jsonValue() as Promise<Value>
}

async function runTxtChecks(page: Page, name: string) {
  await page.goto(`/engine/${name}.html`)
  const run = await valueOnPage<CheckRun>(page, 'window.__txtVerify?.done && __txtVerify')
  return { ...run, failed: run.results.filter(({ pass }) => !pass) }
}

test('the site holds none of the pages for developers', () => {
  const files = readdirSync('dist', { recursive: true, encoding: 'utf8' })
  // Without this, an empty dist folder would pass the next check.
  expect(files).toContain('index.html')
  expect(files.filter((file) => /debug.*\.html|vocab-lab/.test(file))).toEqual([])
})

test('every card lies on its column, and a shifted one is found', async ({ page }) => {
  const measure = page.getByRole('button', { name: '重新测量' })
  const report = page.locator('#report')
  const readResults = () => valueOnPage<MeasuredPage[]>(page, 'window.__alignReport?.()')
  await page.goto('/engine/debug-clone-align.html')
  const results = await readResults()
  await expect(report).toContainText('✓ 全部页面像素级对齐')
  expect(results.length).toBeGreaterThan(2)
  for (const result of results) {
    // The page's own count is the yardstick: with a count of 300, srcChars and compared must both
    // be 300, so characters left out of the comparison fail the test even when outOfWin is 0.
    const { count } = result.win
    expect(result).toMatchObject({ outOfWin: 0, srcChars: count, compared: count })
  }

  await page.getByRole('button', { name: '叠加' }).last().click()
  await measure.click()
  expect(await readResults()).toEqual(results)
  expect(await page.evaluate('__reextract()')).toMatchObject(results.map(({ S, E }) => ({ S, E })))

  // Frame 0 is the page itself, so frame 1 is an embedded one. The rule moves its paragraphs by
  // 1px, and the first result must then report a maxDx within 0.05 of 1.
  await page.frames()[1]!.addStyleTag({ content: '.nuvik-page p { translate: 1px }' })
  await measure.click()
  await expect(report).toContainText('✗ 存在超差')
  expect((await readResults())[0]!.maxDx).toBeCloseTo(1, 1)
})

test('a transform of the track equals a scroll of one page', async ({ page }) => {
  await page.goto('/engine/debug-track-transform.html')
  const results = await valueOnPage<ProbeResults>(page, 'window.__probeResults?.()')
  await expect(page.locator('#report .pass')).toContainText(['等价', '无跳变', '精确复原'])
  expect(results.scrollRef.chars).toBeGreaterThan(300)
  const same = { over: 0, onlyA: 0, onlyB: 0 }
  expect(results).toMatchObject({
    T2_htmlTransform: same,
    T4_swapSameTask: same,
    T4_rafCheck: same,
    T7_topCompensated: { dxNet: expect.closeTo(0, 1) },
    T7_realBottom: same,
    T7_commit: same,
    T6_restore: same,
  })

  await page.evaluate('__setTouchExperimentMode("scroll")')
  const track = page.frameLocator('#stage').locator('body')
  // Two moves are sent because they are logged differently: an applyScrollLeft entry follows the
  // first and none follows the second.
  for (const type of ['touchstart', 'touchmove', 'touchmove', 'touchcancel']) {
    await track.dispatchEvent(type, { changedTouches: [] })
  }
  expect(await page.evaluate('__iframeTouchLog.map(({ ev }) => ev).join(" ")')).toBe(
    'touchstart touchmove applyScrollLeft:scroll@393 touchmove TOUCHCANCEL',
  )
})

for (const name of ['debug-txt-adapter', 'debug-txt-verify']) {
  test(`all checks of ${name} pass`, async ({ page }) => {
    const { error, failed, results } = await runTxtChecks(page, name)
    // The count is pinned because a run with no results at all would also have an empty list of
    // failures.
    expect({ error, failed, count: results.length }).toEqual({ error: null, failed: [], count: 13 })
  })
}

test('the mock host opens a demo book, logs its events and answers the translator', async ({
  page,
}) => {
  const events: string[] = []
  // Attached before the page opens, so that early events are not missed. The first word of each
  // console message is taken as the event's name.
  page.on('console', (message) => events.push(message.text().split(' ')[0]!))
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const location = (member: string) => page.evaluate(`reader.view.lastLocation.${member}`)
  const chapter = 'reader.view.renderer.getContents()[0]'

  await page.goto('/engine/debug.html', { waitUntil: 'commit' })
  await expect.poll(() => events).toEqual(expect.arrayContaining(['onLoadEnd', 'onRelocated']))
  expect(await location('section.current')).toBe(6)
  await page.waitForFunction(`${chapter}.overlayer.element.childElementCount`)

  const start = await location('cfi')
  await button('Next').click()
  await expect.poll(() => location('cfi')).not.toBe(start)
  // A jump is ignored while the page is still turning.
  await expect(async () => {
    await button('50%').click()
    expect(await location('fraction')).toBeCloseTo(0.5, 1)
  }).toPass()

  await page.getByText('Translation').click()
  await button('Test CFI').click()
  await expect(page.locator('#cfi-result')).toContainText('CFI Stable:')
  await page.waitForFunction(`${chapter}.doc.body.textContent.includes('TRANS: ')`)
  expect(events).not.toContain('onError')
})
