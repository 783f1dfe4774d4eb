import { Hono } from 'hono'

/** What the maker publishes beside the app: replacement texts for screens and the update feeds. */
export function siteFiles(): Hono {
  const routes = new Hono()
  routes.get('/api/v1/content/pages', (c) => c.json({ version: 1, pages: {} }))
  for (const [path, channel] of [
    ['/version.json', 'prod'],
    ['/beta-version.json', 'beta'],
  ] as const) {
    routes.get(path, (c) =>
      c.json({
        versionCode: 1,
        versionName: '0.1.0',
        minSupportedVersionCode: 0,
        channel,
        releaseNotes: '',
        apkUrl: '',
        sha256: '',
      }),
    )
  }
  return routes
}
