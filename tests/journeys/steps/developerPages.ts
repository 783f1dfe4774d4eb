import { join } from 'node:path'
import { test as base } from '@playwright/test'
import { build, preview } from 'vite'

/** Journeys through the pages for developers, which are built and served on an origin of their own. */
export const test = base.extend<object, { developerOrigin: string }>({
  developerOrigin: [
    // biome-ignore lint/correctness/noEmptyPattern: Playwright reads a fixture's needs from the pattern.
    async ({}, use, { project, workerIndex }) => {
      const config = {
        configFile: 'vite.lab.config.ts',
        logLevel: 'warn',
        build: { outDir: join(project.outputDir, `lab-${workerIndex}`) },
      } as const
      await build(config)
      // Word lists and demo books come from the site.
      const proxy = { '^/(dictionaries|books)/': project.use.baseURL! }
      const server = await preview({ ...config, preview: { port: 0, proxy } })
      await use(server.resolvedUrls!.local[0]!)
      await server.close()
    },
    { scope: 'worker', timeout: 120_000 },
  ],
  baseURL: ({ developerOrigin }, use) => use(developerOrigin),
})
