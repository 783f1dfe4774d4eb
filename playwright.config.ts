import { defineConfig } from '@playwright/test'
import { findChromium } from './scripts/chromium.mjs'

// Every worker process reads this file again, so the port is chosen once and kept in the environment.
process.env.JOURNEY_PORT ??= String(20_000 + Math.floor(Math.random() * 20_000))
const port = process.env.JOURNEY_PORT

/** Whole journeys through the built site, served together with the stand-in server. */
export default defineConfig({
  testDir: 'tests/journeys',
  testMatch: '*.journey.ts',
  outputDir: '.cache/journeys',
  fullyParallel: true,
  workers: 4,
  timeout: 60_000,
  // A busy machine may need more than the usual five seconds to draw a page.
  expect: { timeout: 15_000 },
  forbidOnly: Boolean(process.env.CI),
  use: {
    baseURL: `http://localhost:${port}`,
    viewport: { width: 390, height: 844 },
    locale: 'zh-CN',
    // Recording a trace doubles a journey's cost; ask for one with `--trace on`.
    screenshot: 'only-on-failure',
    launchOptions: { executablePath: findChromium() },
  },
  webServer: {
    command: 'node --import tsx server/main.ts --for-tests',
    url: `http://localhost:${port}`,
    env: { PORT: port },
  },
})
