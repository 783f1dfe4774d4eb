import { expect, test } from '@playwright/test'
import { heading } from './steps/locators'

/** Any other package (tagger, SQLite, archives, scheduler, animation) loads on demand. */
const FIRST_PAINT_PACKAGES =
  /node_modules\/(react|react-dom|react-router|scheduler|dexie|dexie-react-hooks|@capacitor)\//
/** The engine's small helpers, without its file readers in the folders below them. */
const SHARED_HELPERS = /engine\/src\/shared\/[^/]+$/
const ON_DEMAND_FOLDERS = /(^|\/)(node_modules|engine|src\/dictionary|src\/reader)\//

test('the home is painted by the page’s own scripts, which hold no heavy code', async ({
  page,
  request,
}) => {
  const html = await (await request.get('/')).text()
  const scripts: string[] = html.match(/\/assets\/[^"]+\.js/g) ?? []
  await page.route('**/*.js', (route) =>
    scripts.includes(new URL(route.request().url()).pathname) ? route.continue() : route.abort(),
  )
  await page.goto('/')
  await expect(heading(page, 'Vantrel')).toBeVisible()
  await expect(page.getByRole('button', { name: '去选择牌组' })).toBeVisible()

  const sources: string[] = []
  for (const script of scripts) {
    const map = await request.get(`${script}.map`)
    // The bundler's own few lines have none.
    if (map.ok()) sources.push(...(await map.json()).sources)
  }
  expect(sources).toContainEqual(expect.stringContaining('src/main.tsx'))
  const isAllowed = (file: string) => FIRST_PAINT_PACKAGES.test(file) || SHARED_HELPERS.test(file)
  expect(sources.filter((file) => ON_DEMAND_FOLDERS.test(file) && !isAllowed(file))).toEqual([])
})
